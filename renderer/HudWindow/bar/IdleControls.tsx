/*
 * Draws the controls of the bar before a recording runs, and decides what a press on the record
 * button does. Changes to the microphone, webcam and countdown go to the controller and come back
 * through the state prop, while the screen or window to record comes from a separate hook. The
 * popovers share one coordinator, which lets the record button and the menu open a popover that
 * has another trigger. These controls also stay during the 'starting' phase, so they have to suit
 * a recording that is about to begin.
 */
import {
  DotsThreeIcon,
  HouseSimpleIcon,
  MicrophoneIcon,
  MicrophoneSlashIcon,
  MinusIcon,
  TimerIcon,
  VideoCameraIcon,
  VideoCameraSlashIcon,
  XIcon,
} from '@phosphor-icons/react';
import { findBridge, getBridge } from '../../../bridge/page';
import { useScopedTranslation } from '../../locales/i18n';
import { SourceButton } from '../../SourceSelector/SourceSelector';
import { HudButton, HudSeparator } from '../../ui/launchBar/HudButton';
import { useDeviceChoices } from '../devices/useDeviceChoices';
import type { useWebcamPreview } from '../interaction/useWebcamPreview';
import { CountdownDelayPopover } from '../popovers/CountdownDelayPopover';
import { useLaunchPopoverCoordinator } from '../popovers/launchPopoverCoordinator';
import { MicrophonePopover } from '../popovers/MicrophonePopover';
import { MoreMenuPopover } from '../popovers/MoreMenuPopover';
import { ProjectsPopover } from '../popovers/ProjectsPopover';
import { SourcesPopover } from '../popovers/SourcesPopover';
import { WebcamPopover } from '../popovers/WebcamPopover';
import type { RecordingController } from '../recording/recordingController';
import type { RecordingState } from '../recording/recordingState';
import type { useHudSettings } from '../useHudSettings';
import { useLaunchSources } from '../useLaunchSources';
import { AfterRecordButton, RecordButton } from './RecordButton';

/**
 * The parent owns the store subscription, the settings and the preview. They arrive as props so
 * that these controls and the floating picture work on the same preview state instead of two
 * separate ones.
 */
interface IdleControlsProps {
  controller: RecordingController;
  state: RecordingState;
  settings: ReturnType<typeof useHudSettings>;
  webcamPreview: ReturnType<typeof useWebcamPreview>;
  /** Makes the window take clicks before something opens in it. */
  beginInteractiveHudAction(): void;
}

/**
 * During 'starting', the source and microphone buttons are disabled as soon as isCaptureOpen is
 * true. The webcam and countdown buttons do not look at that flag.
 */
export function IdleControls(props: IdleControlsProps) {
  const { beginInteractiveHudAction } = props;
  const { phase } = props.state;
  // With a question, the record button is a square that cancels. In 'starting' without one it is a
  // waiting dot, and RecordButton then drops the press, so record below does not run.
  const isAsking = phase.name === 'starting' && phase.question !== undefined;
  const sources = useLaunchSources();
  const { isOpen, requestOpen } = useLaunchPopoverCoordinator();
  const t = useScopedTranslation('launch');

  /**
   * Asks the main process again, because the bar can be pressed before it knows the chosen source.
   */
  const canRecord = async () => {
    // A source that is already known needs no round trip to the main process.
    if (sources.hasSelectedSource) return true;
    const bridge = getBridge();
    // It can record without a choice: the desktop then asks for one, or the whole screen is taken.
    if ((await bridge.getPlatform()) === 'linux') return true;
    // No source and a source with an empty name both count as no choice.
    return Boolean((await bridge.getSelectedSource())?.name);
  };
  // Takes one of two ways: toggle the recording, or open the list of sources. For example, with
  // nothing selected on a platform other than Linux, and no name from the main process, canRecord
  // gives false and the list opens; the user has to press record again after choosing.
  const record = async () => {
    // Comes before the source check, because this press answers a start that is already under way.
    // Otherwise a cancel without a known source could open the list instead.
    if (isAsking) return props.controller.toggleRecording();
    if (await canRecord()) return props.controller.toggleRecording();
    // Has to come before requestOpen: the window may be letting clicks through to what lies below,
    // and the list would then appear without being clickable.
    beginInteractiveHudAction();
    requestOpen('sources');
  };
  // The trigger of ProjectsPopover is an empty span that just gives the popover a position. It is
  // opened from the menu, after refreshProjectLibrary has resolved, so that the list does not open
  // with the entries from before the refresh.
  return (
    <>
      <SourcesPopover
        trigger={
          <SourceButton
            name={sources.hasSelectedSource ? sources.selectedSource : t('recording.screen')}
            isWindow={sources.isWindowSelected}
            open={isOpen('sources')}
            disabled={phase.name === 'starting' && phase.isCaptureOpen}
            className="disabled:opacity-40"
          />
        }
        selectedSource={sources.selectedSource}
        onSourceSelect={sources.handleSourceSelect}
        onOpen={beginInteractiveHudAction}
      />
      <HudSeparator />
      <CaptureChoices {...props} />
      <RecordButton
        label={t(isAsking ? 'recording.cancel' : 'recording.record')}
        shape={isAsking ? 'square' : 'dot'}
        isWaiting={phase.name === 'starting' && !isAsking}
        onClick={record}
      />
      <AfterRecordButton>
        <HudButton
          label={t('recording.home')}
          icon={<HouseSimpleIcon size={20} />}
          onClick={() => void findBridge().quillary?.openHome()}
        />
        <HudSeparator />
        <ProjectsPopover
          trigger={<span className="absolute top-0 right-30" />}
          entries={sources.projectLibraryEntries}
          isOutOfReach={sources.areProjectsOutOfReach}
          onOpenProject={sources.openProjectFromLibrary}
        />
        <MoreMenuPopover
          trigger={
            <HudButton
              label={t('recording.more')}
              icon={<DotsThreeIcon size={22} weight="bold" />}
            />
          }
          supportsHudCaptureProtection={props.settings.supportsHudCaptureProtection === true}
          hideHudFromCapture={props.settings.hideHudFromCapture}
          onToggleHudCaptureProtection={props.settings.toggleHudCaptureProtection}
          onChooseRecordingsDirectory={props.settings.chooseRecordingsDirectory}
          onOpenVideoFile={sources.openVideoFile}
          onOpenProjectBrowser={() =>
            void sources.refreshProjectLibrary().then(() => requestOpen('projects'))
          }
          appVersion={props.settings.appVersion}
        />
        <HudButton
          label={t('recording.hideHud')}
          icon={<MinusIcon size={16} />}
          onClick={() => findBridge().hudOverlayHide?.()}
        />
        <HudButton
          label={t('recording.closeApp')}
          icon={<XIcon size={16} />}
          onClick={() => findBridge().hudOverlayClose?.()}
        />
      </AfterRecordButton>
    </>
  );
}

