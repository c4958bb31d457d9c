/*
 * Ties the recording controller to React. The tools give the controller its recorders, questions
 * and toasts; the hook makes one controller per mounted component, connects it in an effect and
 * flattens its phase and choices into plain flags. Changes to the choices go back through the
 * controller, and the store then renders the component again.
 */
import { useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { findBridge, getBridge } from '../../../bridge/page';
import { toast } from '../../ui/toasts';
import { ask, showMessage } from '../messages';
import { openScreenRecorder } from './openScreenRecorder';
import { openWebcamRecorder } from './openWebcamRecorder';
import { type PermissionOptions, preparePermissions } from './preparePermissions';
import { createRecordingController, type RecordingTools } from './recordingController';
import type { RecordingController } from './types';

const failureLastsMs = 10_000;

/** The user may have hidden the launch bar while it records. */
const comeIntoView = () =>
  getBridge()
    .quillary.showRecorder()
    .catch(() => {});

const tools: RecordingTools = {
  openScreenRecorder,
  openWebcamRecorder,
  // The bar is asked for and awaited first, so that the message doesn't appear while it is still
  // hidden. comeIntoView swallows its own rejection, so the message is shown even when the bar
  // can't be brought back.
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
    const id = toast.info(text, { duration: Number.POSITIVE_INFINITY });
    return () => void toast.dismiss(id);
  },
  showFailure(text, description) {
    void comeIntoView();
    toast.error(text, { description, duration: failureLastsMs });
  },
};

export function useRecordingController(): RecordingController {
  // The function form builds the controller on the first render only, so phase and choices outlive
  // later renders.
  const [controller] = useState(() => createRecordingController(tools));
  const { phase, choices, ...state } = useStore(controller.store);

  // Outside the program there is nobody to follow.
  useEffect(() => (findBridge().getPlatform ? controller.connect() : undefined), [controller]);

  // Keeps the same functions between renders, so that an effect or memo that depends on one
  // doesn't run again with each change of the store.
  const operations = useMemo(() => {
    const { changeChoices } = controller;
    return {
      toggleRecording: controller.toggleRecording,
      pauseRecording: controller.pauseRecording,
      resumeRecording: controller.resumeRecording,
      cancelRecording: controller.cancelRecording,
      preparePermissions: (options: PermissionOptions = {}) =>
        preparePermissions(options, showMessage),
      setMicrophoneEnabled: (microphoneEnabled: boolean) => changeChoices({ microphoneEnabled }),
      setSystemAudioEnabled: (systemAudioEnabled: boolean) => changeChoices({ systemAudioEnabled }),
      setWebcamEnabled: (webcamEnabled: boolean) => changeChoices({ webcamEnabled }),
      setMicrophoneDeviceId: (microphoneDeviceId: string | undefined) =>
        changeChoices({ microphoneDeviceId }),
      setWebcamDeviceId: (webcamDeviceId: string | undefined) => changeChoices({ webcamDeviceId }),
      setCountdownDelay: controller.setCountdownDelay,
    };
  }, [controller]);

  // A phase has one name at a time, so recording, finalizing and countdownActive never hold
  // together, while paused and waitingForPicture imply recording. For example, a recording whose
  // startedAt is still null gives both recording and waitingForPicture.
  return {
    ...state,
    ...operations,
    recording: phase.name === 'recording',
    waitingForPicture: phase.name === 'recording' && phase.recording.startedAt === null,
    paused: phase.name === 'recording' && phase.isPaused,
    finalizing: phase.name === 'finalizing',
    countdownActive: phase.name === 'starting' && phase.isCountingDown,
    captureOpen: phase.name === 'starting' && phase.isCaptureOpen,
    microphoneEnabled: choices.microphoneEnabled,
    systemAudioEnabled: choices.systemAudioEnabled,
    webcamEnabled: choices.webcamEnabled,
    microphoneDeviceId: choices.microphoneDeviceId || undefined,
    webcamDeviceId: choices.webcamDeviceId || undefined,
  };
}
