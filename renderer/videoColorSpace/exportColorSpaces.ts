/** What the compositor's canvas holds: every frame that goes from there to an encoder says so. */
export const EXPORT_FRAME_COLOR_SPACE: VideoColorSpaceInit = {
  primaries: 'bt709',
  transfer: 'iec61966-2-1',
  matrix: 'rgb',
  fullRange: true,
};

/** For encoders that don't tell what they make of it. */
export const EXPORT_FALLBACK_COLOR_SPACE: VideoColorSpaceInit = {
  primaries: 'bt709',
  transfer: 'bt709',
  matrix: 'bt709',
  fullRange: false,
};
