/*
 * Registers the channels group by group and makes the helpers that several groups share, so that
 * they work with the same objects. News of a recording runs through here as well: the recording
 * group reports it, and it is passed on to the cursor, the caller's listener and the updates.
 */
import { registerAssetIpc } from '../assets/registerAssetIpc';
import { registerFilePickerIpc } from '../assets/registerFilePickerIpc';
import { registerPermissionIpc } from '../assets/registerPermissionIpc';
import { createChosenCaptionTools } from '../captions/chosenCaptionTools';
import { registerCaptionIpc } from '../captions/registerCaptionIpc';
import { registerCloudIpc } from '../cloud/registerCloudIpc';
import type { MainContext } from '../context';
import { createFfmpegPrograms } from '../ffmpeg/nativePrograms';
import { registerNativeExportIpc } from '../nativeExport/registerNativeExportIpc';
import { registerProjectFileIpc } from '../projects/registerProjectFileIpc';
import { createWindowsCursor } from '../recording/helpers/platforms/windowsCursor';
import type { RecordingStateListener } from '../recording/recordingStateKeeper';
import { registerRecordingIpc } from '../recording/registerRecordingIpc';
import { readWindowBounds } from '../recording/windowBounds';
import { createWindowBoundsTracking } from '../recording/windowBoundsTracking';
import { registerPreferenceIpc } from '../settings/registerPreferenceIpc';
import { registerSourceIpc } from '../sources/registerSourceIpc';
import { registerHudIpc } from '../windows/hud/registerHudIpc';
import { registerWindowIpc } from '../windows/registerWindowIpc';
import { registerAnnouncementIpc } from './announcements/registerAnnouncementIpc';
import { registerUpdateIpc } from './updates/registerUpdateIpc';

/** Every channel that pages can reach, a group for each kind of work. */
export function registerIpcHandlers(
  context: MainContext,
  onRecordingState: RecordingStateListener,
): void {
  const { shell } = context;
  // Recording, native export, captions and cloud all get this one object.
  const programs = createFfmpegPrograms(shell);
  const windowBoundsTracking = createWindowBoundsTracking(shell.platform, (source) =>
    readWindowBounds(shell, source),
  );
  const { hideWindowsCursor, showWindowsCursor } = createWindowsCursor(shell.platform);
  // Quitting in the middle of a recording would otherwise skip the step below that brings the
  // cursor back.
  shell.app.onQuitCleanup(async () => void (await showWindowsCursor()));
  // Kept because the recording callback below has to tell the updates when a recording starts or
  // stops.
  const updates = registerUpdateIpc(context);
  registerHudIpc(context);
  registerWindowIpc(context);
  registerSourceIpc(context);
  registerRecordingIpc(context, {
    programs,
    windowBoundsTracking,
    onRecordingState(isRecording, sourceName) {
      // Not awaited, so the listeners hear of the end without waiting for the cursor.
      if (!isRecording) void showWindowsCursor();
      onRecordingState(isRecording, sourceName);
      updates.followRecording(isRecording);
    },
  });
  registerPermissionIpc(context);
  registerAnnouncementIpc(context);
  registerAssetIpc(context);
  registerNativeExportIpc(context, programs);
  // Captions and the file picker must get the same object, or a tool chosen through one would be
  // unknown to the other.
  const chosenCaptionTools = createChosenCaptionTools(context);
  registerCaptionIpc(context, programs, chosenCaptionTools);
  // The project channels are registered first, as an argument, because the file picker needs what
  // they return.
  registerFilePickerIpc(context, registerProjectFileIpc(context), chosenCaptionTools);
  // Hiding the cursor is left to these channels, while showing it again is handled above, at the
  // end of a recording and on quitting.
  registerPreferenceIpc(context, { ...context.windows, hideWindowsCursor });
  registerCloudIpc(context, programs);
}
