/*
 * Puts the spoken script on the timeline as a single audio region, takes it off again, and mutes
 * or unmutes the clips that go with it. A request uses a script that is spoken but was never
 * placed, or orders one through the desk; its sound is then downloaded and measured before the
 * timeline and the stored link change together. The link is the memory between calls: it tells
 * which region was placed, which clips were muted for it and which version was used last. The user
 * may move on while something is awaited, so the place is asked again before a result is used.
 */
import { getBridge } from '../../../bridge/page';
import type { ProjectLink } from '../../../bridge/records/cloud';
import {
  type InstructionsDocument,
  videoNarration,
  voiceoverVersion,
} from '../../../bridge/records/cloudDocuments';
import { say } from '../../locales/say';
import { findEndOfSound } from '../../mediaTiming/film';
import type { AudioRegion } from '../../project/types';
import {
  createNarrationRegion,
  findNarrationIds,
  findVoiceoverMutedClips,
  hasVoiceover,
  isVoiceoverNew,
  muteClips,
  nextNarrationTrackIndex,
  rememberMuting,
} from './narrationRegions';
import { generatedNarrationUrl } from './scriptText';
import type { Place, VoiceoverDesk } from './voiceoverDesk';

/** Has the script spoken, and keeps the sound and the recorded voice in step on the timeline. */
export function createVoiceoverPlacer(
  desk: VoiceoverDesk,
  readDurationMs: (path: string) => Promise<number>,
) {
  const { editor, account, notify, state, run, markPlace, orderScript, storeLink } = desk;
  const { timeline } = editor.stores;
  /** Its sound is gone or broken, so that another one has to be made. */
  let uselessVoiceover: string | undefined;

  /** Answers what the link has to remember of it. */
  function muteOriginalVoice(link: ProjectLink): ProjectLink {
    const tracks = timeline.getState();
    // Worked out before the clips change, since afterwards nobody could tell which were muted
    // already. With a muted and b not, and no earlier voiceover, mutedClipIds becomes [b] and
    // mutedBefore holds the source span of a.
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

  /** Takes each voiceover off the timeline, also one that was cut off: it would return with its footage. */
  function takeOut(link: ProjectLink): void {
    const withoutMade = (sounds: AudioRegion[]) => {
      // The id prefix also finds a sound that an undo has brought back after the link stopped
      // naming it.
      const made = findNarrationIds(sounds, link);
      return sounds.filter(({ id }) => !made.includes(id));
    };
    timeline.setState(({ audioRegions, cutOffRegions }) => ({
      audioRegions: withoutMade(audioRegions),
      cutOffRegions: { ...cutOffRegions, audioRegions: withoutMade(cutOffRegions.audioRegions) },
    }));
  }

  async function insertNarration(
    place: Place,
    link: ProjectLink,
    document: InstructionsDocument,
    replaceOriginalVoice: boolean,
  ): Promise<void> {
    const url = generatedNarrationUrl(document);
    if (!url) throw new Error(say('cloud.script.failures.missingVoiceover'));
    const fileName = `voiceover-v${videoNarration(document)?.audioVersion ?? Date.now()}.mp3`;
    const reply = await getBridge().quillary.downloadNarration(link.sessionId, url, fileName);
    if (!place.isAwaited()) return;
    const version = voiceoverVersion(document);
    // With the version in the link the script no longer counts as new, so the next request orders
    // another sound, naming this one as `placed`, instead of downloading it again.
    const refuse = () => {
      uselessVoiceover = version;
      storeLink(place, { ...link, voiceover: version });
    };
    // Other failures, such as a lost connection, leave the link alone, and the next request tries
    // the same download.
    if (!reply.ok && [403, 404, 410].includes(reply.error.status)) refuse();
    const path = account.unwrap(reply, say('cloud.script.failures.download'));
    if (path === null) return;
    const durationMs = await readDurationMs(path);
    if (!durationMs) refuse();
    // It was spoken for another edit than the one that is open now.
    if (!place.isOpen()) return;
    const { projection } = editor.editing;
    const timelineMs = Math.round(projection.timelineDuration * 1000);
    // The region ends with the sound or with the timeline, whichever comes first: 4000 ms of sound
    // on a timeline of 10000 ms gives 4000.
    const endMs = Math.min(findEndOfSound(projection.film, 0, durationMs), timelineMs);
    if (!(durationMs > 0 && endMs > 0)) throw new Error(say('cloud.script.failures.unreadable'));

    editor.project.history.recordApart(() => {
      const tracks = timeline.getState();
      // Has to come before takeOut: muted clips are recognised by the voiceover still being on the
      // timeline. Without new muting, those of an earlier voiceover stay muted and stay
      // remembered.
      const changed = replaceOriginalVoice
        ? muteOriginalVoice(link)
        : { ...link, mutedClipIds: findVoiceoverMutedClips(link, tracks) };
      takeOut(link);
      const { audioRegions: others } = timeline.getState();
      const region = createNarrationRegion(path, endMs, nextNarrationTrackIndex(others));
      // `tracks` was read before takeOut and still lists the old sound, so the list is built from
      // `others`.
      tracks.setAudioRegions([...others, region]);
      storeLink(place, { ...changed, narrationAudioRegionIds: [region.id], voiceover: version });
    });
    notify.success(say('cloud.script.voiceoverAdded'));
  }

  return {
    async generateVoiceover(replaceOriginalVoice: boolean) {
      const { link, instructions } = state.getState();
      if (!link) return;
      const isPlaced = hasVoiceover(link, timeline.getState().audioRegions);
      const ready = !isPlaced && isVoiceoverNew(link, instructions) ? instructions : null;
      const placed = isPlaced ? link.voiceover : uselessVoiceover;
      await run(
        'generating',
        async (place) => {
          const order = () =>
            getBridge().quillary.generateSpeech(link.sessionId, { clipName: 'video', placed });
          const script =
            ready ?? (await orderScript(place, order, say('cloud.script.failures.generate')));
          if (script && place.isAwaited()) {
            await insertNarration(place, link, script, replaceOriginalVoice);
          }
        },
        say('cloud.script.generatingVoiceover'),
      );
      void account.refreshWallet();
    },
    removeVoiceover() {
      const { link } = state.getState();
      if (!link) return;
      // Unmuting comes first, because it needs the sound on the timeline to find its clips.
      unmuteOriginalVoice(link);
      takeOut(link);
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
