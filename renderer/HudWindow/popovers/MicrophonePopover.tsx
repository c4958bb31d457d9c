/*
 * Fills the microphone menu: a switch for the system's sound, a way to turn the microphone off,
 * and a row for each device. Choices and device lists come in as props and changes go out through
 * callbacks, so the menu redraws only from what its owner passes back. Only its open state comes
 * from elsewhere, the coordinator, under the id 'mic'.
 */
import { MicrophoneSlashIcon, SpeakerHighIcon, SpeakerSlashIcon } from '@phosphor-icons/react';
import type { ReactElement } from 'react';
import { useScopedTranslation } from '../../locales/i18n';
import type { MediaDeviceEntry } from '../devices/deviceEntries';
import { LaunchMenuHeading, LaunchMenuItem, LaunchMenuNote } from './LaunchMenuItem';
import { LaunchPopover } from './LaunchPopover';
import { useLaunchPopover } from './launchPopoverCoordinator';
import { MicrophoneDeviceRow } from './MicrophoneDeviceRow';

interface MicrophonePopoverProps {
  trigger: ReactElement;
  systemAudioEnabled: boolean;
  onToggleSystemAudio(): void;
  microphoneEnabled: boolean;
  onDisableMicrophone(): void;
  devices: readonly MediaDeviceEntry[];
  /**
   * Matters only while `devices` is empty, where it decides between the searching text and the one
   * for no microphones. Devices already found stay listed during a search.
   */
  isSearching: boolean;
  /** The stored choice. */
  microphoneDeviceId?: string;
  /** The choice of the list. */
  selectedDeviceId: string;
  /**
   * Choosing a device doesn't close the menu, so its meter can still be watched and another device
   * tried.
   */
  onSelectDevice(deviceId: string): void;
}

export function MicrophonePopover(props: MicrophonePopoverProps) {
  const t = useScopedTranslation('launch');
  // `close` is taken out because the frame has no such prop; the rest is just the `open` and
  // `onOpenChange` that it expects.
  const { close, ...popover } = useLaunchPopover('mic');
  // Either id is enough for a match, but nothing is marked while the microphone is off. With no
  // stored id and 'b' chosen in the list, row 'b' is marked once the microphone is enabled.
  const isChosen = ({ deviceId }: MediaDeviceEntry) =>
    props.microphoneEnabled &&
    (deviceId === props.microphoneDeviceId || deviceId === props.selectedDeviceId);
  return (
    <LaunchPopover trigger={props.trigger} align="start" {...popover}>
      <LaunchMenuHeading>{t('recording.microphone')}</LaunchMenuHeading>
      <LaunchMenuItem
        icon={
          props.systemAudioEnabled ? <SpeakerHighIcon size={18} /> : <SpeakerSlashIcon size={18} />
        }
        selected={props.systemAudioEnabled}
        onClick={props.onToggleSystemAudio}
      >
        {props.systemAudioEnabled
          ? t('recording.disableSystemAudio')
          : t('recording.enableSystemAudio')}
      </LaunchMenuItem>
      {props.microphoneEnabled ? (
        <LaunchMenuItem
          icon={<MicrophoneSlashIcon size={18} />}
          onClick={() => {
            props.onDisableMicrophone();
            // Turning the microphone off ends the visit to this menu, unlike the system sound
            // switch above, which leaves it open.
            close();
          }}
        >
          {t('recording.turnOffMicrophone')}
        </LaunchMenuItem>
      ) : (
        <LaunchMenuNote>{t('recording.selectMicToEnable')}</LaunchMenuNote>
      )}
      {props.devices.map((device) => (
        <MicrophoneDeviceRow
          key={device.deviceId}
          device={device}
          selected={isChosen(device)}
          onSelect={() => props.onSelectDevice(device.deviceId)}
        />
      ))}
      {props.devices.length === 0 && (
        // The room of three, so that the menu hardly changes when they are found.
        <div className="grid h-27 place-items-center">
          <LaunchMenuNote>
            {t(props.isSearching ? 'recording.searching' : 'recording.noMicrophonesFound')}
          </LaunchMenuNote>
        </div>
      )}
    </LaunchPopover>
  );
}
