/*
 * Describes how the cursor is drawn, with defaults for each setting and the step from an edit's
 * settings to such a description. Sizes are meant for a video 1920 pixels wide; CursorMotion
 * scales them to the width at hand. Values that an edit has no field for, such as the opacity,
 * come from the defaults.
 */
import type { ClickEffect } from '../../project/cursorDefaults';
import {
  DEFAULT_CURSOR_CLICK_BOUNCE_DURATION,
  DEFAULT_CURSOR_CLICK_EFFECT,
  DEFAULT_CURSOR_CLICK_EFFECT_COLOR,
  DEFAULT_CURSOR_CLICK_EFFECT_DURATION_MS,
  DEFAULT_CURSOR_CLICK_EFFECT_OPACITY,
  DEFAULT_CURSOR_CLICK_EFFECT_SCALE,
  DEFAULT_CURSOR_STYLE,
} from '../../project/cursorDefaults';
import type { AppearanceSettings } from '../../project/editFields';
import type { SpringTuning } from '../motion/springConfigs';

export interface CursorOverlayConfig {
  /** The cursor's height in pixels on a video that is 1920 pixels wide. */
  dotRadius: number;
  /** The least that the video's width counts, as a part of 1920. */
  minViewportScale: number;
  dotAlpha: number;
  /** 0 turns smoothing off. */
  smoothingFactor: number;
  /**
   * Multipliers for the springs of both the movement and the lean.
   */
  springTuning: SpringTuning;
  /**
   * At 0 or below no blur is worked out.
   */
  motionBlur: number;
  /**
   * How much the cursor shrinks after a click, 8 percent for each 1: 2 brings it down to 0.84 of
   * its height. From 3.5 on it makes no difference, as 0.72 is the least.
   */
  clickBounce: number;
  /**
   * Milliseconds from the click until the cursor has its full height again. It also sets when the
   * click effect begins, which is after half this time.
   */
  clickBounceDuration: number;
  clickEffect: ClickEffect;
  clickEffectColor: string;
  clickEffectScale: number;
  clickEffectOpacity: number;
  /**
   * Counted from the middle of the bounce, not from the click: with a bounce of 350 and 600 here,
   * the effect ends 950 ms after the click.
   */
  clickEffectDurationMs: number;
  sway: number;
  /**
   * An unknown name is drawn with the pictures of the default style.
   */
  style: string;
}

/**
 * Copies made by spreading share the springTuning object, so replace it instead of changing it.
 */
export const defaultCursorOverlayConfig: Readonly<CursorOverlayConfig> = {
  dotRadius: 28,
  minViewportScale: 0,
  dotAlpha: 0.95,
  smoothingFactor: 0.18,
  springTuning: {},
  motionBlur: 0,
  clickBounce: 1,
  clickBounceDuration: DEFAULT_CURSOR_CLICK_BOUNCE_DURATION,
  clickEffect: DEFAULT_CURSOR_CLICK_EFFECT,
  clickEffectColor: DEFAULT_CURSOR_CLICK_EFFECT_COLOR,
  clickEffectScale: DEFAULT_CURSOR_CLICK_EFFECT_SCALE,
  clickEffectOpacity: DEFAULT_CURSOR_CLICK_EFFECT_OPACITY,
  clickEffectDurationMs: DEFAULT_CURSOR_CLICK_EFFECT_DURATION_MS,
  sway: 0,
  style: DEFAULT_CURSOR_STYLE,
};

/** The soft shadow that lifts the cursor off the picture. Pixels. */
export const cursorShadow = { offsetY: 2, alpha: 0.35, blur: 3 };

type CursorSettings = Pick<
  AppearanceSettings,
  | 'cursorStyle'
  | 'cursorSize'
  | 'cursorSmoothing'
  | 'cursorSpringStiffnessMultiplier'
  | 'cursorSpringDampingMultiplier'
  | 'cursorSpringMassMultiplier'
  | 'cursorMotionBlur'
  | 'cursorClickEffect'
  | 'cursorClickEffectColor'
  | 'cursorClickEffectScale'
  | 'cursorClickEffectOpacity'
  | 'cursorClickEffectDurationMs'
  | 'cursorClickBounce'
  | 'cursorClickBounceDuration'
  | 'cursorSway'
>;

/** The overlay that the edit asks for; the same in the preview and in every export. */
export function cursorOverlayConfigFrom(settings: CursorSettings): CursorOverlayConfig {
  // The defaults come first so that the edit's values win. The size is a factor, not pixels: a
  // cursorSize of 3 gives a dotRadius of 84.
  return {
    ...defaultCursorOverlayConfig,
    dotRadius: defaultCursorOverlayConfig.dotRadius * settings.cursorSize,
    style: settings.cursorStyle,
    smoothingFactor: settings.cursorSmoothing,
    springTuning: {
      stiffnessMultiplier: settings.cursorSpringStiffnessMultiplier,
      dampingMultiplier: settings.cursorSpringDampingMultiplier,
      massMultiplier: settings.cursorSpringMassMultiplier,
    },
    motionBlur: settings.cursorMotionBlur,
    clickEffect: settings.cursorClickEffect,
    clickEffectColor: settings.cursorClickEffectColor,
    clickEffectScale: settings.cursorClickEffectScale,
    clickEffectOpacity: settings.cursorClickEffectOpacity,
    clickEffectDurationMs: settings.cursorClickEffectDurationMs,
    clickBounce: settings.cursorClickBounce,
    clickBounceDuration: settings.cursorClickBounceDuration,
    sway: settings.cursorSway,
  };
}
