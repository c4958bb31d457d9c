import { matchesShortcut } from '../shortcuts/shortcutKeys';
import type { ShortcutAction, ShortcutMap } from '../shortcuts/shortcutTables';
import type { Timeline } from './createTimeline';

/** The keys that work while the timeline has the focus. */
export function handleTimelineKey(
  event: KeyboardEvent,
  {
    timeline: { additions, selection },
    shortcuts,
    isMac,
  }: {
    timeline: Pick<Timeline, 'additions' | 'selection'>;
    shortcuts: ShortcutMap;
    isMac: boolean;
  },
): void {
  if (matchesShortcut(event, { key: 'a', ctrl: true }, isMac)) {
    if (selection.selectAllZooms()) event.preventDefault();
    return;
  }
  const is = (action: ShortcutAction) => matchesShortcut(event, shortcuts[action], isMac);
  if (is('addKeyframe')) selection.addKeyframe();
  if (is('addZoom')) additions.addZoomAtPlayhead();
  if (is('splitClip')) additions.splitClip();
  if (is('addAnnotation')) additions.addAnnotation();
  if (event.key === 'Tab' && selection.cycleAnnotations(event.shiftKey)) event.preventDefault();
  if (event.key === 'Delete' || event.key === 'Backspace' || is('deleteSelected')) {
    // Also with nothing to delete: the browser has plans of its own for some of these keys.
    event.preventDefault();
    selection.deleteSelected();
  }
}
