/*
 * Fills the webcam menu: turning the camera off, the floating preview's switch, a picture of the
 * camera and a row for each device. What is shown depends mostly on `webcamEnabled`: while it is
 * false, a note takes the place of the controls and the picture, and the device list remains. The
 * owner keeps the choices and receives the video element to fill, while the coordinator holds the
 * open state under the id 'webcam'.
 */
import {
  EyeIcon,
  EyeSlashIcon,
  VideoCameraIcon,
  VideoCameraSlashIcon,
} from '@phosphor-icons/react';
import type { ReactElement } from 'react';
import { useScopedTranslation } from '../../locales/i18n';
import type { MediaDeviceEntry } from '../devices/deviceEntries';
import { LaunchMenuHeading, LaunchMenuItem, LaunchMenuNote } from './LaunchMenuItem';
import { LaunchPopover } from './LaunchPopover';
import { useLaunchPopover } from './launchPopoverCoordinator';

interface WebcamPopoverProps {
  trigger: ReactElement;
  webcamEnabled: boolean;
  onDisableWebcam(): void;
  /**
   * Counts only together with `webcamEnabled`: with the camera off, the switch is missing even
   * when this is true.
   */
  canToggleFloatingPreview: boolean;
  showFloatingWebcamPreview: boolean;
  onToggleFloatingPreview(): void;
  /**
   * React passes the element when the video mounts and null when it goes, which happens on closing
   * the menu as well as on turning the camera off. Pass a stable function: a new one on each
   * render would be handed null and then the element again every time.
   */
  setWebcamPreviewNode(node: HTMLVideoElement | null): void;
  videoDevices: readonly MediaDeviceEntry[];
  /**
   * Chooses the text for an empty list only; it has no effect once `videoDevices` has an entry.
   */
  isSearching: boolean;
  /** The stored choice. */
  webcamDeviceId?: string;
  /** The choice of the list. */
  selectedVideoDeviceId: string;
  /**
   * The menu stays open after a choice, so the picture can appear in it once `webcamEnabled` is
   * true.
   */
  onSelectVideoDevice(deviceId: string): void;
}

export function WebcamPopover(props: WebcamPopoverProps) {
  const t = useScopedTranslation('launch');
  const { close, ...popover } = useLaunchPopover('webcam');
  // A device counts as chosen by the stored id or by the list's, and only while the camera is on.
  // With 'a' as the list's choice and the camera off, row 'a' stays unmarked.
  const isChosen = ({ deviceId }: MediaDeviceEntry) =>
    props.webcamEnabled &&
    (deviceId === props.webcamDeviceId || deviceId === props.selectedVideoDeviceId);
  return (
    <LaunchPopover trigger={props.trigger} {...popover}>
      <LaunchMenuHeading>{t('recording.webcam')}</LaunchMenuHeading>
      {props.webcamEnabled ? (
        <LaunchMenuItem
          icon={<VideoCameraSlashIcon size={18} />}
          onClick={() => {
            // The owner is told first, then the menu closes. `close` clears the coordinator's id
            // only if it is still 'webcam'.
            props.onDisableWebcam();
            close();
          }}
        >
          {t('recording.turnOffWebcam')}
        </LaunchMenuItem>
      ) : (
        <LaunchMenuNote>{t('recording.selectWebcamToEnable')}</LaunchMenuNote>
      )}
      {props.webcamEnabled && props.canToggleFloatingPreview && (
        <LaunchMenuItem
          icon={
            props.showFloatingWebcamPreview ? <EyeIcon size={18} /> : <EyeSlashIcon size={18} />
          }
          selected={props.showFloatingWebcamPreview}
          onClick={props.onToggleFloatingPreview}
        >
          {props.showFloatingWebcamPreview
            ? t('recording.hideFloatingWebcamPreview')
            : t('recording.showFloatingWebcamPreview')}
        </LaunchMenuItem>
      )}
      {props.webcamEnabled && (
        <div className="grid place-items-center py-2">
          <video
            ref={props.setWebcamPreviewNode}
            muted
            playsInline
            className="size-24 -scale-x-100 rounded-dialog bg-control object-cover"
          />
        </div>
      )}
      {props.videoDevices.map((device) => {
        // Worked out once per row because both the icon's weight and the row's mark depend on it.
        const selected = isChosen(device);
        return (
          <LaunchMenuItem
            key={device.deviceId}
            icon={<VideoCameraIcon size={18} weight={selected ? 'fill' : 'regular'} />}
            selected={selected}
            onClick={() => props.onSelectVideoDevice(device.deviceId)}
          >
            {device.label}
          </LaunchMenuItem>
        );
      })}
      {props.videoDevices.length === 0 && (
        <div className="text-center">
          <LaunchMenuNote>
            {t(props.isSearching ? 'recording.searching' : 'recording.noWebcamsFound')}
          </LaunchMenuNote>
        </div>
      )}
    </LaunchPopover>
  );
}
