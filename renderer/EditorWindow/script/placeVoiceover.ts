import { getBridge } from '../../../bridge/page';
import type { CloudResult, ProjectLink } from '../../../bridge/records/cloud';
import type { InstructionsDocument } from '../../../bridge/records/cloudDocuments';
import { say } from '../../locales/say';
import { findEndOfSound } from '../../mediaTiming/film';
import { giveUpAskedFor, orderOnce, readAskedFor } from '../cloud/askedFor';
import {
  createNarrationRegion,
  findNarrationIds,
  findVoiceoverMutedClips,
  muteClips,
  nextNarrationTrackIndex,
  rememberMuting,
} from './narrationRegions';
import { generatedNarrationUrl, videoNarration, voiceoverVersion } from './scriptText';
import type { Place, VoiceoverDesk } from './voiceoverDesk';

/** Has the script spoken, and keeps the sound and the recorded voice in step on the timeline. */
export function createVoiceoverPlacer(
  desk: VoiceoverDesk,
  readDurationMs: (path: string) => Promise<number>,
) {
  const { editor, account, notify, state, run, markPlace, show, takeScript, storeLink } = desk;
  const { timeline } = editor.stores;

  /** Answers what the link has to remember of it. */
  function muteOriginalVoice(link: ProjectLink): ProjectLink {
    const tracks = timeline.getState();
    const muting = rememberMuting(link, tracks);
    tracks.setClipRegions((clips) => muteClips(clips, true));
    return { ...link, ...muting };
  }

  /** The link still knows what was muted, for when an undo mutes it again. */
  function unmuteOriginalVoice(link: ProjectLink): void {
    const tracks = timeline.getState();
    const ids = findVoiceoverMutedClips(link, tracks);
    tracks.setClipRegions((clips) => muteClips(clips, false, ids));
  }

  /** All sounds on the timeline but the voiceover, which an undo may have brought back. */
  function listOtherSounds(link: ProjectLink) {
    const { audioRegions } = timeline.getState();
    const made = findNarrationIds(audioRegions, link);
    return audioRegions.filter(({ id }) => !made.includes(id));
  }

  async function insertNarration(
    place: Place,
    link: ProjectLink,
    document: InstructionsDocument,
    replaceOriginalVoice: boolean,
  ): Promise<void> {
    const url = generatedNarrationUrl(document);
    if (!url) {
      desk.forgetVoiceover(place, link.sessionId);
      throw new Error(say('cloud.script.failures.missingVoiceover'));
    }
    const fileName = `voiceover-v${videoNarration(document)?.audioVersion ?? Date.now()}.mp3`;
    const reply = await getBridge().quillary.downloadNarration(link.sessionId, url, fileName);
    if (!place.isAwaited()) return;
    const path = account.unwrap(reply, say('cloud.script.failures.download'));
    if (path === null) return;
    const durationMs = await readDurationMs(path);
    // It was spoken for another edit than the one that is open now.
    if (!place.isOpen()) return;
    const { projection } = editor.editing;
    const timelineMs = Math.round(projection.timelineDuration * 1000);
    const endMs = Math.min(findEndOfSound(projection.film, 0, durationMs), timelineMs);
    if (!(durationMs > 0 && endMs > 0)) throw new Error(say('cloud.script.failures.unreadable'));

    editor.project.history.recordApart(() => {
      const tracks = timeline.getState();
      const changed = replaceOriginalVoice
        ? muteOriginalVoice(link)
        : { ...link, mutedClipIds: findVoiceoverMutedClips(link, tracks) };
      const others = listOtherSounds(link);
      const region = createNarrationRegion(path, endMs, nextNarrationTrackIndex(others));
      tracks.setAudioRegions([...others, region]);
      storeLink(place, { ...changed, narrationAudioRegionIds: [region.id] });
    });
    desk.forgetVoiceover(place, link.sessionId);
    notify.success(say('cloud.script.voiceoverAdded'));
  }

  /** Has the script spoken, which costs credits. */
  async function order(
    place: Place,
    sessionId: string,
    script: InstructionsDocument | null,
  ): Promise<InstructionsDocument | null> {
    const { quillary } = getBridge();
    const find = async (): Promise<CloudResult<InstructionsDocument | null>> => {
      const reply = await quillary.getInstructions(sessionId);
      return reply.ok && !isSpoken(sessionId, reply.value) ? { ok: true, value: null } : reply;
    };
    show(place, { isVoiceoverMissing: true });
    const reply = await orderOnce('voiceover', sessionId, voiceoverVersion(script), {
      find,
      order: () => quillary.generateSpeech(sessionId, { clipName: 'video' }),
      isAwaited: place.isAwaited,
    });
    if (readAskedFor('voiceover', sessionId) === null) desk.forgetVoiceover(place, sessionId);
    return takeScript(place, reply, say('cloud.script.failures.generate'));
  }

  /** Whether what was asked for is there already, and only has to be downloaded. */
  function isSpoken(sessionId: string, script: InstructionsDocument | null): boolean {
    const before = readAskedFor('voiceover', sessionId);
    return (
      before !== null &&
      voiceoverVersion(script) !== before &&
      videoNarration(script)?.scriptStatus === 'speech-generated'
    );
  }

  return {
    async generateVoiceover(replaceOriginalVoice: boolean) {
      const { link, instructions } = state.getState();
      if (!link) return;
      const { sessionId } = link;
      await run(
        'generating',
        async (place) => {
          const script = isSpoken(sessionId, instructions)
            ? instructions
            : await order(place, sessionId, instructions);
          if (script) await insertNarration(place, link, script, replaceOriginalVoice);
        },
        say('cloud.script.generatingVoiceover'),
      );
      void account.refreshWallet();
    },
    async fetchVoiceover({ replaceOriginalVoice }: { replaceOriginalVoice: boolean }) {
      const { link } = state.getState();
      if (!link) return;
      await run('generating', async (place) => {
        const reply = await getBridge().quillary.getInstructions(link.sessionId);
        if (reply.ok && !isSpoken(link.sessionId, reply.value)) {
          const hasFailed = giveUpAskedFor('voiceover', link.sessionId);
          if (hasFailed) show(place, { isVoiceoverMissing: false });
          const reason = hasFailed ? 'missingVoiceover' : 'voiceoverNotReady';
          throw new Error(say(`cloud.script.failures.${reason}`));
        }
        const script = takeScript(place, reply, say('cloud.script.failures.load'));
        if (script) await insertNarration(place, link, script, replaceOriginalVoice);
      });
    },
    removeVoiceover() {
      const { link } = state.getState();
      if (!link) return;
      unmuteOriginalVoice(link);
      timeline.getState().setAudioRegions(listOtherSounds(link));
      storeLink(markPlace(), { ...link, narrationAudioRegionIds: [] });
    },
    setOriginalVoiceMuted(isMuted: boolean) {
      const { link } = state.getState();
      if (!link) return;
      if (isMuted) storeLink(markPlace(), muteOriginalVoice(link));
      else unmuteOriginalVoice(link);
    },
  };
}