/** What goes into a recording beside the picture, and when it starts. */
function CaptureChoices({ controller, state, settings, webcamPreview }: IdleControlsProps) {
  // Passed on to the device lists, which are also needed while their popover is open and the
  // device itself is switched off.
  const { openId } = useLaunchPopoverCoordinator();
  const { phase, choices, countdownDelay } = state;
  // Called without the controller in front, here and in useDeviceChoices, so it must not rely on
  // `this`. Calls pass just the fields that change, such as { microphoneEnabled: false }.
  const { changeChoices } = controller;
  // This does more than read: when a list moves its selection by itself, the hook calls
  // changeChoices without any press.
  const { microphones, cameras, selectMicrophone, selectCamera } = useDeviceChoices(
    choices,
    changeChoices,
    openId,
  );
  const t = useScopedTranslation('launch');
  // An enabled flag is separate from the device id, so switching a microphone off sends no id
  // along. The popovers get both the stored id and the selected one, because they can differ: with
  // 'gone' stored and 'a' connected, the list may have 'a' selected.
  const { microphoneEnabled, systemAudioEnabled, webcamEnabled } = choices;
  // A countdown of 0 means no delay: the icon is not filled, no number is shown and the spoken
  // label ends with the text for no delay. With 3, the icon is filled and both the button and its
  // spoken label show 3. The floating preview can be toggled unless passthrough support is exactly
  // false, the same test that the bar uses for its grip.
  return (
    <>
      <MicrophonePopover
        trigger={
          <HudButton
            label={
              microphoneEnabled ? t('recording.disableMicrophone') : t('recording.enableMicrophone')
            }
            active={microphoneEnabled}
            disabled={phase.name === 'starting' && phase.isCaptureOpen}
            className="disabled:opacity-40"
            icon={
              microphoneEnabled ? (
                <MicrophoneIcon size={20} weight="fill" />
              ) : (
                <MicrophoneSlashIcon size={20} />
              )
            }
          />
        }
        systemAudioEnabled={systemAudioEnabled}
        onToggleSystemAudio={() => changeChoices({ systemAudioEnabled: !systemAudioEnabled })}
        microphoneEnabled={microphoneEnabled}
        onDisableMicrophone={() => changeChoices({ microphoneEnabled: false })}
        devices={microphones.devices}
        isSearching={microphones.isSearching}
        microphoneDeviceId={choices.microphoneDeviceId}
        selectedDeviceId={microphones.selectedDeviceId}
        onSelectDevice={selectMicrophone}
      />
      <WebcamPopover
        trigger={
          <HudButton
            label={webcamEnabled ? t('recording.disableWebcam') : t('recording.enableWebcam')}
            active={webcamEnabled}
            icon={
              webcamEnabled ? (
                <VideoCameraIcon size={20} weight="fill" />
              ) : (
                <VideoCameraSlashIcon size={20} />
              )
            }
          />
        }
        webcamEnabled={webcamEnabled}
        onDisableWebcam={() => changeChoices({ webcamEnabled: false })}
        canToggleFloatingPreview={settings.hudOverlayMousePassthroughSupported !== false}
        showFloatingWebcamPreview={webcamPreview.showFloatingWebcamPreview}
        onToggleFloatingPreview={() =>
          webcamPreview.setShowFloatingWebcamPreview((shown) => !shown)
        }
        setWebcamPreviewNode={webcamPreview.setWebcamPreviewNode}
        videoDevices={cameras.devices}
        isSearching={cameras.isSearching}
        webcamDeviceId={choices.webcamDeviceId}
        selectedVideoDeviceId={cameras.selectedDeviceId}
        onSelectVideoDevice={selectCamera}
      />
      <CountdownDelayPopover
        trigger={
          <HudButton
            label={t('recording.countdownDelay')}
            aria-label={`${t('recording.countdownDelay')}: ${countdownDelay || t('recording.noDelay')}`}
            active={countdownDelay > 0}
            icon={<TimerIcon size={20} weight={countdownDelay > 0 ? 'fill' : 'regular'} />}
          >
            {countdownDelay > 0 && (
              <span className="text-sm font-semibold tabular-nums">{countdownDelay}</span>
            )}
          </HudButton>
        }
        countdownDelay={countdownDelay}
        onSelectDelay={controller.setCountdownDelay}
      />
    </>
  );
}
