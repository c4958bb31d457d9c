import { getBridge } from '../../../bridge/page';
import { describeStorageFailure } from './describeStorageFailure';
import type { RecordingTools } from './recordingController';

/**
 * Lets the user choose another folder for as long as the recordings can't be written to theirs;
 * false when he gives up.
 */
export async function findRecordingsFolder({
  t,
  ask,
}: Pick<RecordingTools, 't' | 'ask'>): Promise<boolean> {
  const bridge = getBridge();
  for (;;) {
    const folder = await bridge.checkRecordingsFolder();
    if (folder.success) return true;
    const reason = describeStorageFailure(folder.error ?? '', t);
    const text = t('launch.storage.unusableFolder', { path: folder.path ?? '', reason });
    if (!(await ask(text, t('launch.storage.chooseFolder')))) return false;
    await bridge.chooseRecordingsDirectory();
  }
}
