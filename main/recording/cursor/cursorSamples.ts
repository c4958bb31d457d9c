import {
  type CursorInteractionType,
  type CursorTelemetrySample,
  type CursorType,
  cursorTypes,
} from '../../../bridge/records/recording';
import { deleteFile } from '../../ground/deleteFile';
import { isJsonObject } from '../../ground/jsonFileStore';
import { cursorTelemetryFilePath, parseJsonText } from '../../ground/localPaths';
import { isPlainFile, readPlainFile } from '../../ground/plainFile';
import { writeInPlace } from '../../ground/replaceFile';

/** An hour of them; longer recordings have fewer a second. */
export const maxCursorSamples = 60 * 60 * 30;

const interactionTypes: readonly unknown[] = [
  'move',
  'click',
  'double-click',
  'right-click',
  'middle-click',
  'mouseup',
] satisfies CursorInteractionType[];

export const isCursorType = (value: unknown): value is CursorType =>
  cursorTypes.some((type) => type === value);

const isNumber = (value: unknown): value is number => Number.isFinite(value);

const clampFraction = (value: number) => Math.min(1, Math.max(0, value));

function normalizeSample(entry: Record<string, unknown>): CursorTelemetrySample {
  const { timeMs, cx, cy, interactionType, cursorType } = entry;
  return {
    timeMs: isNumber(timeMs) ? Math.max(0, timeMs) : 0,
    cx: isNumber(cx) ? clampFraction(cx) : 0.5,
    cy: isNumber(cy) ? clampFraction(cy) : 0.5,
    ...(interactionTypes.includes(interactionType) && {
      interactionType: interactionType as CursorInteractionType,
    }),
    ...(isCursorType(cursorType) && { cursorType }),
  };
}

/** What can be used of a list, in the order of its times. */
export function findUsableSamples(list: unknown[]): CursorTelemetrySample[] {
  return list
    .filter(isJsonObject)
    .map(normalizeSample)
    .sort((a, b) => a.timeMs - b.timeMs);
}

/** The usable samples of a telemetry file or of a bare list. */
export function normalizeCursorTelemetry(value: unknown): CursorTelemetrySample[] {
  const list = isJsonObject(value) ? value.samples : value;
  return Array.isArray(list) ? findUsableSamples(list.slice(0, maxCursorSamples)) : [];
}

/** None when the video has no telemetry; throws when it can't be read. */
export async function readCursorTelemetry(videoPath: string): Promise<CursorTelemetrySample[]> {
  const path = cursorTelemetryFilePath(videoPath);
  if (!(await isPlainFile(path))) return [];
  return normalizeCursorTelemetry(parseJsonText(await readPlainFile(path)));
}

export const writeCursorSamples = (
  videoPath: string,
  samples: readonly CursorTelemetrySample[],
): Promise<void> =>
  writeInPlace(
    cursorTelemetryFilePath(videoPath),
    JSON.stringify({ version: 2, samples }, null, 2),
  );

/** Answers what is stored now; without a usable sample the file goes. */
export async function writeCursorTelemetry(
  videoPath: string,
  value: unknown,
): Promise<CursorTelemetrySample[]> {
  const samples = normalizeCursorTelemetry(value);
  if (samples.length > 0) await writeCursorSamples(videoPath, samples);
  else await deleteFile(cursorTelemetryFilePath(videoPath));
  return samples;
}
