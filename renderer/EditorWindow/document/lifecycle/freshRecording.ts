import type { ProjectFile } from '../../../project/projectFile';
import { isProjectSnapshotDirty } from '../projectSnapshot';

// A recording that was just opened changes by itself for a while: it gets its clip when its length
// is known, and zooms once its cursor data is there. Until the user does something, the document
// follows these changes and counts as unchanged; otherwise every new recording asked to be saved.

const LONGEST_SETUP_MS = 30_000;
/** How long the editor's own last changes may take after the zooms were suggested. */
const SETTLING_MS = 1500;

export interface FreshRecording {
  videoPath: string;
  /** Milliseconds of a clock that never jumps, as every time here. */
  openedAt: number;
  autoZoomResolvedAt: number | null;
  /** The baseline no longer follows the document. */
  frozen: boolean;
  baseline: ProjectFile | null;
}

interface FreshRecordingInput {
  snapshot: ProjectFile;
  lastSavedSnapshot: ProjectFile | null;
  hasProjectPath: boolean;
  isAutoZoomPending: boolean;
  lastInteractionAt: number;
  now: number;
}

/**
 * Called whenever the document has changed. Answers the tracker to go on with, none once the
 * document was saved; a `baseline` that differs from the saved one is the new saved one.
 */
export function followFreshRecording(
  tracker: FreshRecording | null,
  input: FreshRecordingInput,
): FreshRecording | null {
  const { snapshot, lastSavedSnapshot, now } = input;
  const isSavedDocument =
    input.hasProjectPath ||
    (lastSavedSnapshot !== null && lastSavedSnapshot !== (tracker?.baseline ?? null));
  if (isSavedDocument) return null;

  const fresh: FreshRecording =
    tracker?.videoPath === snapshot.videoPath
      ? tracker
      : {
          videoPath: snapshot.videoPath,
          openedAt: now,
          autoZoomResolvedAt: null,
          frozen: false,
          baseline: null,
        };
  if (fresh.baseline && !isProjectSnapshotDirty(snapshot, fresh.baseline)) return fresh;

  const hasSettledZooms = !input.isAutoZoomPending && snapshot.editor.clipRegions.length > 0;
  const autoZoomResolvedAt = fresh.autoZoomResolvedAt ?? (hasSettledZooms ? now : null);
  const isSettingUp =
    now - fresh.openedAt < LONGEST_SETUP_MS &&
    (input.isAutoZoomPending ||
      autoZoomResolvedAt === null ||
      now - autoZoomResolvedAt < SETTLING_MS);
  if (fresh.frozen || input.lastInteractionAt >= fresh.openedAt || !isSettingUp) {
    return { ...fresh, autoZoomResolvedAt, frozen: true };
  }
  return { ...fresh, autoZoomResolvedAt, baseline: snapshot };
}

const INTERACTION_EVENTS = ['pointerdown', 'pointerup', 'keydown', 'input', 'change', 'drop'];

/** Playing a recording doesn't change the document. */
function isPlayback(event: Event): boolean {
  if (event instanceof KeyboardEvent && (event.key === ' ' || event.key.startsWith('Media'))) {
    return true;
  }
  return event.target instanceof Element && event.target.closest('[data-editor-playback]') !== null;
}

export function watchInteractions(onInteraction: () => void): () => void {
  const listener = (event: Event) => {
    if (!isPlayback(event)) onInteraction();
  };
  for (const type of INTERACTION_EVENTS) window.addEventListener(type, listener, true);
  return () => {
    for (const type of INTERACTION_EVENTS) window.removeEventListener(type, listener, true);
  };
}
