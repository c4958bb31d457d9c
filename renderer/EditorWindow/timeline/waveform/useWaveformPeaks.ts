import { useEffect, useState } from 'react';
import { audioVersionCacheKey, withAudioVersionParam } from '../../scene/audio/audioVersions';
import { resolveStreamableMediaUrl } from '../../scene/media/mediaUrls';
import { waveformPeakGenerator } from './WaveformPeakGenerator';
import type { WaveformPeaks } from './WaveformPeaks';

async function loadPeaks(path: string, version: number): Promise<WaveformPeaks | null> {
  try {
    const url = withAudioVersionParam(await resolveStreamableMediaUrl(path), version);
    return await waveformPeakGenerator.generate(url, version);
  } catch {
    // Not every file has sound, and a block does without its waveform.
    return null;
  }
}

/** `version` is raised when the file may have been written anew. */
export function useWaveformPeaks(
  path: string | null | undefined,
  version = 0,
): { peaks: WaveformPeaks | null; loading: boolean } {
  const key = path ? audioVersionCacheKey(path, version) : null;
  const [loaded, setLoaded] = useState<{ key: string | null; peaks: WaveformPeaks | null }>({
    key: null,
    peaks: null,
  });
  useEffect(() => {
    if (!path) return;
    let isWanted = true;
    void loadPeaks(path, version).then((peaks) => isWanted && setLoaded({ key, peaks }));
    return () => {
      isWanted = false;
    };
  }, [path, version, key]);
  const isLoaded = loaded.key === key;
  return { peaks: isLoaded ? loaded.peaks : null, loading: !isLoaded };
}
