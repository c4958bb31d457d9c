/*
 * Shows one microphone as a menu row with a live level meter, fed by a level hook that runs for
 * this row's own device.
 */
import { MicrophoneIcon, MicrophoneSlashIcon } from '@phosphor-icons/react';
import type { MediaDeviceEntry } from '../devices/deviceEntries';
import { useMicrophoneLevel } from '../devices/useMicrophoneLevel';
import { AudioLevelMeter } from './AudioLevelMeter';
import { LaunchMenuItem } from './LaunchMenuItem';

interface MicrophoneDeviceRowProps {
  device: MediaDeviceEntry;
  selected: boolean;
  onSelect(): void;
}

export function MicrophoneDeviceRow({ device, selected, onSelect }: MicrophoneDeviceRowProps) {
  // `enabled` is constantly true, so an unselected row is measured too, for as long as it is
  // mounted. With three devices listed, three of these hooks run at once.
  const { level } = useMicrophoneLevel({ enabled: true, deviceId: device.deviceId });
  return (
    <LaunchMenuItem
      icon={selected ? <MicrophoneIcon size={18} /> : <MicrophoneSlashIcon size={18} />}
      selected={selected}
      onClick={onSelect}
      trailing={<AudioLevelMeter level={level} />}
    >
      {device.label}
    </LaunchMenuItem>
  );
}
