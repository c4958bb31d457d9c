import type { MessageKey } from '../../locales/i18n';
import type { TimelineControls } from '../document/windowParts';
import type { EditingController } from '../editing/editingController';

/** A key with the modifiers that are held; what is left out is not held. */
export interface ShortcutBinding {
  /** As the browser names it, in any case; " " is the space bar. */
  key: string;
  /** Command on macOS, Ctrl elsewhere. */
  ctrl?: boolean;
  shift?: boolean;
  alt?: boolean;
}

/** What a command works on. */
interface CommandTarget {
  /** Null while no recording is open. */
  timeline: TimelineControls | null;
  playback: Pick<EditingController['playback'], 'togglePlayPause'>;
}

/** Something the user does with a button, a menu or a key: each of them is made from this. */
interface Command {
  name: MessageKey;
  /** The default keys. */
  keys: ShortcutBinding;
  run(target: CommandTarget): void;
}

/** In the order in which they are shown. */
export const commands = {
  addZoom: {
    name: 'shortcuts.actions.addZoom',
    keys: { key: 'z' },
    run: ({ timeline }) => timeline?.addZoom(),
  },
  splitClip: {
    name: 'shortcuts.actions.splitClip',
    keys: { key: 'c' },
    run: ({ timeline }) => timeline?.splitClip(),
  },
  addAnnotation: {
    name: 'shortcuts.actions.addAnnotation',
    keys: { key: 'a' },
    run: ({ timeline }) => timeline?.addAnnotation(),
  },
  addKeyframe: {
    name: 'shortcuts.actions.addKeyframe',
    keys: { key: 'f' },
    run: ({ timeline }) => timeline?.addKeyframe(),
  },
  deleteSelected: {
    name: 'shortcuts.actions.deleteSelected',
    keys: { key: 'd', ctrl: true },
    run: ({ timeline }) => timeline?.deleteSelected(),
  },
  playPause: {
    name: 'shortcuts.actions.playPause',
    keys: { key: ' ' },
    run: ({ playback }) => playback.togglePlayPause(),
  },
} as const satisfies Record<string, Command>;

export type ShortcutAction = keyof typeof commands;
