import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import { useTimelineProjection } from '../editor/EditorProvider';
import type { Timeline } from './createTimeline';
import type { TimelineSelectionState } from './createTimelineSelection';
import type { LiveBlock, LiveEdit } from './gestures/LiveEdit';
import type { TimelineItems } from './items/timelineItems';
import type { VisibleRange } from './view/visibleRange';

export const TimelineContext = createContext<Timeline | null>(null);

export function useTimeline(): Timeline {
  const timeline = useContext(TimelineContext);
  if (!timeline) throw new Error('A part of the timeline is used outside <TimelineEditor>');
  return timeline;
}

export function useVisibleRange(): VisibleRange {
  return useStore(useTimeline().view);
}

export function useTimelineSelection<Value>(
  select: (state: TimelineSelectionState) => Value,
): Value {
  return useStore(useTimeline().selection, select);
}

export function useLiveEdit<Value>(select: (edit: LiveEdit | null) => Value): Value {
  return useStore(useTimeline().live, select);
}

export function useLiveBlock(id: string): LiveBlock | undefined {
  return useLiveEdit((edit) => edit?.blocks.get(id));
}

/** The blocks of one kind. */
export function useTimelineItems<Kind extends keyof TimelineItems>(
  kind: Kind,
): TimelineItems[Kind] {
  const { document } = useTimeline();
  return useTimelineProjection(() => document.readItems()[kind]);
}
