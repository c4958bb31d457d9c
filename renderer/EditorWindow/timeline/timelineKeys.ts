import { say } from '../../locales/say';
import { matchesShortcut } from '../shortcuts/shortcutKeys';
import type { ShortcutMap } from '../shortcuts/shortcutTables';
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

/** The keys that mean something else, or nothing, while the focus is elsewhere. */
export function handleTimelineKey(
  event: KeyboardEvent,
  { timeline, shortcuts, isMac }: { timeline: KeyTarget; shortcuts: ShortcutMap; isMac: boolean },
): void {
  const { selection } = timeline;
  if (matchesShortcut(event, { key: 'a', ctrl: true }, isMac)) {
    if (selection.selectAllZooms()) event.preventDefault();
    return;
  }
  if (handleArrow(timeline, event, isMac)) event.preventDefault();
  if (event.key === 'Tab' && selection.cycleAnnotations(event.shiftKey)) event.preventDefault();
  if (
    event.key === 'Delete' ||
    event.key === 'Backspace' ||
    matchesShortcut(event, shortcuts.deleteSelected, isMac)
  ) {
    // Called also when there is nothing to delete, because the browser uses some of these keys
    // itself.
    event.preventDefault();
    // A key that is held down doesn't count as the confirmation for deleting a clip.
    if (event.repeat) return;
    const item = selection.findSelected();
    selection.deleteSelected();
    // Deleting a clip needs a second press.
    if (item && !selection.findSelected()) {
      timeline.told.setState(say('timeline.deleted', { name: describeBlock(item) }), true);
    }
  }
}
