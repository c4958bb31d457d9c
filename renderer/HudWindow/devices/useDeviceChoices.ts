/*
 * Connects the device lists with the stored choices in both directions. Stored ids go into the
 * lists; a selection that a list changes by itself is written back after the render, while a
 * user's pick is written at once and also switches the device on.
 */
import { useEffect, useRef } from 'react';
import type { RecordingPreferences } from '../../../bridge/records/settings';
import type { LaunchPopoverId } from '../popovers/launchPopoverCoordinator';
import type { RecordingController } from '../recording/recordingController';
import { defaultDeviceId } from './deviceEntries';
import { useCameraDevices } from './useCameraDevices';
import { useMicrophoneDevices } from './useMicrophoneDevices';

/** Calls back with each new value, not with the first. */
function useChange<Value>(value: Value, onChange: (value: Value) => void): void {
  const previous = useRef(value);
  // Runs after every render, so onChange is the newest one; the comparison stops repeats.
  useEffect(() => {
    if (previous.current === value) return;
    // Set before the call, so a render that onChange causes does not report the same value again.
    previous.current = value;
    onChange(value);
  });
}

/** The device lists of the popovers; what they select becomes the stored choice. */
export function useDeviceChoices(
  choices: RecordingPreferences,
  changeChoices: RecordingController['changeChoices'],
  openPopover: LaunchPopoverId | null,
) {
  const microphones = useMicrophoneDevices(
    choices.microphoneEnabled || openPopover === 'mic',
    choices.microphoneDeviceId,
  );
  const cameras = useCameraDevices(
    choices.webcamEnabled || openPopover === 'webcam',
    choices.webcamDeviceId,
  );

  // Following the system's default microphone is stored as undefined, which chooseMicrophone turns
  // back into 'default'.
  const asChoice = (deviceId: string) => (deviceId === defaultDeviceId ? undefined : deviceId);
  useChange(microphones.selectedDeviceId, (deviceId) =>
    changeChoices({ microphoneDeviceId: asChoice(deviceId) }),
  );
  useChange(cameras.selectedDeviceId, (deviceId) => {
    // chooseCamera returns 'default' for an empty list. Skipping it keeps the stored camera for
    // when it is connected again.
    if (deviceId !== defaultDeviceId) changeChoices({ webcamDeviceId: deviceId });
  });

  return {
    microphones,
    cameras,
    selectMicrophone(deviceId: string) {
      microphones.setSelectedDeviceId(deviceId);
      changeChoices({ microphoneEnabled: true, microphoneDeviceId: asChoice(deviceId) });
    },
    selectCamera(deviceId: string) {
      cameras.setSelectedDeviceId(deviceId);
      changeChoices({ webcamEnabled: true, webcamDeviceId: deviceId });
    },
  };
}
