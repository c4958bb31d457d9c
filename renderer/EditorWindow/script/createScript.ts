/*
 * Makes a script from the edit. The timeline is read and rendered into a copy of the video, the
 * copy is uploaded, the instructions of the new session are loaded, and the copy is discarded
 * whether or not this worked. A Place goes along through the steps and ties each result to the
 * video it was made for. Progress of the upload reaches the state only while connect is active.
 */
import { getBridge } from '../../../bridge/page';
import type { CloudError, ProjectLink } from '../../../bridge/records/cloud';
import { say } from '../../locales/say';
import { getProjectDisplayName } from '../document/projectSnapshot';
import { findNarrationIds, findVoiceoverMutedClips } from './narrationRegions';
import { computeLayoutSignature } from './scriptLayout';
import { scriptText } from './scriptText';
import type { Place, VoiceoverDesk } from './voiceoverDesk';

/** Time to see what the new script says. */
const OFFER_MS = 60_000;

/**
 * The session is known only after the upload, so the link is gathered without it and completed
 * when it is stored.
 */
type NewLink = Omit<ProjectLink, 'sessionId'>;

/** Sends the edit to the service, which writes down what is said in it. */
export function createScriptMaker(desk: VoiceoverDesk) {
  const { editor, account, notify, state, run, markPlace, show, storeLink } = desk;
  /**
   * Set while this window uploads. Every window receives the progress of all uploads, and only its
   * own counts here.
   */
  let uploadingFrom: Place | null = null;
  /** What the script said before. */
  let ownText = '';

  // Sorts the failures. A cancelled or no longer awaited upload stays silent, NO_SPEECH leads to a
  // script typed by hand, and the rest is reported; of those, only a timeout with a session still
  // leaves a link.
  function takeUploadFailure(place: Place, link: NewLink, error: CloudError) {
    const { code, message, details } = error;
    if (!place.isAwaited()) return;
    // A cancelled upload may be known by its message alone, such as "The operation was aborted",
    // so the text is searched too, in upper or lower case.
    if (code === 'CANCELLED' || /abort/i.test(message)) return;
    const sessionId = String(details?.sessionId ?? '');
    if (code !== 'NO_SPEECH') {
      account.reportError(error, say('cloud.script.failures.create'));
      // It takes longer than anybody waits, but it may still be written.
      if (code !== 'TIMEOUT' || !sessionId) return;
      storeLink(place, { ...link, sessionId });
      show(place, { instructions: null, loadError: say('cloud.script.notReady') });
      return;
    }
    // With null, TypedScript keeps saving disabled and offers to make the script again.
    const videoUrl = typeof details?.videoUrl === 'string' ? details.videoUrl : null;
    storeLink(place, { ...link, sessionId, videoUrl, noSpeech: true });
    show(place, { manualScript: { sessionId, videoUrl } });
  }

  /** The new script has taken the place of the user's own text, which no undo brings back. */
  function tellReady(script: string) {
    // Marked now, because the offer can be clicked much later and the text belongs to this video.
    const video = markPlace();
    const offer = {
      duration: OFFER_MS,
      action: {
        label: say('cloud.script.keepOwnText'),
        onClick: () => show(video, { draft: ownText }),
      },
    };
    // Nothing is offered when the former text was blank or differs from the new script only in the
    // space around it.
    const hasOwnText = ownText.trim() !== '' && ownText.trim() !== script.trim();
    notify.success(say('cloud.script.ready'), hasOwnText ? offer : undefined);
  }

  async function upload(place: Place, filePath: string, projectName: string, edit: NewLink) {
    show(place, { phase: 'uploading' });
    // Set before the request, since progress arrives while it is awaited.
    uploadingFrom = place;
    try {
      const uploaded = { ...edit, uploadedAt: new Date().toISOString() };
      const reply = await getBridge().quillary.uploadForAi({
        filePath,
        projectName,
        owner: place.sourcePath ? { videoPath: place.sourcePath, link: uploaded } : undefined,
      });
      if (!reply.ok) {
        takeUploadFailure(place, uploaded, reply.error);
        return;
      }
      const { sessionId } = reply.value;
      // Stored before asking whether anybody still waits: the session exists by now, and its link
      // would otherwise be lost.
      storeLink(place, { ...uploaded, sessionId });
      if (!place.isAwaited()) return;
      const script = await getBridge().quillary.getInstructions(sessionId);
      const instructions = account.unwrap(script, say('cloud.script.failures.load'));
      // Missing instructions don't undo the link; the notice then offers to load them again.
      const loadError = instructions ? null : say('cloud.script.notReady');
      show(place, { instructions, loadError, draft: null });
      if (instructions && place.isOpen()) tellReady(scriptText(instructions));
    } finally {
      // A later upload may have set its own mark by now, and clearing that would make its progress
      // be ignored.
      if (uploadingFrom === place) uploadingFrom = null;
    }
  }

  async function makeScript(place: Place): Promise<void> {
    const tracks = editor.stores.timeline.getState();
    const before = state.getState().link;
    // A window's title may hold private words, and stays on this computer.
    const project = { ...editor.stores.project.getState(), windowTitle: null };
    const projectName = getProjectDisplayName(project);
    const mutedClipIds = findVoiceoverMutedClips(before, tracks);
    // As the edit is now: the user may change it while the rest takes its time.
    const link: NewLink = {
      userId: place.userId,
      layoutSignature: computeLayoutSignature(tracks.clipRegions),
      uploadedAt: '',
      narrationAudioRegionIds: before?.narrationAudioRegionIds ?? [],
      mutedClipIds,
      mutedBefore: before?.mutedBefore ?? [],
    };
    const message = say('cloud.script.preparingVideo');
    // The earlier voiceover is left out and the clips muted for it are heard again, so that the
    // service listens to the original voice.
    const filePath = await editor.exporting.renderAiProxy({
      onProgress: (percent) => show(place, { progress: { percent: Math.round(percent), message } }),
      excludeAudioRegionIds: findNarrationIds(tracks.audioRegions, before),
      unmuteClipIds: mutedClipIds,
    });
    // From here on the rendered file exists and has to go, even if the upload throws. A failure to
    // discard it is only logged and doesn't spoil the script.
    try {
      // Rendering takes time, and nothing is uploaded if nobody waits for it any more.
      if (place.isAwaited()) await upload(place, filePath, projectName, link);
    } finally {
      getBridge()
        .quillary.discardProxyRender(filePath)
        .catch((error) => console.warn('The copy of the video is still there:', error));
    }
  }

  return {
    async createScript() {
      if (!editor.project.status.currentSourcePath) return;
      const { draft, instructions } = state.getState();
      // Noted before the new script clears the draft; tellReady compares the two and offers this
      // one back.
      ownText = draft ?? scriptText(instructions);
      state.setState({ manualScript: null, loadError: null });
      await run('rendering', makeScript, say('cloud.script.preparingVideo'));
      void account.refreshWallet();
    },
    connect: () =>
      getBridge().quillary.onProgress(({ stage, percent, message }) => {
        // The stage complete leaves the phase alone, because the instructions are still to be
        // loaded then. Stages other than uploading and complete show as processing.
        if (!uploadingFrom) return;
        show(uploadingFrom, {
          progress: { percent, message: message || stage },
          ...(stage !== 'complete' && {
            phase: stage === 'uploading' ? 'uploading' : 'processing',
          }),
        });
      }),
  };
}
