/*
 * Holds the starting values of the auto captions; their font stack comes from a function that is
 * called once, when the module loads, so both give the same string.
 */
import type { AutoCaptionSettings } from './types';

/** Captions always use this font stack. */
export function getCaptionFontFamily(): string {
  return '"SF Pro Text", "SF Pro Display", "Helvetica Neue", sans-serif';
}

export const DEFAULT_AUTO_CAPTION_SETTINGS: Readonly<AutoCaptionSettings> = {
  enabled: false,
  timelineQuickAdd: true,
  language: 'auto',
  fontFamily: getCaptionFontFamily(),
  fontSize: 30,
  bottomOffset: 3,
  maxWidth: 62,
  maxRows: 1,
  animationStyle: 'fade',
  boxRadius: 17.5,
  textColor: '#FFFFFF',
  inactiveTextColor: '#A3A3A3',
  backgroundOpacity: 0.9,
};
