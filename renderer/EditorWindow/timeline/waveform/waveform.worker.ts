import { MediaDemuxer } from '../../../scene/media/MediaDemuxer';
import { fetchLoudness } from './fetchLoudness';
import { countPeaks, normalizePeaks, PeakCollector } from './WaveformPeaks';
import type { WaveformWorkerRequest, WaveformWorkerResponse } from './waveformMessages';
import { findWaveform, identifySound, keepWaveform } from './waveformStore';

/** Hours of sound take a while: meanwhile the waveform grows. */
const REPORT_INTERVAL_MS = 1000;

function post(response: WaveformWorkerResponse): void {
  self.postMessage(response, { transfer: 'peaks' in response ? [response.peaks.buffer] : [] });
}

async function readPeaks({ requestId, url, peakCount }: WaveformWorkerRequest): Promise<void> {
  const identity = await identifySound(url);
  const known = identity && (await findWaveform(identity).catch(() => null));
  if (known) {
    post({ requestId, status: 'done', ...known });
    return;
  }
  const media = await MediaDemuxer.open(url);
  try {
    const { audio } = media.info;
    if (!audio) throw new Error('The file has no sound');
    const collector = new PeakCollector(audio.duration, countPeaks(audio.duration, peakCount));
    let reportedAt = performance.now();
    const report = (status: 'reading' | 'done') => {
      const { peaks, durationMs } = collector.read();
      const waveform = { peaks: normalizePeaks(peaks), durationMs };
      if (status === 'done' && identity) {
        // A full disk costs the next opening its time, and nothing else.
        keepWaveform(identity, { ...waveform, peaks: waveform.peaks.slice() }).catch(() => {});
      }
      post({ requestId, status, ...waveform });
      reportedAt = performance.now();
    };
    report('reading');
    const blocks = (await fetchLoudness(url, collector.peaksPerSecond)) ?? media.readSound(0);
    for await (const { timestamp, sampleRate, left, right } of blocks) {
      collector.add(timestamp, sampleRate, left === right ? [left] : [left, right]);
      if (performance.now() - reportedAt > REPORT_INTERVAL_MS) report('reading');
    }
    report('done');
  } finally {
    media.destroy();
  }
}

self.onmessage = async ({ data: request }: MessageEvent<WaveformWorkerRequest>) => {
  try {
    await readPeaks(request);
  } catch (error) {
    post({
      requestId: request.requestId,
      status: 'failed',
      error: error instanceof Error ? error.message : 'Unknown worker error',
    });
  }
};
