import { createStore, type StoreApi } from 'zustand/vanilla';
import { measureMissingGain } from '../../export/sound/measureLoudness';
import { SoundFile } from '../../export/sound/SoundFile';

/** By how much each file that was asked for has to be raised to be as loud as others. */
export type MeasuredGains = Readonly<Record<string, number>>;

async function measure(path: string): Promise<number> {
  const file = await SoundFile.open(path);
  try {
    return await measureMissingGain(file);
  } finally {
    file.close();
  }
}

/** Measures files when they are first asked for, as exports do; the store tells when it is known. */
export function createMeasuredGains(measureGain = measure) {
  const store: StoreApi<MeasuredGains> = createStore<MeasuredGains>(() => ({}));
  const asked = new Set<string>();
  return {
    store,
    /** 1 until it is known. A file that was written anew has another version. */
    get(path: string, version = 0): number {
      const key = `${path} ${version}`;
      if (!asked.has(key)) {
        asked.add(key);
        // A file that can't be read is reported by the player that plays it.
        measureGain(path).then(
          (gain) => store.setState({ [key]: gain }),
          () => {},
        );
      }
      return store.getState()[key] ?? 1;
    },
  };
}
