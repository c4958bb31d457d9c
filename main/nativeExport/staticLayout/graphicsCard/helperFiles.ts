/*
 * Writes the timeline, zoom and cursor of a layout into one folder as CSV, TSV, JSON and PNG
 * files, and returns the path of each file it wrote. Samples are cleaned first: rows with unusable
 * numbers are dropped, the others are brought into range, and all numbers in the tables go through
 * one formatter. A path is missing from the result when its part of the layout is missing or, for
 * the timeline, not needed.
 */
import { join } from 'node:path';
import type {
  GraphicsCardLayout,
  NativeStaticLayoutRequest,
} from '../../../../bridge/records/staticLayoutExport';
import { writeInPlace } from '../../../ground/replaceFile';

/** Six decimals at most, and never an exponent. */
export function formatNumberArg(value: number): string {
  // 2.5 becomes "2.500000" and then "2.5"; 0.0000001 becomes "0.000000" and then "0", since the
  // pattern takes the point along with the zeros.
  return Number.isInteger(value) ? String(value) : value.toFixed(6).replace(/\.?0+$/, '');
}

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));
const areFinite = (...values: number[]) => values.every(Number.isFinite);

/** The lists of a layout as the programs read them. */
export interface HelperFiles {
  cursorCsv?: string;
  cursorJson?: string;
  atlasPng?: string;
  atlasCsv?: string;
  atlasTsv?: string;
  zoomCsv?: string;
  timelineCsv?: string;
}

const toLines = (rows: number[][], separator: string) =>
  rows.map((row) => row.map(formatNumberArg).join(separator)).join('\n');

function readCursorSamples({ samples }: NonNullable<GraphicsCardLayout['cursor']>) {
  // A sample without a usable time or place is dropped, while the other fields fall back to
  // defaults: an unreadable cursor type becomes 0, a bounce scale of 0 or NaN becomes 1 rather
  // than 0.1, and a missing `visible` counts as visible.
  return samples
    .filter(({ timeMs, cx, cy }) => areFinite(timeMs, cx, cy))
    .map((sample) => ({
      timeMs: Math.max(0, sample.timeMs),
      cx: clamp(sample.cx, 0, 1),
      cy: clamp(sample.cy, 0, 1),
      cursorTypeIndex: clamp(Math.round(sample.cursorTypeIndex) || 0, 0, 8),
      bounceScale: clamp(sample.bounceScale || 1, 0.1, 2),
      visible: sample.visible !== false,
    }));
}

function readAtlasRows({ atlasEntries }: NonNullable<GraphicsCardLayout['cursor']>): number[][] {
  return atlasEntries
    .map(({ index, x, y, width, height, anchorX, anchorY, aspectRatio }) => [
      ...[index, x, y, width, height, anchorX, anchorY, aspectRatio],
    ])
    .filter((row) => areFinite(...row) && row[3]! > 0 && row[4]! > 0);
}

/** A film that plays the recording from its start at its own speed needs no map. */
function needsTimelineMap({ timelineSegments: [first, ...others] }: NativeStaticLayoutRequest) {
  // Needs at least one segment, since `first` is read when there are no others. A start of up to 1
  // ms still counts as the beginning.
  return others.length > 0 || first!.sourceStartMs > 1 || first!.speed !== 1;
}

export async function writeHelperFiles(
  request: NativeStaticLayoutRequest,
  { cursor, zoom }: GraphicsCardLayout,
  folder: string,
): Promise<HelperFiles> {
  const files: HelperFiles = {};
  const write = async (key: keyof HelperFiles, name: string, data: string | Uint8Array) => {
    files[key] = join(folder, name);
    await writeInPlace(files[key], data);
  };
  if (needsTimelineMap(request)) {
    const rows = request.timelineSegments.map((segment) => [
      ...[segment.sourceStartMs, segment.sourceEndMs],
      ...[segment.outputStartMs, segment.outputEndMs, segment.speed],
    ]);
    await write('timelineCsv', 'timeline-map.csv', `${toLines(rows, ',')}\n`);
  }
  if (zoom) {
    // `Math.max` passes NaN on, so the filter behind it still catches unreadable times and scales.
    const rows = zoom
      .map(({ timeMs, scale, x, y }) => [Math.max(0, timeMs), Math.max(0.01, scale), x, y])
      .filter((row) => areFinite(...row));
    await write('zoomCsv', 'zoom-telemetry.csv', toLines(rows, ','));
  }
  if (cursor) {
    const [, picture] =
      /^data:image\/png;base64,([a-z\d+/=]+)$/i.exec(cursor.atlasPngDataUrl) ?? [];
    // Thrown before any cursor file is written, though the timeline and zoom files may be there
    // already.
    if (!picture) throw new Error('Native cursor atlas is not a PNG picture');
    const samples = readCursorSamples(cursor);
    const rows = samples.map((sample) => [
      ...[sample.timeMs, sample.cx, sample.cy],
      ...[sample.cursorTypeIndex, sample.bounceScale, Number(sample.visible)],
    ]);
    const atlas = readAtlasRows(cursor);
    await write('cursorCsv', 'cursor-telemetry.csv', toLines(rows, ','));
    await write('cursorJson', 'cursor-telemetry.json', JSON.stringify({ samples }));
    await write('atlasPng', 'cursor-atlas.png', Buffer.from(picture, 'base64'));
    await write('atlasCsv', 'cursor-atlas.csv', toLines(atlas, ','));
    await write('atlasTsv', 'cursor-atlas-nvidia.tsv', `${toLines(atlas, '\t')}\n`);
  }
  return files;
}
