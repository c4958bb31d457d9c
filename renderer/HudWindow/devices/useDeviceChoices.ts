import { useEffect, useRef } from 'react';
import type { LaunchPopoverId } from '../popovers/launchPopoverCoordinator';
import type { RecordingController } from '../recording/types';
import { defaultDeviceId } from './deviceEntries';
import { useCameraDevices } from './useCameraDevices';
import { useMicrophoneDevices } from './useMicrophoneDevices';

/** Calls back with each new value, not with the first. */
function useChange<Value>(value: Value, onChange: (value: Value) => void): void {
  const previous = useRef(value);
  useEffect(() => {
    if (previous.current === value) return;
    previous.current = value;
    onChange(value);
  });
}

/** The device lists of the popovers; what they select becomes the stored choice. */
export function useDeviceChoices(
  controller: RecordingController,
  openPopover: LaunchPopoverId | null,
) {
  const microphones = useMicrophoneDevices(
    controller.microphoneEnabled || openPopover === 'mic',
    controller.microphoneDeviceId,
  );
  const cameras = useCameraDevices(
    controller.webcamEnabled || openPopover === 'webcam',
    controller.webcamDeviceId,
  );

  const storeMicrophone = (deviceId: string) =>
    controller.setMicrophoneDeviceId(deviceId === defaultDeviceId ? undefined : deviceId);
  useChange(microphones.selectedDeviceId, storeMicrophone);
  useChange(cameras.selectedDeviceId, (deviceId) => {
    if (deviceId !== defaultDeviceId) controller.setWebcamDeviceId(deviceId);
  });

  return {
    microphones,
    cameras,
    selectMicrophone(deviceId: string) {
      controller.setMicrophoneEnabled(true);
      microphones.setSelectedDeviceId(deviceId);
      storeMicrophone(deviceId);
    },
    selectCamera(deviceId: string) {
      controller.setWebcamEnabled(true);
      cameras.setSelectedDeviceId(deviceId);
      controller.setWebcamDeviceId(deviceId);
    },
  };
}
