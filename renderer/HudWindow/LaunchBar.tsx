/*
 * Draws the floating bar and swaps its controls as a recording starts, runs and is finalized. The
 * controller's store is the single source of the phase and the choices: buttons call the
 * controller, the store changes, and the new phase picks the face. The window's mouse handling is
 * put together from hooks that share refs, so their order counts: the webcam preview comes first,
 * the bar drag needs its container, and the mouse passthrough reads the drag refs of both. Effects
 * then report the state of the bar to the main process and close popovers that have lost their
 * controls.
 */
import { DotsSixVerticalIcon } from '@phosphor-icons/react';
import { useEffect, useMemo, useRef } from 'react';
import { useStore } from 'zustand';
import { findBridge } from '../../bridge/page';
import { useScopedTranslation } from '../locales/i18n';
import { HudInteractionProvider } from '../ui/launchBar/hudInteraction';
import { ChangingFace } from './bar/ChangingFace';
import { FinalizingNotice } from './bar/FinalizingNotice';
import { IdleControls } from './bar/IdleControls';
import { RecordingControls, type RunningState } from './bar/RecordingControls';
import { useHudBarDrag } from './interaction/useHudBarDrag';
import { useHudMousePassthrough } from './interaction/useHudMousePassthrough';
import { useWebcamPreview } from './interaction/useWebcamPreview';
import { MessageBox } from './messages';
import { useLaunchPopoverCoordinator } from './popovers/launchPopoverCoordinator';
import type { RecordingPhase } from './recording/recordingState';
import { useRecordingController } from './recording/useRecordingController';
import { useLiveTranscript } from './transcript/useLiveTranscript';
import { useHudSettings } from './useHudSettings';
import { useRecordingElapsed } from './useRecordingElapsed';
import { useRescuedRecordings } from './useRescuedRecordings';
import { WebcamPreview } from './WebcamPreview';

/** Null unless something is being recorded. */
function nameRunningState(phase: RecordingPhase): RunningState | null {
  if (phase.name !== 'recording') return null;
  // Tested before the pause flag, so a recording without a start time is 'waiting' even when
  // isPaused is true.
  if (phase.recording.startedAt === null) return 'waiting';
  return phase.isPaused ? 'paused' : 'rec';
}

