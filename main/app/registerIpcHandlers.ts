import { registerAssetIpc } from '../assets/registerAssetIpc';
import { registerPermissionIpc } from '../assets/registerPermissionIpc';
import { registerPreferenceIpc } from '../settings/registerPreferenceIpc';
import type { MainContext } from './context';
import type { RecordingStateListener } from './recordingState';
import { registerHudIpc } from './registerHudIpc';
import { registerWindowIpc } from './registerWindowIpc';
import { registerUnavailableIpc } from './unavailable';

/** Every channel that pages can reach, a group for each kind of work. */
export function registerIpcHandlers(
  context: MainContext,
  _onRecordingState: RecordingStateListener,
): void {
  registerHudIpc(context);
  registerWindowIpc(context);
  registerPermissionIpc(context);
  registerAssetIpc(context);
  registerPreferenceIpc(context, context.windows);
  registerUnavailableIpc(context);
}
