/*
 * Chooses what the voiceover panel shows and wraps it in the panel's shell. useContent goes
 * through the state of the account and of the voiceover in a fixed order, and the first condition
 * that fits decides which stage is drawn. The stages send their work to the voiceover controller
 * and don't lead to one another: when the controller changes the state, the choice is simply made
 * anew. On leaving, the panel has the typed draft kept.
 */
import { ArrowSquareOutIcon, SparkleIcon } from '@phosphor-icons/react';
import { type ReactNode, useEffect } from 'react';
import { getBridge } from '../../../bridge/page';
import type { BackgroundJob } from '../../../bridge/records/cloud';
import { useCloudAccountState } from '../../account/CloudAccountProvider';
import { describeCloudError } from '../../account/describeCloudError';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import {
  CloudPanelHint,
  CloudPanelSection,
  CloudPanelShell,
  CloudProgressBar,
} from '../cloud/CloudPanel';
import { SignInPrompt } from '../cloud/SignInPrompt';
import { LinkedScript } from './LinkedScript';
import { ScriptField } from './ScriptField';
import { scriptText } from './scriptText';
import { useVoiceover, useVoiceoverState } from './VoiceoverProvider';
import { makingPhases, waitingPhases } from './voiceoverDesk';

/** The edit is on its way to becoming a script. */
function MakingScript() {
  const { t } = useI18n();
  const { cancel } = useVoiceover();
  // May be null before the first report; the bar then stands at 0 with a general text.
  const progress = useVoiceoverState((state) => state.progress);
  // Cancelling ends an upload, and during the rendering there is none yet, so the button appears
  // only after that phase.
  const isRendering = useVoiceoverState((state) => state.phase === 'rendering');
  return (
    <>
      <CloudProgressBar
        percent={progress?.percent ?? 0}
        message={progress?.message ?? t('cloud.script.working')}
      />
      <CloudPanelHint>{t('cloud.script.workingHint')}</CloudPanelHint>
      {!isRendering && <Button onClick={cancel}>{t('common.actions.cancel')}</Button>}
    </>
  );
}

/** The recording was sent by itself. */
function AwaitingScript({ job }: { job: BackgroundJob }) {
  const { t } = useI18n();
  // The controller finds the job by the path of the open video, so no id is passed here.
  const { cancelBackgroundJob } = useVoiceover();
  // The section is left out until there is some text to show.
  const transcript = useVoiceoverState((state) => state.liveTranscript);
  return (
    <>
      <CloudProgressBar
        percent={job.percent}
        message={job.message || t('cloud.script.preparingScript')}
      />
      <CloudPanelHint>{t('cloud.script.backgroundHint')}</CloudPanelHint>
      {transcript && (
        <CloudPanelSection label={t('cloud.script.heard')}>
          <p className="rounded-panel bg-control p-3 text-base whitespace-pre-line select-text">
            {transcript}
          </p>
        </CloudPanelSection>
      )}
      <Button variant="ghost" onClick={cancelBackgroundJob}>
        {t('common.actions.cancel')}
      </Button>
    </>
  );
}

/** Nobody speaks in the video: the user writes what is to be said. */
function TypedScript({ videoUrl }: { videoUrl: string | null }) {
  const { t } = useI18n();
  // Saving needs words and the uploaded video. Without its url the save button stays disabled, and
  // a second button makes the script from the edit again, which uploads the video anew.
  const { saveScript, createScript } = useVoiceover();
  const isBusy = useVoiceoverState((state) => state.phase !== 'idle');
  // The draft goes before the saved text, so clearing the field disables saving at once. Spaces
  // and line breaks alone are blank too.
  const isBlank = useVoiceoverState(
    ({ draft, instructions }) => (draft ?? scriptText(instructions)).trim() === '',
  );
  return (
    <>
      <CloudPanelHint>{t('cloud.script.noSpeech')}</CloudPanelHint>
      <ScriptField placeholder={t('cloud.script.placeholder')} />
      <Button
        variant="primary"
        busy={isBusy}
        disabled={isBlank || !videoUrl}
        onClick={() => void saveScript()}
      >
        {t('cloud.script.save')}
      </Button>
      {!videoUrl && (
        <Button disabled={isBusy} onClick={() => void createScript()}>
          {t('cloud.script.recreateFromEdit')}
        </Button>
      )}
    </>
  );
}

