import { errorMessage } from '../../../bridge/errorMessage';
import { getBridge } from '../../../bridge/page';
import type { BackgroundJob, ProjectLink } from '../../../bridge/records/cloud';
import { describeCloudError } from '../../account/describeCloudError';
import { say } from '../../locales/say';
import { takeUnsavedWork } from '../cloud/unsavedWork';
import { createSettledTask } from '../document/settledTask';
import { scriptText } from './scriptText';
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
      // From before accounts were told apart: the script is somebody else's.
      const isForeign = link.userId === undefined && reply.error.code === 'FORBIDDEN';
      if (isForeign) return { link: null };
      const failure = say('cloud.script.failures.load');
      return { loadError: `${failure} ${describeCloudError(reply.error)}` };
    }
    if (reply.value) return { instructions: reply.value };
    const { sessionId, videoUrl = null, noSpeech } = link;
    return noSpeech
      ? { manualScript: { sessionId, videoUrl } }
      : { loadError: say('cloud.script.notReady') };
  }

  async function load(): Promise<void> {
    latestLoad += 1;
    const load = latestLoad;
    const showLatest = (changes: Partial<AiVoiceoverState>) => {
      if (load === latestLoad) state.setState(changes);
    };
    const { currentSourcePath } = status;
    showLatest({ instructions: null, manualScript: null, loadError: null });
    if (!currentSourcePath) {
      showLatest({ isLinkKnown: true });
      return;
    }
    try {
      const link = await getBridge().quillary.getProjectLink(currentSourcePath);
      const ownLink = link && { ...link, userId: link.userId ?? markPlace().userId };
      showLatest({ link: ownLink, isLinkKnown: true });
      if (!link || !account.state.getState().account.signedIn) return;
      showLatest(await readScript(link));
      // Taken now, it would be lost: another video may be open, or nothing to type it into.
      const { instructions, manualScript } = state.getState();
      if (load !== latestLoad || !(instructions || manualScript)) return;
      const draft = takeUnsavedWork('script', link.sessionId);
      if (typeof draft === 'string' && draft.trim() !== scriptText(instructions).trim()) {
        state.setState({ draft });
      }
    } catch (error) {
      showLatest({ isLinkKnown: true, loadError: errorMessage(error) });
    }
  }

  function takeJob(job: BackgroundJob) {
    const { sourcePath, userId } = markPlace();
    if (!sourcePath || comparable(job.sourcePath) !== comparable(sourcePath)) return;
    if (job.userId !== userId) return;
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
    /** `onLeave` comes while the script of the video or the account before is still there. */
    connect(onLeave: () => void) {
      let open: { documentId: number; sourcePath: string | null } | null = null;
      // Opening a document changes several things, of which the first would come too early.
      const follow = createSettledTask(() => {
        const { documentId, currentSourcePath: sourcePath } = status;
        if (open?.documentId !== documentId || open.sourcePath !== sourcePath) reopen();
      });
      const reopen = () => {
        if (open) onLeave();
        const { documentId, currentSourcePath: sourcePath } = status;
        open = { documentId, sourcePath };
        openVideo();
      };
      follow.schedule();
      const stops = [
        editor.stores.project.subscribe(follow.schedule),
        account.onChange(reopen),
        getBridge().quillary.onBackgroundJob(takeJob),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}
