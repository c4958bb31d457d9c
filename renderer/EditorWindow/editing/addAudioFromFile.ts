/*
 * Asks for a sound file, measures how long it plays and adds it to the timeline from the playhead
 * on. Choosing and measuring both take time, so the document is compared before and after, and the
 * playhead, film and regions are read only afterwards. A sound that can't be read, has no room or
 * finds no free track ends in an error message and changes nothing.
 */
import { findBridge } from '../../../bridge/page';
import { say } from '../../locales/say';
import { findEndOfSound, listFilledSpans } from '../../mediaTiming/film';
import { clamp } from '../../project/clamp';
import { resolvePlayableMediaUrl } from '../../project/resolvePlayableMediaUrl';
import type { Notify } from '../document/documentContext';
import type { EditorStores } from '../document/editorStores';
import type { DocumentStatus } from '../document/lifecycle/projectController';
import type { TimelineProjection } from '../document/timelineProjection';
import type { AudioCommands } from './audioCommands';
import { findFreeTrack } from './findFreeTrack';

/** 0 when the file can't be played. */
export async function readAudioDurationMs(path: string): Promise<number> {
  const src = await resolvePlayableMediaUrl(path);
  const audio = new Audio();
  try {
    // The await matters: without it the finally block would take the source away before the
    // metadata has arrived.
    return await new Promise<number>((resolve) => {
      audio.preload = 'metadata';
      // Rounded to whole milliseconds, so 2.3456 s becomes 2346.
      audio.onloadedmetadata = () => resolve(Math.round(audio.duration * 1000));
      audio.onerror = () => resolve(0);
      audio.src = src;
    });
  } finally {
    // Removing the source and loading again makes the element let go of the file.
    audio.removeAttribute('src');
    audio.load();
  }
}

/** Lets the user choose a sound file and places it at the playhead. */
export function createAddAudio({
  stores: { timeline },
  projection,
  status,
  notify,
  addAudio,
  readDurationMs = readAudioDurationMs,
}: {
  stores: Pick<EditorStores, 'timeline'>;
  projection: TimelineProjection;
  status: Pick<DocumentStatus, 'documentId'>;
  notify: Notify;
  addAudio: AudioCommands['handleAudioAdded'];
  readDurationMs?(path: string): Promise<number>;
}) {
  return async (wantedTrack?: number): Promise<void> => {
    if (!(projection.timelineDuration > 0)) return;
    // Taken before the first await. `status` is kept whole and asked again below, because another
    // document may be opened while the picker is open or the file is being measured. The sound
    // must not land in that one.
    const { documentId } = status;
    const picked = await findBridge().openAudioFilePicker?.();
    if (!picked?.success || !picked.path) return;
    const durationMs = await readDurationMs(picked.path);
    if (documentId !== status.documentId) return;
    // Written this way round so that NaN is refused as well as 0.
    if (!(durationMs > 0)) {
      notify.error(say('editor.messages.audioUnreadable'), {
        description: say('editor.messages.audioUnreadableHint'),
      });
      return;
    }
    const totalMs = Math.round(projection.timelineDuration * 1000);
    // The playhead comes in seconds: 12.3456 becomes 12346 ms, held within the timeline.
    const startMs = clamp(Math.round(projection.timelinePlayheadTime * 1000), 0, totalMs);
    const endMs = Math.min(findEndOfSound(projection.film, startMs, durationMs), totalMs);
    // Behind the last clip nobody would hear it, although the timeline goes on as long as the recording.
    const filmEndMs = listFilledSpans(projection.film).at(-1)?.endMs ?? 0;
    // With the playhead at the very end, `endMs` equals `startMs` and nothing would be left to
    // hear. A film without filled spans ends at 0, so every start is refused. Rounding down
    // refuses a start at 9999 when the film ends at 9999.6.
    if (endMs <= startMs || startMs >= Math.floor(filmEndMs)) {
      notify.error(say('editor.messages.audioNoPlace'), {
        description: say('editor.messages.audioNoSpaceLeft'),
      });
      return;
    }
    const { audioRegions } = timeline.getState();
    const track = findFreeTrack(audioRegions, { startMs, endMs }, wantedTrack);
    if (track === null) {
      notify.error(say('editor.messages.audioNoPlace'), {
        description: say('editor.messages.audioTaken'),
      });
      return;
    }
    addAudio({ start: startMs, end: endMs }, picked.path, track);
  };
}
