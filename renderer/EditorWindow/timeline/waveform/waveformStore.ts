import type { WaveformPeaks } from './WaveformPeaks';

/** Hours of sound take minutes to read, so what it looks like is kept for the next opening. */
const MOST_WAVEFORMS = 60;

const openStore = () => ('caches' in self ? self.caches.open('waveforms') : null);

/** Names a file as it is now, as an address; null when it can't be told whether it has changed. */
export async function identifySound(url: string): Promise<string | null> {
  try {
    const path = new URL(url).searchParams.get('path');
    const { headers } = await fetch(url, { method: 'HEAD' });
    const size = headers.get('content-length');
    const changedAt = headers.get('last-modified');
    if (!path || !size || !changedAt) return null;
    return `https://waveforms.invalid/?${new URLSearchParams({ path, size, changedAt })}`;
  } catch {
    return null;
  }
}

export async function findWaveform(identity: string): Promise<WaveformPeaks | null> {
  const kept = await (await openStore())?.match(identity);
  if (!kept) return null;
  const durationMs = Number(kept.headers.get('x-duration-ms'));
  return { peaks: new Float32Array(await kept.arrayBuffer()), durationMs };
}

export async function keepWaveform(
  identity: string,
  { peaks, durationMs }: WaveformPeaks,
): Promise<void> {
  const store = await openStore();
  if (!store) return;
  const headers = { 'x-duration-ms': String(durationMs) };
  await store.put(identity, new Response(peaks, { headers }));
  // The oldest come first.
  const old = (await store.keys()).slice(0, -MOST_WAVEFORMS);
  await Promise.all(old.map((request) => store.delete(request)));
}
