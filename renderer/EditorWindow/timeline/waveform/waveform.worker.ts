import { MediaDemuxer } from '../../scene/media/MediaDemuxer';
import { countPeaks, normalizePeaks, PeakCollector, type WaveformPeaks } from './WaveformPeaks';
import type { WaveformWorkerRequest, WaveformWorkerResponse } from './waveformMessages';

async function readPeaks({ url, peakCount }: WaveformWorkerRequest): Promise<WaveformPeaks> {
  const media = await MediaDemuxer.open(url);
  try {
    const { audio } = media.info;
    if (!audio) throw new Error('The file has no sound');
    const collector = new PeakCollector(audio.duration, countPeaks(audio.duration, peakCount));
    for await (const { timestamp, sampleRate, left, right } of media.readSound(0)) {
      collector.add(timestamp, sampleRate, left === right ? [left] : [left, right]);
    }
    return { peaks: normalizePeaks(collector.peaks), durationMs: 1000 * audio.duration };
  } finally {
    media.destroy();
  }
}

async function answer(request: WaveformWorkerRequest): Promise<WaveformWorkerResponse> {
  const { requestId } = request;
  try {
    return { requestId, ...(await readPeaks(request)) };
  } catch (error) {
    return { requestId, error: error instanceof Error ? error.message : 'Unknown worker error' };
  }
}

self.onmessage = async ({ data }: MessageEvent<WaveformWorkerRequest>) => {
  const response = await answer(data);
  self.postMessage(response, { transfer: 'peaks' in response ? [response.peaks.buffer] : [] });
};
