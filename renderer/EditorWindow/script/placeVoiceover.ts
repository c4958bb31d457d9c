import { getBridge } from '../../../bridge/page';
import type { ProjectLink } from '../../../bridge/records/cloud';
import type { InstructionsDocument } from '../../../bridge/records/cloudDocuments';
import { say } from '../../locales/say';
import { findEndOfSound } from '../../mediaTiming/film';
import {
  createNarrationRegion,
  findVoiceoverMutedClips,
  muteClips,
  nextNarrationTrackIndex,
  rememberMuting,
} from './narrationRegions';
import { generatedNarrationUrl, videoNarration } from './scriptText';
import type { Place, VoiceoverDesk } from './voiceoverDesk';

const NOTHING_MUTED = { mutedClipIds: [], mutedBefore: [] };

/** Has the script spoken, and keeps the sound and the recorded voice in step on the timeline. */
export function createVoiceoverPlacer(
  desk: VoiceoverDesk,
  readDurationMs: (path: string) => Promise<number>,
) {
  const { editor, account, notify, state, run, markPlace, takeScript, storeLink } = desk;
  const { timeline } = editor.stores;

  /** Answers what the link has to remember of it. */
  function muteOriginalVoice(link: ProjectLink): ProjectLink {
    const tracks = timeline.getState();
    const muting = rememberMuting(link, tracks);
    tracks.setClipRegions((clips) => muteClips(clips, true));
    return { ...link, ...muting };
  }

  function unmuteOriginalVoice(link: ProjectLink): ProjectLink {
    const tracks = timeline.getState();
    const ids = findVoiceoverMutedClips(link, tracks);
    tracks.setClipRegions((clips) => muteClips(clips, false, ids));
    return { ...link, ...NOTHING_MUTED };
  }

  /** Answers whether the voiceover lies on the timeline now. */
  async function insertNarration(
    place: Place,
    link: ProjectLink,
    document: InstructionsDocument,
    replaceOriginalVoice: boolean,
  ): Promise<boolean> {
    const url = generatedNarrationUrl(document);
    if (!url) throw new Error(say('cloud.script.failures.missingVoiceover'));
    const fileName = `voiceover-v${videoNarration(document)?.audioVersion ?? Date.now()}.mp3`;
    const reply = await getBridge().quillary.downloadNarration(link.sessionId, url, fileName);
    const path = account.unwrap(reply, say('cloud.script.failures.download'));
    if (path === null) return false;
    const durationMs = await readDurationMs(path);
    // It was spoken for another edit than the one that is open now.
    if (!place.isOpen()) return false;
    const { projection } = editor.editing;
    const timelineMs = Math.round(projection.timelineDuration * 1000);
    const endMs = Math.min(findEndOfSound(projection.film, 0, durationMs), timelineMs);
    if (!(durationMs > 0 && endMs > 0)) throw new Error(say('cloud.script.failures.unreadable'));

    const changed = replaceOriginalVoice ? muteOriginalVoice(link) : link;
    const { audioRegions, setAudioRegions } = timeline.getState();
    const others = audioRegions.filter(({ id }) => !link.narrationAudioRegionIds.includes(id));
    const region = createNarrationRegion(path, endMs, nextNarrationTrackIndex(others));
    setAudioRegions([...others, region]);
    storeLink(place, { ...changed, narrationAudioRegionIds: [region.id] });
    return true;
  }

  return {
    async generateVoiceover(replaceOriginalVoice: boolean) {
      const { link } = state.getState();
      if (!link) return;
      await run(
        'generating',
        async (place) => {
          const options = { clipName: 'video' };
          const reply = await getBridge().quillary.generateSpeech(link.sessionId, options);
          const document = takeScript(place, reply, say('cloud.script.failures.generate'));
          if (!document) return;
          const isPlaced = await insertNarration(place, link, document, replaceOriginalVoice);
          if (isPlaced) notify.success(say('cloud.script.voiceoverAdded'));
        },
        say('cloud.script.generatingVoiceover'),
      );
      void account.refreshWallet();
    },
    removeVoiceover() {
      const { link } = state.getState();
      if (!link) return;
      const unmuted = unmuteOriginalVoice(link);
      timeline
        .getState()
        .setAudioRegions((regions) =>
          regions.filter(({ id }) => !link.narrationAudioRegionIds.includes(id)),
        );
      storeLink(markPlace(), { ...unmuted, narrationAudioRegionIds: [] });
    },
    setOriginalVoiceMuted(isMuted: boolean) {
      const { link } = state.getState();
      if (!link) return;
      storeLink(markPlace(), isMuted ? muteOriginalVoice(link) : unmuteOriginalVoice(link));
    },
  };
}
