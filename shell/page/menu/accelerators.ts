import { type Keystroke, readKey } from '../readKey';

const modifierNames: Record<string, 'Ctrl' | 'Alt' | 'Shift' | 'Super'> = {
  cmdorctrl: 'Ctrl',
  commandorcontrol: 'Ctrl',
  ctrl: 'Ctrl',
  control: 'Ctrl',
  alt: 'Alt',
  shift: 'Shift',
  super: 'Super',
};

function parse(accelerator: string) {
  // The last key may be "+" itself, which is written out.
  const parts = accelerator.split('+');
  const key = parts.pop()!;
  return {
    key: key === 'Plus' ? '+' : key,
    modifiers: parts.map((p) => modifierNames[p.toLowerCase()]),
  };
}

/** "CmdOrCtrl+Shift+S" as it is written beside a menu item: "Ctrl+Shift+S". */
export function describeAccelerator(accelerator: string): string {
  const { key, modifiers } = parse(accelerator);
  return [...modifiers, key.length === 1 ? key.toUpperCase() : key].join('+');
}

export function matchesAccelerator(accelerator: string, keystroke: Keystroke): boolean {
  const { key, modifiers } = parse(accelerator);
  const pressed = readKey(keystroke);
  // Many keyboards have "+" above another sign, so that it is typed with Shift or meant without.
  const isPlus = key === '+' && (pressed === '+' || pressed === '=');
  return (
    (isPlus || pressed === key.toLowerCase()) &&
    keystroke.ctrlKey === modifiers.includes('Ctrl') &&
    keystroke.altKey === modifiers.includes('Alt') &&
    keystroke.metaKey === modifiers.includes('Super') &&
    (isPlus || keystroke.shiftKey === modifiers.includes('Shift'))
  );
}