/** There is no script yet. */
function ScriptIntroduction() {
  const { t } = useI18n();
  const { createScript } = useVoiceover();
  const isBusy = useVoiceoverState((state) => state.phase !== 'idle');
  // Hands out the stored job itself and not a copy, so the result stays equal between updates. In
  // the message below the job's fields are spread after the default code, so a code that the job
  // carries wins.
  const failedJob = useVoiceoverState(({ backgroundJob }) =>
    backgroundJob?.phase === 'failed' ? backgroundJob : null,
  );
  return (
    <>
      <p className="text-base text-pretty text-muted">{t('cloud.script.introduction')}</p>
      {failedJob && (
        <p className="text-sm text-pretty text-danger">
          {t('cloud.script.uploadFailed', {
            message: describeCloudError({ code: '', ...failedJob }),
          })}
        </p>
      )}
      <Button
        variant="primary"
        icon={<SparkleIcon size={16} weight="fill" />}
        disabled={isBusy}
        onClick={() => void createScript()}
      >
        {t('cloud.script.create')}
      </Button>
      <CloudPanelHint>{t('cloud.script.trimFirst')}</CloudPanelHint>
    </>
  );
}

/**
 * Only a path crosses the bridge: the session abc becomes /recording/abc.
 */
function StudioButton({ sessionId }: { sessionId: string }) {
  const { t } = useI18n();
  return (
    <Button
      variant="ghost"
      size="sm"
      title={t('cloud.script.openInStudio')}
      icon={<ArrowSquareOutIcon size={14} />}
      onClick={() => void getBridge().quillary.openStudio(`/recording/${sessionId}`)}
    >
      {t('cloud.script.studio')}
    </Button>
  );
}

/**
 * All hooks run before the first return, because React needs the same hooks in the same order on
 * each render. A further piece of state has to be read up here too, not between the conditions.
 * The action is set for a linked script only, as the studio button needs its session.
 */
function useContent(): { content: ReactNode; action?: ReactNode } {
  const { t } = useI18n();
  const isKnown = useCloudAccountState((state) => state.isKnown);
  const isSignedIn = useCloudAccountState((state) => state.account.signedIn);
  const isMaking = useVoiceoverState((state) => makingPhases.includes(state.phase));
  const hasScript = useVoiceoverState((state) => state.instructions !== null);
  const job = useVoiceoverState((state) => state.backgroundJob);
  const manualScript = useVoiceoverState((state) => state.manualScript);
  const link = useVoiceoverState((state) => state.link);
  const isLinkKnown = useVoiceoverState((state) => state.isLinkKnown);

  // An empty panel instead of a guess: otherwise the sign-in prompt or the introduction could
  // flash up before the account and the link are known. A signed-out user doesn't wait for the
  // link, since the prompt comes next either way.
  if (!isKnown || (isSignedIn && !isLinkKnown)) return { content: null };
  if (!isSignedIn) return { content: <SignInPrompt reason={t('cloud.script.signInReason')} /> };
  // Stands before the questions about script and link, so making a script anew hides the existing
  // one until that work ends.
  if (isMaking) return { content: <MakingScript /> };
  // A script that is already there wins over a job that still runs. A job outside the waiting
  // phases falls through to the checks below.
  if (job && waitingPhases.includes(job.phase) && !hasScript) {
    return { content: <AwaitingScript job={job} /> };
  }
  // Has to come before the link, because a video without speech gets a link as well. In the other
  // order LinkedScript would be drawn, which shows no field while there are no instructions.
  if (manualScript) return { content: <TypedScript videoUrl={manualScript.videoUrl} /> };
  if (!link) return { content: <ScriptIntroduction /> };
  return {
    content: <LinkedScript link={link} />,
    action: <StudioButton sessionId={link.sessionId} />,
  };
}

/** Turns the edit into a script, and the script into a voiceover. */
export function ScriptPanel() {
  const { t } = useI18n();
  const { keepDraft } = useVoiceover();
  // Does nothing on mount; the returned cleanup runs when the panel goes away. It would also run
  // if keepDraft became another function, which doesn't happen while the controller stays the
  // same.
  useEffect(() => () => keepDraft(), [keepDraft]);
  const { content, action } = useContent();
  return (
    <CloudPanelShell title={t('settings.sections.voiceover')} action={action}>
      {content}
    </CloudPanelShell>
  );
}
