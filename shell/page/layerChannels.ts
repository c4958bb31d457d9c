/** Channels between the page's end of the desktop layer and the layer itself. */
export const layerChannels = {
  windowRefused: 'shell:window-refused',
  mediaAccess: 'shell:media-access',
  shape: 'shell:shape',
  drag: 'shell:drag',
  pressedElsewhere: 'shell:pressed-elsewhere',
  escapePressed: 'shell:escape-pressed',
  menu: 'shell:menu',
  menuChanged: 'shell:menu-changed',
  menuChosen: 'shell:menu-chosen',
  streamPrepare: 'shell:stream-prepare',
  streamRefused: 'shell:stream-refused',
  streamOpened: 'shell:stream-opened',
  soundPrepare: 'shell:sound-prepare',
  soundEnded: 'shell:sound-ended',
  soundRevive: 'shell:sound-revive',
} as const;

/** The global name under which a page keeps what was last dropped into it. */
export const droppedFileName = 'shellDroppedFile';

export type DragPhase = 'start' | 'move';

/** The system's sound comes as one more microphone, which exists only while it is recorded. */
export const soundDeviceLabel = 'System audio being recorded';
