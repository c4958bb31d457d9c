import { errorMessage } from '../../../bridge/errorMessage';
import { getBridge } from '../../../bridge/page';
import type { BackgroundJob, ProjectLink } from '../../../bridge/records/cloud';
import { describeCloudError } from '../../account/describeCloudError';
import { say } from '../../locales/say';
import { readAskedFor } from '../cloud/askedFor';
import { takeUnsavedWork } from '../cloud/unsavedWork';
import { createSettledTask } from '../document/settledTask';
import {
  type AiVoiceoverState,
  makingPhases,
  NO_SCRIPT,
  type Place,
  type VoiceoverDesk,
  waitingPhases,
} from './voiceoverDesk';

const ignore = () => {};
const comparable = (path: string) => path.replaceAll('\\', '/').toLowerCase();

/** Shows what the service has for the open video. */
export function createScriptFollower(desk: VoiceoverDesk) {
  const { editor, account, state, markPlace, show } = desk;
  const { status } = editor.project;
  let latestLoad = 0;

  async function readScript(link: ProjectLink): Promise<Partial<AiVoiceoverState>> {
    const reply = await getBridge().quillary.getInstructions(link.sessionId);
    if (!reply.ok) {
      const failure = say('cloud.script.failures.load');
      return { loadError: `${failure} ${describeCloudError(reply.error)}` };
    }
    if (reply.value) return { instructions: reply.value };
    const { sessionId, videoUrl = null, noSpeech } = link;
    return noSpeech
      ? { manualScript: { sessionId, videoUrl } }
      : { loadError: say('cloud.script.notReady') };
  }

  /**
   * Text that the user has typed is kept, since the session may only have ended while it was being
   * saved.
   */
  async function load(): Promise<void> {
    latestLoad += 1;
    const load = latestLoad;
    const showLatest = (changes: Partial<AiVoiceoverState>) => {
      if (load === latestLoad) state.setState(changes);
    };
    const { currentSourcePath } = status;
    showLatest({
      instructions: null,
      manualScript: null,
      loadError: null,
      isVoiceoverMissing: false,
    });
    if (!currentSourcePath) {
      showLatest({ isLinkKnown: true });
      return;
    }
    try {
      const link = await getBridge().quillary.getProjectLink(currentSourcePath);
      const isVoiceoverMissing =
        link !== null && readAskedFor('voiceover', link.sessionId) !== null;
      showLatest({ link, isLinkKnown: true, isVoiceoverMissing });
      if (!link || !account.state.getState().account.signedIn) return;
      showLatest(await readScript(link));
      // Taken now, it would be lost: another video may be open.
      if (load !== latestLoad) return;
      const draft = takeUnsavedWork('script', link.sessionId);
      if (typeof draft === 'string') state.setState({ draft });
    } catch (error) {
      showLatest({ isLinkKnown: true, loadError: errorMessage(error) });
    }
  }

  function takeJob(job: BackgroundJob) {
    const { currentSourcePath } = status;
    if (!currentSourcePath || comparable(job.sourcePath) !== comparable(currentSourcePath)) return;
    // An upload of this window shows itself how far it is, and what it brings.
    if (makingPhases.includes(state.getState().phase)) return;
    state.setState({ backgroundJob: job });
    // The transcript is written after the editor has opened, so it is read later.
    if (job.phase === 'preparing') readTranscript(markPlace());
    if (!waitingPhases.includes(job.phase)) void load();
  }

  function readTranscript(place: Place) {
    if (!place.sourcePath) return;
    getBridge()
      .quillary.getLiveTranscript(place.sourcePath)
      .then((transcript) => show(place, { liveTranscript: transcript?.text ?? '' }), ignore);
  }

  function openVideo() {
    const place = markPlace();
    state.setState(NO_SCRIPT);
    void load();
    readTranscript(place);
    if (!place.sourcePath) return;
    getBridge()
      .quillary.getBackgroundJob(place.sourcePath)
      .then((backgroundJob) => {
        // An event that arrived while this was asked for is newer than the answer.
        if (!state.getState().backgroundJob) show(place, { backgroundJob });
      }, ignore);
  }

  return {
    async reload() {
      const { link } = state.getState();
      if (!link) return;
      const place = markPlace();
      state.setState({ loadError: null });
      show(place, await readScript(link));
    },
    /** `onLeave` comes while the script of the video before is still there. */
    connect(onLeave: () => void) {
      let open: { documentId: number; sourcePath: string | null } | null = null;
      // Opening a document changes several things, of which the first would come too early.
      const follow = createSettledTask(() => {
        const { documentId, currentSourcePath: sourcePath } = status;
        if (open?.documentId === documentId && open.sourcePath === sourcePath) return;
        if (open) onLeave();
        open = { documentId, sourcePath };
        openVideo();
      });
      follow.schedule();
      const stops = [
        editor.stores.project.subscribe(follow.schedule),
        account.state.subscribe((now, before) => {
          if (now.account.signedIn !== before.account.signedIn) void load();
        }),
        getBridge().quillary.onBackgroundJob(takeJob),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}
