import { clamp } from './clamp';

/** How values from outside become values of the edit: taken when they fit, else the default. */

export type UnknownRecord = Record<string, unknown>;

const NOTHING: UnknownRecord = {};

export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Anything but an object reads as an empty one. */
export function readRecord(value: unknown): UnknownRecord {
  return isRecord(value) ? value : NOTHING;
}

export function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

export function readNumber(value: unknown, min: number, max: number, fallback: number): number {
  return isFiniteNumber(value) ? clamp(value, min, max) : fallback;
}

export function readBoolean(value: unknown, fallback: boolean): boolean {
  return typeof value === 'boolean' ? value : fallback;
}

/** Text that isn't blank, untrimmed. */
export function readFilledText(value: unknown, fallback: string): string {
  return typeof value === 'string' && value.trim() !== '' ? value : fallback;
}
