/*
 * Turns the sound of a file into normalised peaks, away from the page's thread. A request is first
 * looked up among the kept waveforms; if it isn't there, it waits for its turn and is read part by
 * part, posting growing peaks on the way. Messages that tell where the user is looking arrive in
 * between and change which part is read next. They meet the reading through the map `seen`, under
 * the id of the request.
 */
import { fetchLoudness } from '../../../scene/audio/fetchLoudness';
import { MediaDemuxer } from '../../../scene/media/MediaDemuxer';
import { UnreadParts } from './UnreadParts';
import { countPeaks, normalizePeaks, PeakCollector } from './WaveformPeaks';
import type {
  WaveformLook,
  WaveformWorkerRequest,
  WaveformWorkerResponse,
} from './waveformMessages';
import { findWaveform, identifySound, keepWaveform } from './waveformStore';

/** Hours of sound take a while: meanwhile the waveform grows. */
const REPORT_INTERVAL_MS = 1000;

/** The browser keeps six connections to the main process, and the preview needs some of them. */
const MOST_AT_ONCE = 2;

/** By request, in seconds. */
const seen = new Map<number, number>();
let reading = 0;
const waiting: (() => void)[] = [];

/**
 * A read that ends hands its place straight to the next in line and leaves the count as it is.
 * With two running and a third waiting, `reading` stays 2, so a newcomer can't slip in between.
 */
async function inTurn(read: () => Promise<void>): Promise<void> {
  if (reading < MOST_AT_ONCE) reading++;
  else await new Promise<void>((resolve) => waiting.push(resolve));
  try {
    await read();
  } finally {
    const next = waiting.shift();
    if (next) next();
    else reading--;
  }
}

function post(response: WaveformWorkerResponse): void {
  // The buffer is moved, not copied: after this the peaks are empty on this side.
  self.postMessage(response, { transfer: 'peaks' in response ? [response.peaks.buffer] : [] });
}

/**
 * A kept waveform needs no turn. A lookup that fails counts as nothing found, and the file is
 * read.
 */
async function answer(request: WaveformWorkerRequest): Promise<void> {
  const identity = await identifySound(request.url);
  const known = identity && (await findWaveform(identity).catch(() => null));
  if (known) post({ requestId: request.requestId, status: 'done', ...known });
  else await inTurn(() => readPeaks(request, identity));
}

async function readPeaks(
  { requestId, url, peakCount }: WaveformWorkerRequest,
  identity: string | null,
): Promise<void> {
  const media = await MediaDemuxer.open(url);
  try {
    const { audio } = media.info;
    if (!audio) throw new Error('The file has no sound');
    const collector = new PeakCollector(audio.duration, countPeaks(audio.duration, peakCount));
    let reportedAt = performance.now();
    const report = (status: 'reading' | 'done') => {
      const { peaks, durationMs } = collector.read();
      const waveform = { peaks: normalizePeaks(peaks), durationMs };
      // The copy has to be made before the post below takes the buffer away.
      if (status === 'done' && identity) {
        // When the disk is full, the waveform is only read anew at the next opening.
        keepWaveform(identity, { ...waveform, peaks: waveform.peaks.slice() }).catch(() => {});
      }
      post({ requestId, status, ...waveform });
      reportedAt = performance.now();
    };
    report('reading');
    const unread = new UnreadParts(audio.duration);
    const choosePart = () => unread.choose(seen.get(requestId) ?? 0);
    // The choice is made anew after each block, from the place last looked at, or from the start.
    for (let part = choosePart(); part; part = choosePart()) {
      const { start } = part;
      const blocks =
        (await fetchLoudness(url, collector.peaksPerSecond, start)) ?? media.readSound(start);
      let isWanted = true;
      for await (const { timestamp, sampleRate, left, right } of blocks) {
        // The same array for both sides means one channel, which needn't be gone through twice.
        collector.add(timestamp, sampleRate, left === right ? [left] : [left, right]);
        if (performance.now() - reportedAt > REPORT_INTERVAL_MS) report('reading');
        unread.advance(part, timestamp + left.length / sampleRate);
        // Parts are compared as objects. When the user has looked elsewhere, the stream is left in
        // the middle, and the rest of its part stays unread for later.
        isWanted = choosePart() === part;
        if (!isWanted) break;
      }
      // The file may have less sound than it says.
      if (isWanted) unread.advance(part, audio.duration);
    }
    report('done');
  } finally {
    seen.delete(requestId);
    media.destroy();
  }
}

self.onmessage = async ({ data: request }: MessageEvent<WaveformWorkerRequest | WaveformLook>) => {
  // Looks are taken in while a reading awaits its next block; 5000 ms becomes 5 s, the unit of the
  // parts.
  if ('seenMs' in request) {
    seen.set(request.requestId, request.seenMs / 1000);
    return;
  }
  try {
    await answer(request);
  } catch (error) {
    post({
      requestId: request.requestId,
      status: 'failed',
      error: error instanceof Error ? error.message : 'Unknown worker error',
    });
  }
};
