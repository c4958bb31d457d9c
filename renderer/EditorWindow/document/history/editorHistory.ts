import type { StoreApi } from 'zustand/vanilla';
import { UNDONE_FIELDS } from '../../../project/editFields';
import { pickFields } from '../../../project/pickFields';
import { REGION_KINDS } from '../../../project/regionKinds';
import type { EditorStores } from '../editorStores';
import { isDeepEqual } from '../isDeepEqual';
import { continueRegionNumbers } from '../regionNumbers';
import { createSettledTask } from '../settledTask';
import { createTimelineProjection } from '../timelineProjection';
import { dropLost, type TimelineValues } from '../timelineStore';
import { createValueStore, type ValueState } from '../valueStore';

/** An undo selects no caption. */
const KINDS = Object.values(REGION_KINDS).filter((kind) => kind.selection !== 'selectedCaptionId');
const SELECTION_FIELDS = KINDS.map(({ selection }) => selection);

const HISTORY_FIELDS = [...UNDONE_FIELDS, ...SELECTION_FIELDS] as const;

type HistoryField = (typeof HISTORY_FIELDS)[number];

/** One recorded state of the timeline. It shares its lists with the store: they are never changed. */
type EditorHistoryEntry = Pick<TimelineValues, HistoryField>;

const MOST_STEPS = 100;

export interface EditorHistory {
  readonly state: StoreApi<ValueState<{ canUndo: boolean; canRedo: boolean }>>;
  handleUndo(): void;
  handleRedo(): void;
  /** Records what has changed without waiting for the step to end. */
  recordNow(): void;
  /** All changes until `endGesture` are one step, because a drag changes something many times. */
  beginGesture(): void;
  endGesture(): void;
  /** Forgets all steps: undo ends at the present state. */
  resetHistory(): void;
  /**
   * Makes a change that isn't the user's: there is nothing to undo, and recorded states that held
   * the lists it replaces take the new ones.
   */
  amend(change: () => void): void;
  /**
   * Makes a change that was asked for earlier and is ready now. It is a step of its own, also when it
   * comes in the middle of a gesture: undoing a drag would take it away, too.
   */
  recordApart(change: () => void): void;
}

function readEntry(timeline: TimelineValues): EditorHistoryEntry {
  // A selected region that doesn't exist any more is deselected a moment later. If it were recorded
  // here, that would become a step of its own, and come back with every undo.
  return { ...pickFields(timeline, HISTORY_FIELDS), ...dropLost(timeline, KINDS) };
}

/**
 * An entry as an undo can restore it. A new caption has no words yet, and would go by itself. Without it,
 * nothing may be left that wasn't in the entry before.
 */
function dropWordless(
  entry: EditorHistoryEntry,
  before: EditorHistoryEntry | undefined,
): EditorHistoryEntry[] {
  const autoCaptions = entry.autoCaptions.filter(({ text }) => text !== '');
  if (autoCaptions.length === entry.autoCaptions.length) return [entry];
  const left = { ...entry, autoCaptions };
  return UNDONE_FIELDS.every((field) => isDeepEqual(left[field], before?.[field])) ? [] : [left];
}

