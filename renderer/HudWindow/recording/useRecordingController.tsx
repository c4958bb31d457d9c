/*
 * Makes the recording controller and returns it as it is, without subscribing to its state. The
 * tools are how the controller opens recorders and speaks to the user; what connect returns serves
 * as the cleanup of the effect.
 */
import { useEffect, useState } from 'react';
import { findBridge, getBridge } from '../../../bridge/page';
import { Translated } from '../../locales/Translated';
import { toast } from '../../ui/toasts';
import { ask, showMessage } from '../messages';
import { openScreenRecorder } from './openScreenRecorder';
import { openWebcamRecorder } from './openWebcamRecorder';
import { createRecordingController, type RecordingController } from './recordingController';
import type { RecordingTools } from './recordingState';

/** The user may have hidden the launch bar while it records. */
const comeIntoView = () =>
  getBridge()
    .quillary.showRecorder()
    .catch(() => {});

const tools: RecordingTools = {
  openScreenRecorder,
  openWebcamRecorder,
  async showMessage(text) {
    await comeIntoView();
    await showMessage(text);
  },
  async ask(text, offer) {
    await comeIntoView();
    return ask(text, offer);
  },
  showNotice: (text) => void toast.info(text),
  showLastingNotice(text) {
    const id = toast.info(<Translated text={text} />, { duration: Number.POSITIVE_INFINITY });
    return () => void toast.dismiss(id);
  },
  // True when the user clicks the offer, false when the toast is dismissed or takenBack aborts. A
  // promise settles once, so a dismissal that follows the click can't turn the answer into false.
  offer: (text, offer, takenBack) =>
    new Promise((resolve) => {
      const id = toast.info(<Translated text={text} />, {
        duration: Number.POSITIVE_INFINITY,
        closeButton: true,
        action: { label: <Translated text={offer} />, onClick: () => resolve(true) },
        onDismiss: () => resolve(false),
      });
      takenBack.addEventListener('abort', () => {
        toast.dismiss(id);
        // Answers here as well, so that the caller isn't left waiting if a dismissal by id doesn't
        // come back through onDismiss.
        resolve(false);
      });
    }),
  showFailure(text, description) {
    void comeIntoView();
    toast.error(text, { description });
  },
};

/** The one controller of this window, for as long as the window lives. */
export function useRecordingController(): RecordingController {
  const [controller] = useState(() => createRecordingController(tools));
  // Outside the program there is nobody to follow.
  useEffect(() => (findBridge().getPlatform ? controller.connect() : undefined), [controller]);
  return controller;
}
