import { type CommandTarget, commands, type ShortcutAction } from '../shortcuts/commands';
import { matchesShortcut } from '../shortcuts/shortcutKeys';
import type { ShortcutMap } from '../shortcuts/shortcutTables';
import type { Timeline } from './createTimeline';

/** The commands whose keys work while the timeline has the focus. */
const TIMELINE_ACTIONS = ['addKeyframe', 'addZoom', 'splitClip', 'addAnnotation'] as const;

export function handleTimelineKey(
  event: KeyboardEvent,
  {
    timeline: { controls, selection },
    shortcuts,
    isMac,
    playback,
  }: {
    timeline: Pick<Timeline, 'controls' | 'selection'>;
    shortcuts: ShortcutMap;
    isMac: boolean;
  } & Pick<CommandTarget, 'playback'>,
): void {
  if (matchesShortcut(event, { key: 'a', ctrl: true }, isMac)) {
    if (selection.selectAllZooms()) event.preventDefault();
    return;
  }
  const is = (action: ShortcutAction) => matchesShortcut(event, shortcuts[action], isMac);
  for (const action of TIMELINE_ACTIONS) {
    if (!is(action)) continue;
    // The letter would go into a field that the command has put the cursor in.
    event.preventDefault();
    commands[action].run({ timeline: controls, playback });
  }
  if (event.key === 'Tab' && selection.cycleAnnotations(event.shiftKey)) event.preventDefault();
  if (event.key === 'Delete' || event.key === 'Backspace' || is('deleteSelected')) {
    // Also with nothing to delete: the browser has plans of its own for some of these keys.
    event.preventDefault();
    selection.deleteSelected();
  }
}