export function LaunchBar() {
  const controller = useRecordingController();
  const state = useStore(controller.store);
  const { phase, choices } = state;
  const running = nameRunningState(phase);
  const isRecording = running !== null;
  // The 'starting' phase keeps the idle face. Going from 'idle' to 'starting' therefore swaps
  // nothing, and the record button can turn into the cancel button in place. The other phases name
  // their own face.
  const face = phase.name === 'starting' ? 'idle' : phase.name;
  const t = useScopedTranslation('launch');
  const settings = useHudSettings();
  // The clock gets (false, false) while waiting, (true, false) while running and (true, true)
  // while paused. The transcript below differs: it is switched on during 'waiting' too.
  const elapsed = useRecordingElapsed(isRecording && running !== 'waiting', running === 'paused');
  useRescuedRecordings();
  const liveTranscript = useLiveTranscript(isRecording, running === 'paused', choices);
  const { openId, requestClose } = useLaunchPopoverCoordinator();

  const hudContentRef = useRef<HTMLDivElement>(null);
  const hudBarRef = useRef<HTMLDivElement>(null);
  const webcamPreview = useWebcamPreview({
    webcamEnabled: choices.webcamEnabled,
    webcamDeviceId: choices.webcamDeviceId,
    showWebcamControls: choices.webcamEnabled && !isRecording,
    webcamPopoverOpen: openId === 'webcam',
    hudOverlayMousePassthroughSupported: settings.hudOverlayMousePassthroughSupported,
    suspended: state.webcamPreviewSuspended,
  });
  const drag = useHudBarDrag({
    hudContentRef,
    hudBarRef,
    recordingWebcamPreviewContainerRef: webcamPreview.recordingWebcamPreviewContainerRef,
  });
  const { handleHudMouseEnter, handleHudMouseLeave, beginInteractiveHudAction } =
    useHudMousePassthrough({
      openId,
      isHudDraggingRef: drag.isHudDraggingRef,
      webcamPreviewDragStartRef: webcamPreview.webcamPreviewDragStartRef,
    });
  // The provider's value keeps its identity while both handlers do. A new object on each render
  // would make everything that reads the context render again with each tick of the clock.
  const interaction = useMemo(
    () => ({ onMouseEnter: handleHudMouseEnter, onMouseLeave: handleHudMouseLeave }),
    [handleHudMouseEnter, handleHudMouseLeave],
  );

  // The empty dependency list ties this to mounting: it is sent once the bar is in the document,
  // not again on later renders. A bridge without the method is passed over.
  useEffect(() => {
    findBridge().hudOverlayRendererReady?.();
  }, []);

  // Depends on the phase's name alone, so a pause or the first picture sends nothing new. The
  // first render reports too, with false when the phase is 'idle'.
  useEffect(() => {
    const isNeeded = phase.name === 'starting' || phase.name === 'recording';
    findBridge().hudOverlayKeepInView?.(isNeeded);
  }, [phase.name]);

  // A popover closes together with the controls to which it belongs.
  useEffect(() => {
    // With 'mic' open, a change to 'recording' requests that 'mic' be closed; a change to
    // 'starting' does not, because the face is still 'idle'.
    if (face !== 'idle' && openId) requestClose(openId);
  }, [face, openId, requestClose]);

  const isPreviewShown = webcamPreview.showRecordingWebcamPreview;
  // Compared with false itself, so an undefined value does not count as a lack of support. The
  // grip gets either the window drag attribute or the drag handlers, never both, or one press
  // would start two kinds of movement.
  const movesWholeWindow =
    settings.platform === 'linux' || settings.hudOverlayMousePassthroughSupported === false;
  // The root fills the window but ignores the pointer, and the bar turns pointer events on again
  // for itself. The right padding centres a bar of 600px: in a window 1000px wide it is 500 - 300
  // = 200px, and a wider bar grows to the left. The status paragraph stays mounted with no text
  // while nothing is recorded, so that a later text is a change within it.
  return (
    <HudInteractionProvider value={interaction}>
      <div ref={hudContentRef} className="pointer-events-none fixed inset-0">
        <div
          ref={drag.hudBarTransformRef}
          style={drag.hudBarTransform}
          // Centred at first, and held at its right edge when it changes: the record button stays.
          className="absolute inset-x-0 bottom-9 flex justify-end pr-[max(0px,50%-300px)]"
        >
          {/* biome-ignore lint/a11y/noStaticElementInteractions: only learns that the pointer is over it */}
          <div
            ref={hudBarRef}
            data-window-shape=""
            onMouseEnter={handleHudMouseEnter}
            onMouseLeave={handleHudMouseLeave}
            className="pointer-events-auto flex max-w-[min(1200px,100%)] items-center gap-2.5 rounded-bar bg-raised py-2 pr-2.5 pl-1.5 shadow-dialog"
          >
            <span
              className="grid h-10 w-5 cursor-grab touch-none place-items-center text-faint active:cursor-grabbing"
              {...(movesWholeWindow ? { 'data-window-drag': '' } : drag.gripHandlers)}
            >
              <DotsSixVerticalIcon size={18} weight="bold" />
            </span>
            <ChangingFace
              face={face}
              animatesWidth={!isRecording && !isPreviewShown && !drag.isHudDragging}
            >
              {face === 'idle' && (
                <IdleControls
                  controller={controller}
                  state={state}
                  settings={settings}
                  webcamPreview={webcamPreview}
                  beginInteractiveHudAction={beginInteractiveHudAction}
                />
              )}
              {running && (
                <RecordingControls
                  state={running}
                  microphoneEnabled={choices.microphoneEnabled}
                  elapsed={elapsed}
                  liveTranscript={liveTranscript}
                  onPauseResume={
                    running === 'paused' ? controller.resumeRecording : controller.pauseRecording
                  }
                  onStopRecording={controller.toggleRecording}
                  onHideHud={() => findBridge().hudOverlayHide?.()}
                  onCancelRecording={controller.cancelRecording}
                />
              )}
              {face === 'finalizing' && <FinalizingNotice />}
            </ChangingFace>
          </div>
        </div>
        {/* Screen readers read this out when it changes. */}
        <p role="status" className="sr-only">
          {running && t(`recording.${running}`)}
        </p>
        {isPreviewShown && <WebcamPreview preview={webcamPreview} />}
        <MessageBox />
      </div>
    </HudInteractionProvider>
  );
}
