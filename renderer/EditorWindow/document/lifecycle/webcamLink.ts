/*
 * Attaches a webcam file to the open document or detaches it. Both actions go through one helper,
 * which changes the appearance store first and then reports the source with its webcam to the main
 * process.
 */
import { findBridge } from '../../../../bridge/page';
import { say } from '../../../locales/say';
import type { DocumentContext } from '../documentContext';
import { findVideoTrouble } from '../explainUnplayableVideo';
import { getCurrentSourcePath } from '../projectSnapshot';
import type { SourceSession } from './sourceSession';

export interface WebcamLink {
  handleUploadWebcam(): Promise<void>;
  handleClearWebcam(): Promise<void>;
}

export function createWebcamLink(
  { stores, notify, getDocumentId }: Pick<DocumentContext, 'stores' | 'notify' | 'getDocumentId'>,
  session: SourceSession,
): WebcamLink {
  // The offset and gaps describe the previous file, so they are reset with every change. Null
  // detaches and also turns the webcam off.
  const link = async (webcamPath: string | null) => {
    stores.appearance.getState().setWebcam((webcam) => ({
      ...webcam,
      enabled: webcamPath !== null,
      sourcePath: webcamPath,
      timeOffsetMs: 0,
      gaps: [],
    }));
    const source = getCurrentSourcePath(stores);
    // Without an open source there is nothing to report; the store keeps the choice.
    if (source === null) return;
    const preserveProjectPath = stores.project.getState().currentProjectPath !== null;
    // A null webcamPath still sends a session, which tells the main process that the webcam is
    // gone. Undefined would send only the video path.
    await session.setSource(source, { webcamPath, timeOffsetMs: 0, preserveProjectPath });
  };
  return {
    async handleUploadWebcam() {
      // Noted before the picker opens, because both waits below leave time for the document to
      // change.
      const documentId = getDocumentId();
      const reply = await findBridge().openVideoFilePicker?.();
      if (!reply?.success || !reply.path) return;
      const trouble = await findVideoTrouble(reply.path);
      // Another document may have been opened meanwhile.
      if (documentId !== getDocumentId()) return;
      if (trouble) {
        notify.error(say('editor.messages.webcamLoadFailed'), { description: trouble });
        return;
      }
      await link(reply.path);
      notify.success(say('settings.effects.webcamFootageAdded'));
    },
    async handleClearWebcam() {
      await link(null);
      notify.success(say('settings.effects.webcamFootageRemoved'));
    },
  };
}
