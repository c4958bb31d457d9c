/*
 * Lets the user give an action new keys by pressing them. The state goes from none to capturing,
 * and from there back to none, or on to a conflict when another configurable action has the keys.
 * A window listener passes the presses to the handler, which reads a binding and compares it with
 * the map it was given. The result leaves as a whole new map through `onChange`, or as a name
 * through `onReserved`.
 */
import { useEffect, useState } from 'react';
import type { MessageKey } from '../../locales/i18n';
import type { ShortcutAction, ShortcutBinding } from './commands';
import { findShortcutConflict, readBinding } from './shortcutKeys';
import type { ShortcutMap } from './shortcutTables';

type Assignment =
  | { state: 'none' }
  | { state: 'capturing'; action: ShortcutAction }
  /** Another action has the keys: the user decides whether the two change places. */
  | {
      state: 'conflict';
      action: ShortcutAction;
      pending: ShortcutBinding;
      conflictWith: ShortcutAction;
    };

const NONE: Assignment = { state: 'none' };

/**
 * Takes every key press before anything else sees it. While a question is open that is only Escape, which
 * would close the dialog and forget the keys chosen before.
 */
function useKeyCapture(state: Assignment['state'], onKey: (event: KeyboardEvent) => void) {
  useEffect(() => {
    if (state === 'none') return;
    const capture = (event: KeyboardEvent) => {
      if (state === 'conflict' && event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      onKey(event);
    };
    // Registered for the capture phase, so that it runs before handlers further down the page. The
    // removal has to pass `true` as well, or the listener would stay.
    window.addEventListener('keydown', capture, true);
    return () => window.removeEventListener('keydown', capture, true);
  }, [state, onKey]);
}

/** Gives actions new keys, which the user presses. */
export function useShortcutAssignment(
  shortcuts: ShortcutMap,
  onChange: (shortcuts: ShortcutMap) => void,
  onReserved: (name: MessageKey) => void,
) {
  const [assignment, setAssignment] = useState(NONE);

  const handleKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') {
      setAssignment(NONE);
      return;
    }
    if (assignment.state !== 'capturing') return;
    const binding = readBinding(event);
    // A press that gives no binding leaves the capture open for the next one.
    if (!binding) return;
    const { action } = assignment;
    const conflict = findShortcutConflict(binding, action, shortcuts);
    if (conflict?.type === 'configurable') {
      const conflictWith = conflict.action;
      setAssignment({ state: 'conflict', action, pending: binding, conflictWith });
      return;
    }
    setAssignment(NONE);
    if (conflict) onReserved(conflict.name);
    else onChange({ ...shortcuts, [action]: binding });
  };
  useKeyCapture(assignment.state, handleKey);

  return {
    assignment,
    toggleCapture(action: ShortcutAction) {
      const isOn = assignment.state === 'capturing' && assignment.action === action;
      setAssignment(isOn ? NONE : { state: 'capturing', action });
    },
    cancel: () => setAssignment(NONE),
    swap() {
      if (assignment.state !== 'conflict') return;
      const { action, pending, conflictWith } = assignment;
      setAssignment(NONE);
      // Both entries change in one map: if A has key 1 and wants key 2 of B, A gets 2 and B gets
      // 1.
      onChange({ ...shortcuts, [conflictWith]: shortcuts[action], [action]: pending });
    },
  };
}