/** Watches the timeline store and records a step whenever an edit has settled. */
export function createEditorHistory({
  timeline,
  appearance,
  ui,
  regionNumbers,
  parts,
}: Pick<
  EditorStores,
  'timeline' | 'appearance' | 'ui' | 'regionNumbers' | 'parts'
>): EditorHistory {
  const projection = createTimelineProjection({ timeline, appearance, ui });
  const state = createValueStore({ canUndo: false, canRedo: false });
  let past: EditorHistoryEntry[] = [];
  let current = readEntry(timeline.getState());
  let future: EditorHistoryEntry[] = [];

  const announce = () => {
    state.getState().setCanUndo(past.length > 0);
    state.getState().setCanRedo(future.length > 0);
  };

  const goOnFrom = (entry: EditorHistoryEntry) => {
    // What is taken back, such as a new caption that got no words, is no step any more.
    if (isDeepEqual(past.at(-1), entry)) past.pop();
    current = entry;
    announce();
  };

  let isInGesture = false;

  const recordStep = () => {
    if (isInGesture) return;
    const live = readEntry(timeline.getState());
    if (!isDeepEqual(current, live)) {
      past = [...past, ...dropWordless(current, past.at(-1))].slice(-MOST_STEPS);
      future = [];
    }
    goOnFrom(live);
  };
  const record = createSettledTask(recordStep);

  const endGesture = () => {
    if (!isInGesture) return;
    isInGesture = false;
    recordStep();
  };

  timeline.subscribe((now, before) => {
    if (HISTORY_FIELDS.some((field) => now[field] !== before[field])) record.schedule();
  });

  /**
   * After an undo or redo, shows the settings of the region that is now selected, and closes the
   * settings of a region that isn't selected any more.
   */
  const followSelection = (before: TimelineValues) => {
    const now = timeline.getState();
    const changed = KINDS.filter(({ selection }) => now[selection] !== before[selection]);
    const shown = changed.find(({ section, selection }) => section && now[selection] !== null);
    ui.getState().setActiveEffectSection((current) => {
      if (shown?.section) return shown.section;
      return changed.some(({ section }) => section === current) ? 'scene' : current;
    });
  };

  /** The preview deselects an annotation at once when the playhead stands elsewhere. */
  const deselectHidden = (entry: EditorHistoryEntry): EditorHistoryEntry => {
    const playheadMs = 1000 * projection.timelinePlayheadTime;
    const isShown = entry.annotationRegions.some(
      ({ id, startMs, endMs }) =>
        id === entry.selectedAnnotationId && startMs <= playheadMs && playheadMs <= endMs,
    );
    return isShown ? entry : { ...entry, selectedAnnotationId: null };
  };

  /** Takes the last entry of one side and leaves the current one on the other. */
  const step = (from: EditorHistoryEntry[], to: EditorHistoryEntry[]) => {
    let entry = from.pop();
    if (!entry) return;
    to.push(...dropWordless(current, entry));
    // The key would seem to do nothing if it only selected an annotation that isn't shown.
    const seen = deselectHidden(current);
    while (from.length > 0 && isDeepEqual(deselectHidden(entry), seen)) {
      to.push(entry);
      entry = from.pop()!;
    }
    current = entry;
    const before = timeline.getState();
    const hasSelection = SELECTION_FIELDS.some((field) => entry[field] !== null);
    timeline.setState({ ...entry, ...(hasSelection && { selectedCaptionId: null }) });
    followSelection(before);
    continueRegionNumbers(regionNumbers, entry);
    announce();
  };

  /** A drag that goes on afterwards still is one gesture. */
  const stepBetween = (takeStep: () => void) => {
    const wasInGesture = isInGesture;
    endGesture();
    record.flush();
    takeStep();
    isInGesture = wasInGesture;
  };

  const stepInSight = (takeStep: () => void) => {
    const show = parts.timelineRef.current?.showStep ?? ((act) => act());
    stepBetween(() => show(takeStep));
  };

  return {
    state,
    handleUndo: () => stepInSight(() => step(past, future)),
    handleRedo: () => stepInSight(() => step(future, past)),
    recordNow: record.flush,
    recordApart: (change) =>
      stepBetween(() => {
        change();
        record.flush();
      }),
    beginGesture() {
      record.flush();
      isInGesture = true;
    },
    endGesture,
    resetHistory() {
      isInGesture = false;
      past = [];
      future = [];
      current = readEntry(timeline.getState());
      announce();
    },
    amend(change) {
      record.flush();
      const before = readEntry(timeline.getState());
      change();
      const after = readEntry(timeline.getState());
      const take = (entry: EditorHistoryEntry, fields: readonly HistoryField[]) => {
        const replaced = fields.filter(
          (field) => before[field] !== after[field] && entry[field] === before[field],
        );
        return { ...entry, ...pickFields(after, replaced) };
      };
      past = past.map((entry) => take(entry, UNDONE_FIELDS));
      future = future.map((entry) => take(entry, UNDONE_FIELDS));
      // An undo also restores what was selected then. Here, only the present selection changes.
      goOnFrom(take(current, HISTORY_FIELDS));
    },
  };
}
