import { getBridge } from '../../../bridge/page';
import { say } from '../../locales/say';
import { describeStorageFailure } from './describeStorageFailure';
import type { RecordingTools } from './recordingState';

/** Asks for another folder until recordings can be written there; false when the user gives up. */
export async function findRecordingsFolder({ ask }: Pick<RecordingTools, 'ask'>): Promise<boolean> {
  const bridge = getBridge();
  for (;;) {
    const folder = await bridge.checkRecordingsFolder();
    if (folder.success) return true;
    const reason = describeStorageFailure(folder.error ?? '');
    const text = say('launch.storage.unusableFolder', { path: folder.path ?? '', reason });
    if (!(await ask(text, say('launch.storage.chooseFolder')))) return false;
    await bridge.chooseRecordingsDirectory();
  }
}
