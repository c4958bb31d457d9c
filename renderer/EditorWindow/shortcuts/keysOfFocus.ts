import { TEXT_FIELDS } from '../document/textFields';

/** What a key is to the parts of the window that may have a use for it. */
export type KeyKind =
  /** Undo and redo. */
  | 'history'
  | 'letter'
  /** Space and Enter. */
  | 'press'
  /** The arrow keys, Home and End. */
  | 'arrow'
  /** Deletes what is selected, or selects everything. */
  | 'selection'
  | 'tab'
  /** Whatever else the user has chosen for a command. */
  | 'other';

const TYPED: readonly KeyKind[] = ['letter', 'press', 'arrow', 'selection', 'tab', 'other'];
const ALL: readonly KeyKind[] = ['history', ...TYPED];

/**
 * Who gets a key is decided here and nowhere else: these keys stay with what has the focus, and the editor
 * gets all others. The first line that fits counts. Who has pressed a control with the mouse goes on with
 * the timeline; who came there with Tab uses the control.
 *
 * Escape always stays: it ends what was begun last, which is a drag, then a menu or dialog, then the typing
 * in a field.
 */
const KEPT: readonly { by: string; keys: readonly KeyKind[]; afterTab?: readonly KeyKind[] }[] = [
  // Nothing behind an open dialog changes, whatever has the focus. Beside the page lies the application's menu.
  { by: ':root:has([data-modal][data-state=open]) *, :root > div', keys: ALL },
  // What is closing has the focus for a moment longer, and no use for keys.
  { by: ':is([role=dialog], [role=menu], [role=listbox])[data-state=closed]', keys: ['tab'] },
  // A field that has got the focus by itself: until something is typed there, undoing is meant for the edit.
  { by: '[data-awaits-text]:not([data-typed])', keys: TYPED },
  { by: TEXT_FIELDS, keys: ALL },
  { by: '[data-timeline]', keys: [] },
  // A letter chooses an entry there.
  { by: '[role=dialog], [role=menu], [role=listbox]', keys: TYPED },
  { by: '[role=slider], [type=range]', keys: ['tab', 'arrow'], afterTab: ['selection'] },
  // A closed list is set by typing the start of an entry.
  { by: '[role=combobox]', keys: ['tab'], afterTab: ['letter', 'press', 'arrow', 'selection'] },
  { by: 'button, summary, a, input', keys: ['tab'], afterTab: ['press', 'arrow', 'selection'] },
  // Such as an area that scrolls.
  { by: 'body *', keys: ['tab'], afterTab: ['arrow', 'selection'] },
  { by: '*', keys: ['tab'] },
];

export function isKeptByFocus(
  focused: EventTarget | null,
  kind: KeyKind,
  cameWithTab: boolean,
): boolean {
  const kept = focused instanceof Element && KEPT.find(({ by }) => focused.closest(by));
  if (!kept) return false;
  return kept.keys.includes(kind) || (cameWithTab && (kept.afterTab ?? []).includes(kind));
}
