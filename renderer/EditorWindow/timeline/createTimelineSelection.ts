import { createStore, type StoreApi } from 'zustand/vanilla';
import { say } from '../../locales/say';
import { clamp } from '../../project/clamp';
import { REGION_KIND_NAMES, REGION_KINDS, type RegionKindName } from '../../project/regionKinds';
import type { Notify } from '../document/documentContext';
import type { EditorStores } from '../document/editorStores';
import type { TimelineKeyframe } from '../document/windowParts';
import type { BlockCommands } from './blockCommands';
import type { TimelineDocument } from './createTimelineDocument';
import { listBlocks, type TimelineItem } from './items/timelineItems';

export interface TimelineSelectionState {
  /** In the order in which they were made. */
  keyframes: readonly TimelineKeyframe[];
  selectedKeyframeId: string | null;
  areAllZoomsSelected: boolean;
}

/** What is selected beside the document's own selections, and what is done with all of them. */
export interface TimelineSelection extends StoreApi<TimelineSelectionState> {
  selectBlock(item: Pick<TimelineItem, 'variant' | 'id'>): void;
  selectKeyframe(id: string): void;
  /** False when there is none. */
  selectAllZooms(): boolean;
  clear(): void;
  /** The block that the next key is meant for. */
  findSelected(): TimelineItem | null;
  /** Selects the block before or after it, row by row; null past the last one. */
  selectNeighbour(backward: boolean): TimelineItem | null;
  /** Follows what is selected elsewhere; returns the way to stop. */
  connect(): () => void;
  /** Selects the next annotation under the playhead; false past the last one, or beside another block. */
  cycleAnnotations(backward: boolean): boolean;
  /**
   * Deletes the selection. When a clip and something else are selected, only the latter is deleted.
   * Deleting a clip needs a second press.
   */
  deleteSelected(): void;
  addKeyframe(): void;
  moveKeyframe(id: string, timeMs: number): void;
}

const QUESTION_MS = 6000;

