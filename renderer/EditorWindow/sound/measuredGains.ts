import { createStore, type StoreApi } from 'zustand/vanilla';
import { findMissingGain, type Loudness, readLoudness } from '../../export/sound/measureLoudness';
import type { Span } from '../../project/types';

/** How loud each file is that was asked for. */
export type MeasuredFiles = Readonly<Record<string, Loudness>>;

/** Measures files when they are first asked for, as exports do; the store tells when it is known. */
export function createMeasuredGains(read = readLoudness) {
  const store: StoreApi<MeasuredFiles> = createStore<MeasuredFiles>(() => ({}));
  const asked = new Set<string>();
  return {
    store,
    /**
     * By how much these stretches of the file have to be raised to be as loud as others; 1 until it is
     * known. A file that was written anew has another version.
     */
    get(path: string, spans: readonly Span[], { version = 0, startDelayMs = 0 } = {}): number {
      const key = `${path} ${version}`;
      if (!asked.has(key)) {
        asked.add(key);
        // A file that can't be read is reported by the player that plays it.
        read(path).then(
          (loudness) => store.setState({ [key]: loudness }),
          () => {},
        );
      }
      const loudness = store.getState()[key];
      return loudness ? findMissingGain(loudness, spans, startDelayMs) : 1;
    },
  };
}
