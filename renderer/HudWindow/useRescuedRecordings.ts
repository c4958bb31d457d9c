import { useEffect } from 'react';
import { findBridge, getBridge } from '../../bridge/page';
import { useScopedTranslation } from '../locales/i18n';
import { ask } from './messages';

/** Offers recordings that the user hasn’t seen, because the program or a part of it has ended before. */
export function useRescuedRecordings(): void {
  const t = useScopedTranslation('launch');

  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once, when the bar opens
  useEffect(() => {
    const offer = async () => {
      for (const path of (await findBridge().getRescuedRecordings?.()) ?? []) {
        const isWanted = await ask(t('recording.rescued', { path }), t('recording.openRescued'));
        const bridge = getBridge();
        if (!isWanted) {
          await bridge.forgetRescuedRecording(path);
          continue;
        }
        await bridge.setCurrentVideoPath(path);
        await bridge.switchToEditor();
        // The remaining recordings are offered at the next start.
        return;
      }
    };
    offer().catch((error) => console.error('No rescued recording could be offered:', error));
  }, []);
}
