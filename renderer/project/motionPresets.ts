import { readNumber, type UnknownRecord } from './readValue';

/**
 * The values that belong together and come from one motion preset. What has a control of its own, such
 * as the size of the cursor, is none of them.
 */
export interface MotionValues {
  zoomInDurationMs: number;
  zoomOutDurationMs: number;
  cursorSmoothing: number;
  cursorSpringStiffnessMultiplier: number;
  cursorSpringDampingMultiplier: number;
  cursorSpringMassMultiplier: number;
}

export type MotionPresetId = 'focused' | 'smooth';

export interface MotionPreset extends MotionValues {
  id: MotionPresetId;
  zoomSmoothness: number;
}

export const DEFAULT_ZOOM_SMOOTHNESS = 0.5;

/** In the order in which they are offered and matched; the first is the default. */
export const MOTION_PRESETS: readonly MotionPreset[] = [
  {
    id: 'focused',
    zoomSmoothness: DEFAULT_ZOOM_SMOOTHNESS,
    zoomInDurationMs: 200,
    zoomOutDurationMs: 200,
    cursorSmoothing: 0.67,
    cursorSpringStiffnessMultiplier: 1.35,
    cursorSpringDampingMultiplier: 0.79,
    cursorSpringMassMultiplier: 1.29,
  },
  {
    id: 'smooth',
    zoomSmoothness: DEFAULT_ZOOM_SMOOTHNESS,
    zoomInDurationMs: 1522.575,
    zoomOutDurationMs: 1015.05,
    cursorSmoothing: 0.67,
    cursorSpringStiffnessMultiplier: 0.92,
    cursorSpringDampingMultiplier: 1.36,
    cursorSpringMassMultiplier: 1.29,
  },
];

export const DEFAULT_MOTION_PRESET = MOTION_PRESETS[0]!;

/** Exactly the motion values, taken out of a preset or a larger record. */
export function pickMotionValues(from: MotionValues): MotionValues {
  return {
    zoomInDurationMs: from.zoomInDurationMs,
    zoomOutDurationMs: from.zoomOutDurationMs,
    cursorSmoothing: from.cursorSmoothing,
    cursorSpringStiffnessMultiplier: from.cursorSpringStiffnessMultiplier,
    cursorSpringDampingMultiplier: from.cursorSpringDampingMultiplier,
    cursorSpringMassMultiplier: from.cursorSpringMassMultiplier,
  };
}

const motionKeys = Object.keys(pickMotionValues(DEFAULT_MOTION_PRESET)) as (keyof MotionValues)[];

export const isMotionField = (field: string): boolean => motionKeys.some((key) => key === field);

export function findMatchingMotionPreset(values: MotionValues): MotionPresetId | null {
  const match = MOTION_PRESETS.find((preset) =>
    motionKeys.every((key) => preset[key] === values[key]),
  );
  return match?.id ?? null;
}

/**
 * Motion comes in presets: values outside of them return as the default preset, so that the settings
 * panel always has a preset to show.
 */
export function normalizeMotionValues(stored: UnknownRecord): MotionValues {
  const read = (key: keyof MotionValues, min: number, max: number) =>
    readNumber(stored[key], min, max, DEFAULT_MOTION_PRESET[key]);
  const presetId = findMatchingMotionPreset({
    zoomInDurationMs: read('zoomInDurationMs', 60, 4000),
    zoomOutDurationMs: read('zoomOutDurationMs', 60, 4000),
    cursorSmoothing: read('cursorSmoothing', 0, 2),
    cursorSpringStiffnessMultiplier: read('cursorSpringStiffnessMultiplier', 0.25, 3),
    cursorSpringDampingMultiplier: read('cursorSpringDampingMultiplier', 0.25, 3),
    cursorSpringMassMultiplier: read('cursorSpringMassMultiplier', 0.25, 3),
  });
  return pickMotionValues(
    MOTION_PRESETS.find((preset) => preset.id === presetId) ?? DEFAULT_MOTION_PRESET,
  );
}