export function createTimelineSelection({
  stores: { timeline },
  document,
  blocks,
  notify,
  deleteClip,
}: {
  stores: Pick<EditorStores, 'timeline'>;
  document: TimelineDocument;
  blocks: BlockCommands;
  notify: Notify;
  deleteClip(id: string): void;
}): TimelineSelection {
  const store = createStore<TimelineSelectionState>(() => ({
    keyframes: [],
    selectedKeyframeId: null,
    areAllZoomsSelected: false,
  }));
  const { getState, setState } = store;
  /** Each question has its own toast: one that is taken back goes a moment later, and the next with it. */
  let asked: { clipId: string; toastId: string; untilMs: number } | null = null;
  /** Once the selected block was deleted, the keys go on with others of its kind. */
  let latestKind: RegionKindName | undefined;

  const readSelected = (kind: RegionKindName) => timeline.getState()[REGION_KINDS[kind].selection];
  const findSelectedKind = () => REGION_KIND_NAMES.find((kind) => readSelected(kind) !== null);

  const clear = () => {
    for (const kind of REGION_KIND_NAMES) {
      if (readSelected(kind) !== null) blocks[kind].select(null);
    }
    setState({ selectedKeyframeId: null, areAllZoomsSelected: false });
  };

  const deleteKeyframe = (id: string) =>
    setState(({ keyframes }) => ({
      keyframes: keyframes.filter((keyframe) => keyframe.id !== id),
      selectedKeyframeId: null,
    }));

  /** Otherwise its button would delete a clip that isn't selected any more. */
  const withdrawQuestion = () => {
    if (asked) notify.dismiss?.(asked.toastId);
    asked = null;
  };

  /**
   * Asks before a clip is deleted. Pressing the same key again while the question is shown confirms
   * it.
   */
  const askBeforeClip = (clipId: string) => {
    const isConfirmed = asked?.clipId === clipId && Date.now() < asked.untilMs;
    withdrawQuestion();
    // The last clip stays, and that is told at once.
    if (isConfirmed || timeline.getState().clipRegions.length === 1) {
      deleteClip(clipId);
      return;
    }
    const toastId = crypto.randomUUID();
    asked = { clipId, toastId, untilMs: Date.now() + QUESTION_MS };
    notify.info(say('timeline.clip.deleteQuestion'), {
      id: toastId,
      duration: QUESTION_MS,
      description: say('timeline.clip.deleteHint'),
      action: { label: say('settings.clip.delete'), onClick: () => deleteClip(clipId) },
    });
  };

  const findSelected = () => {
    const kind = findSelectedKind();
    const items = listBlocks(document.readItems());
    return (kind && items.find(({ id }) => id === readSelected(kind))) ?? null;
  };

  const selectBlock = ({ variant, id }: Pick<TimelineItem, 'variant' | 'id'>) => {
    setState({ selectedKeyframeId: null, areAllZoomsSelected: false });
    blocks[variant].select(id);
  };

  return {
    ...store,
    clear,
    selectBlock,
    findSelected,
    selectNeighbour(backward) {
      const items = listBlocks(document.readItems());
      const selected = findSelected();
      const playheadMs = document.getPlayheadMs();
      const hasBegun = ({ span }: TimelineItem) => span.start <= playheadMs;
      const goesOn = ({ span }: TimelineItem) => playheadMs < span.end;
      const alike = items.filter(({ variant }) => variant === latestKind);
      const beside = backward
        ? (alike.findLast(hasBegun) ?? alike[0])
        : (alike.find(goesOn) ?? alike.at(-1));
      const next = selected
        ? items[items.indexOf(selected) + (backward ? -1 : 1)]
        : (beside ?? items.find((item) => hasBegun(item) && goesOn(item)) ?? items[0]);
      if (next) selectBlock(next);
      return next ?? null;
    },
    connect() {
      const stopWatching = timeline.subscribe((now, before) => {
        if (now.selectedClipId !== before.selectedClipId) withdrawQuestion();
        const isNew = Object.values(REGION_KINDS).some(
          ({ selection }) => now[selection] !== null && now[selection] !== before[selection],
        );
        if (!isNew) return;
        setState({ selectedKeyframeId: null, areAllZoomsSelected: false });
        latestKind = findSelectedKind();
      });
      return () => {
        stopWatching();
        withdrawQuestion();
      };
    },
    selectKeyframe(id) {
      withdrawQuestion();
      setState({ selectedKeyframeId: id, areAllZoomsSelected: false });
    },
    selectAllZooms() {
      if (document.readItems().zooms.length === 0) return false;
      clear();
      setState({ areAllZoomsSelected: true });
      return true;
    },
    cycleAnnotations(backward) {
      const { selectedKeyframeId, areAllZoomsSelected } = getState();
      const kind = findSelectedKind() ?? 'annotation';
      // The way to the settings of what is selected must not take the selection away.
      if (kind !== 'annotation' || selectedKeyframeId !== null || areAllZoomsSelected) return false;
      const playheadMs = document.getPlayheadMs();
      const { annotationRegions, selectedAnnotationId } = timeline.getState();
      const candidates = annotationRegions
        .filter(({ startMs, endMs }) => startMs <= playheadMs && playheadMs <= endMs)
        .sort((a, b) => a.zIndex - b.zIndex);
      const current = candidates.findIndex(({ id }) => id === selectedAnnotationId);
      const annotation = candidates[current < 0 ? 0 : current + (backward ? -1 : 1)];
      if (annotation) blocks.annotation.select(annotation.id);
      return annotation !== undefined;
    },
    deleteSelected() {
      const { selectedKeyframeId, areAllZoomsSelected } = getState();
      const kind = findSelectedKind();
      if (areAllZoomsSelected) {
        blocks.zoom.remove(...document.readItems().zooms.map(({ id }) => id));
        clear();
      } else if (selectedKeyframeId !== null) {
        deleteKeyframe(selectedKeyframeId);
      } else if (kind === 'clip') {
        askBeforeClip(readSelected(kind)!);
      } else if (kind) {
        blocks[kind].remove(readSelected(kind)!);
        clear();
      }
    },
    addKeyframe() {
      const totalMs = document.getTotalMs();
      if (totalMs === 0) return;
      const time = clamp(document.getPlayheadMs(), 0, totalMs);
      setState(({ keyframes }) =>
        keyframes.some((keyframe) => Math.abs(keyframe.time - time) < 1)
          ? {}
          : { keyframes: [...keyframes, { id: crypto.randomUUID(), time }] },
      );
    },
    moveKeyframe(id, timeMs) {
      const time = clamp(timeMs, 0, document.getTotalMs());
      setState(({ keyframes }) => ({
        keyframes: keyframes.map((keyframe) =>
          keyframe.id === id ? { ...keyframe, time } : keyframe,
        ),
      }));
    },
  };
}
