import {
  MicrophoneIcon,
  MicrophoneSlashIcon,
  MinusIcon,
  PauseIcon,
  PlayIcon,
  XIcon,
} from '@phosphor-icons/react';
import { useScopedTranslation } from '../../locales/i18n';
import { HudButton, HudSeparator } from '../../ui/launchBar/HudButton';
import { HudTooltip } from '../../ui/launchBar/HudTooltip';
import { AfterRecordButton, RecordButton } from './RecordButton';

/**
 * Each name is also the key of the state's text. The recording is "waiting" until its first
 * picture.
 */
export type RunningState = 'waiting' | 'rec' | 'paused';

interface RecordingControlsProps {
  state: RunningState;
  microphoneEnabled: boolean;
  /** Whole seconds. */
  elapsed: number;
  onPauseResume(): void;
  onStopRecording(): void;
  onHideHud(): void;
  onCancelRecording(): void;
  /** Empty when nothing is being written down. */
  liveTranscript: string;
}

/** "09:59" and "100:05": hours would make the bar jump. */
function formatElapsed(seconds: number): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`;
}

export function RecordingControls(props: RecordingControlsProps) {
  const { state, microphoneEnabled, liveTranscript } = props;
  const t = useScopedTranslation('launch');
  const isRunning = state === 'rec';
  return (
    <>
      <span
        className={`flex shrink-0 items-center gap-2 pl-2 text-sm font-semibold tracking-wide ${isRunning ? 'text-danger' : 'text-warning'}`}
      >
        <span
          // In step with the clock, which has to be painted anyway: an animation would take a
          // tenth of the processor time of a recording.
          className={`size-[7px] rounded-full bg-current ${isRunning && props.elapsed % 2 === 1 ? 'opacity-30' : ''}`}
        />
        {t(`recording.${state}`)}
      </span>
      <time
        className={`min-w-[52px] shrink-0 font-mono text-lg font-medium tabular-nums ${isRunning ? '' : 'text-warning'}`}
      >
        {formatElapsed(props.elapsed)}
      </time>
      {liveTranscript && (
        // What is said in an hour would cover the screen.
        <HudTooltip label={liveTranscript.slice(-1000)}>
          <output
            // Clipped at its beginning, so that the newest words stay in view.
            className="flex h-10 max-w-65 items-center justify-end overflow-hidden text-base whitespace-nowrap text-muted"
          >
            {liveTranscript}
          </output>
        </HudTooltip>
      )}
      <HudSeparator />
      <HudButton
        label={t('recording.micToggleDisabledTip')}
        icon={microphoneEnabled ? <MicrophoneIcon size={20} /> : <MicrophoneSlashIcon size={20} />}
        active={microphoneEnabled}
        disabled
      />
      <HudSeparator />
      {state === 'paused' ? (
        <HudButton
          label={t('recording.resume')}
          icon={<PlayIcon size={20} weight="fill" />}
          onClick={props.onPauseResume}
          className="bg-success! text-canvas!"
        />
      ) : (
        <HudButton
          label={t('recording.pause')}
          icon={<PauseIcon size={20} weight="fill" />}
          disabled={state === 'waiting'}
          onClick={props.onPauseResume}
        />
      )}
      <RecordButton label={t('recording.stop')} shape="square" onClick={props.onStopRecording} />
      <AfterRecordButton>
        <HudSeparator />
        <HudButton
          label={t('recording.hideHud')}
          icon={<MinusIcon size={16} />}
          onClick={props.onHideHud}
        />
        <HudButton
          label={t('recording.throwAway')}
          icon={<XIcon size={16} />}
          onClick={props.onCancelRecording}
        >
          {/* In the idle bar, a cross closes the program. */}
          <span className="text-sm font-medium">{t('recording.throwAway')}</span>
        </HudButton>
      </AfterRecordButton>
    </>
  );
}
