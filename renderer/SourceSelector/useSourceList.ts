import { useState } from 'react';
import { findBridge } from '../../bridge/page';
import { normalizeCaptureSource, type PickerSource } from './captureSource';

/** Fresh records of everything that can be recorded. */
async function fetchSources(): Promise<PickerSource[]> {
  const sources = await findBridge().getSources?.({
    types: ['screen', 'window'],
    thumbnailSize: { width: 160, height: 90 },
    fetchWindowIcons: true,
  });
  return (sources ?? []).map(normalizeCaptureSource);
}

/** The list of sources. When it can't be fetched again, the old list stays. */
export function useSourceList() {
  const [sources, setSources] = useState<PickerSource[]>([]);
  const [loading, setLoading] = useState(false);
  const refresh = async () => {
    setLoading(true);
    try {
      setSources(await fetchSources());
    } catch {
      // The list that was fetched before stays.
    } finally {
      setLoading(false);
    }
  };
  return { sources, loading, refresh };
}
