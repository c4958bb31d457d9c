/** A key with the modifiers that are held; what is left out is not held. */
export interface ShortcutBinding {
  /** As the browser names it, in any case; " " is the space bar. */
  key: string;
  /** Command on macOS, Ctrl elsewhere. */
  ctrl?: boolean;
  shift?: boolean;
  alt?: boolean;
}

/** In the order in which they are shown. */
export const configurableShortcutActions = [
  'addZoom',
  'splitClip',
  'addAnnotation',
  'addKeyframe',
  'deleteSelected',
  'playPause',
] as const;

export type ShortcutAction = (typeof configurableShortcutActions)[number];
export type ShortcutMap = Record<ShortcutAction, ShortcutBinding>;

export const shortcutLabels: Record<ShortcutAction, string> = {
  addZoom: 'Add Zoom',
  splitClip: 'Split Clip',
  addAnnotation: 'Add Annotation',
  addKeyframe: 'Add Keyframe',
  deleteSelected: 'Delete Selected',
  playPause: 'Play / Pause',
};

export const defaultShortcuts: ShortcutMap = {
  addZoom: { key: 'z' },
  splitClip: { key: 'c' },
  addAnnotation: { key: 'a' },
  addKeyframe: { key: 'f' },
  deleteSelected: { key: 'd', ctrl: true },
  playPause: { key: ' ' },
};

export interface FixedShortcut {
  label: string;
  display: string;
  /** None for what is done with the mouse. */
  bindings: readonly ShortcutBinding[];
}

export const fixedShortcuts: readonly FixedShortcut[] = [
  { label: 'Cycle Annotations Forward', display: 'Tab', bindings: [{ key: 'tab' }] },
  {
    label: 'Cycle Annotations Backward',
    display: 'Shift + Tab',
    bindings: [{ key: 'tab', shift: true }],
  },
  {
    label: 'Delete Selected (alt)',
    display: 'Del / ⌫',
    bindings: [{ key: 'delete' }, { key: 'backspace' }],
  },
  { label: 'Pan Timeline', display: 'Shift + Scroll', bindings: [] },
  { label: 'Zoom Timeline', display: 'Ctrl + Scroll', bindings: [] },
];
