import { useEffect } from 'react';
import { findBridge, getBridge } from '../../bridge/page';
import { Translated } from '../locales/Translated';
import { ask } from './messages';

/** Offers recordings that the user hasn’t seen, because the program or a part of it has ended before. */
export function useRescuedRecordings(): void {
  useEffect(() => {
    const offer = async () => {
      for (const path of (await findBridge().getRescuedRecordings?.()) ?? []) {
        const isWanted = await ask(
          <Translated text="launch.recording.rescued" values={{ path }} />,
          <Translated text="launch.recording.openRescued" />,
        );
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
