import { isSelectAll } from '../shortcuts/shortcutKeys';
import type { Timeline } from './createTimeline';
import { describeBlock } from './items/describeBlock';
import type { TimelineItem } from './items/timelineItems';
import { type BlockPart, nudgeBlock } from './nudgeBlock';

const SECOND_MS = 1000;
/** How far one key press moves a block. */
const NUDGE_MS = 100;

type KeyTarget = Pick<
  Timeline,
  'selection' | 'document' | 'blocks' | 'told' | 'view' | 'seekBy' | 'getFrameMs'
>;

/** What the keys have chosen or changed is seen, and told to who can't see it. */
function present(
  { told, view }: KeyTarget,
  item: TimelineItem,
  { part = 'whole', isBack }: { part?: BlockPart; isBack: boolean },
) {
  const edgeMs = part === 'whole' ? null : item.span[part];
  view.reveal(edgeMs === null ? item.span : { start: edgeMs, end: edgeMs }, isBack);
  told.setState(describeBlock(item), true);
}

const chooseBlock = (timeline: KeyTarget, isBack: boolean) => {
  const item = timeline.selection.selectNeighbour(isBack);
  if (item) present(timeline, item, { isBack });
};

/** The arrow keys: the playhead, and with Alt or the command key the selected block. */
function handleArrow(timeline: KeyTarget, event: KeyboardEvent, isMac: boolean): boolean {
  const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  const hasCommand = isMac ? event.metaKey : event.ctrlKey;
  if (direction && (event.altKey || hasCommand)) {
    const part = event.altKey ? 'whole' : event.shiftKey ? 'end' : 'start';
    const item = timeline.selection.findSelected();
    const span = item && nudgeBlock(timeline, item, part, direction * NUDGE_MS);
    if (span) present(timeline, { ...item, span }, { part, isBack: direction < 0 });
    return true;
  }
  if (event.altKey || hasCommand) return false;
  if (direction) timeline.seekBy(direction * (event.shiftKey ? SECOND_MS : timeline.getFrameMs()));
  else if (event.key === 'Home') timeline.seekBy(-timeline.document.getTotalMs());
  else if (event.key === 'End') timeline.seekBy(timeline.document.getTotalMs());
  else if (event.key === 'ArrowUp') chooseBlock(timeline, true);
  else if (event.key === 'ArrowDown') chooseBlock(timeline, false);
  else return false;
  return true;
}

/** The keys that mean something on the timeline only. False for all others. */
export function handleTimelineKey(
  event: KeyboardEvent,
  timeline: KeyTarget,
  isMac: boolean,
): boolean {
  const { selection } = timeline;
  if (isSelectAll(event, isMac)) return selection.selectAllZooms();
  if (event.key === 'Tab') return selection.cycleAnnotations(event.shiftKey);
  return handleArrow(timeline, event, isMac);
}
