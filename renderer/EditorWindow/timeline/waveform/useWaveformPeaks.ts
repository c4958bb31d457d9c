import { useEffect, useState } from 'react';
import { audioVersionCacheKey, withAudioVersionParam } from '../../../scene/audio/audioVersions';
import { resolveStreamableMediaUrl } from '../../../scene/media/mediaUrls';
import { waveformPeakGenerator } from './WaveformPeakGenerator';
import type { WaveformPeaks } from './WaveformPeaks';

interface LoadedPeaks {
  /** Null until something is known, and for a file without sound; while it is loading, they grow. */
  peaks: WaveformPeaks | null;
  loading: boolean;
}

const NOTHING: LoadedPeaks = { peaks: null, loading: false };

/** `version` is raised when the file may have been written anew. */
export function useWaveformPeaks(path: string | null | undefined, version = 0): LoadedPeaks {
  const key = path ? audioVersionCacheKey(path, version) : null;
  const [loaded, setLoaded] = useState<LoadedPeaks & { key?: string | null; path?: string }>(
    NOTHING,
  );
  useEffect(() => {
    if (!path) return;
    let isWanted = true;
    const show = (peaks: WaveformPeaks | null, loading: boolean) => {
      if (isWanted) setLoaded({ key, path, peaks, loading });
    };
    const load = async () => {
      const url = withAudioVersionParam(await resolveStreamableMediaUrl(path), version);
      return waveformPeakGenerator.generate(url, version, (peaks) => show(peaks, true));
    };
    load().then(
      (peaks) => show(peaks, false),
      // Some files have no sound. Their blocks are shown without a waveform.
      () => show(null, false),
    );
    return () => {
      isWanted = false;
    };
  }, [path, version, key]);
  if (!path) return NOTHING;
  if (loaded.key === key) return loaded;
  // While a new version is read, the old waveform stays: usually nothing has changed, and the row
  // would disappear and come back.
  return { peaks: loaded.path === path ? loaded.peaks : null, loading: true };
}
