/** Channels between the page's end of the desktop layer and the layer itself. */
export const layerChannels = {
  windowRefused: 'shell:window-refused',
  mediaAccess: 'shell:media-access',
  shape: 'shell:shape',
  ground: 'shell:ground',
  drag: 'shell:drag',
  pressedElsewhere: 'shell:pressed-elsewhere',
  escapePressed: 'shell:escape-pressed',
  menu: 'shell:menu',
  menuChanged: 'shell:menu-changed',
  menuChosen: 'shell:menu-chosen',
  streamPrepare: 'shell:stream-prepare',
  streamRefused: 'shell:stream-refused',
  streamHasShadowRoom: 'shell:stream-has-shadow-room',
  streamOpened: 'shell:stream-opened',
  soundPrepare: 'shell:sound-prepare',
  soundEnded: 'shell:sound-ended',
  soundRevive: 'shell:sound-revive',
  soundFollow: 'shell:sound-follow',
  soundChanged: 'shell:sound-changed',
} as const;

/** The global name under which a page keeps what was last dropped into it. */
export const droppedFileName = 'shellDroppedFile';

export type DragPhase = 'start' | 'move';

/** The system's sound comes as one more microphone, which exists only while it is recorded. */
export const soundDeviceLabel = 'System audio being recorded';
/** Beside it there may be one that hears nothing, for whoever would hear the system's sound by mistake. */
export const silentDeviceLabel = 'Silence while system audio is recorded';
