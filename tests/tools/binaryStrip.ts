import { execFileSync } from 'node:child_process';

/**
 * A row of black and white cells that holds a number in binary, so that each frame of a film tells
 * which moment it shows: one white and one black cell, the number with its highest bit first, and a
 * last cell that makes the count of white ones even.
 */
const BITS = 22;
const CELLS = BITS + 3;

const bitAt = (cell: string) => `mod(floor(N/pow(2,${BITS + 1}-${cell})),2)`;

/** For FFmpeg: fills each frame with the strip of its own number. */
export function numberFramesFilter(): string {
  const cell = `floor(X*${CELLS}/W)`;
  const sum = Array.from({ length: BITS }, (_, bit) => bitAt(`${bit + 2}`)).join('+');
  const parity = `mod(1+${sum},2)`;
  const isWhite = `if(eq(${cell},0),1,if(eq(${cell},1),0,if(eq(${cell},${CELLS - 1}),${parity},${bitAt(cell)})))`;
  return `format=gray,geq=lum='16+219*(${isWhite})',format=yuv420p`;
}

/** Null when the picture holds no whole strip. */
function readCells(cells: Uint8Array): number | null {
  const white = [...cells].map((brightness) => (brightness > 127 ? 1 : 0));
  const count = white.reduce<number>((sum, cell) => sum + cell, 0);
  if (white[0] !== 1 || white[1] !== 0 || count % 2 !== 0) return null;
  return white.slice(2, -1).reduce<number>((number, cell) => 2 * number + cell, 0);
}

interface StripFrame {
  /** Where the frame lies in the film. */
  timeMs: number;
  number: number | null;
}

/** What each frame of a film shows. `area` is the strip's place, as FFmpeg's filter "crop" takes it. */
export function readStrips(film: string, area = 'iw:ih:0:0'): StripFrame[] {
  const options = { maxBuffer: 2 ** 28 };
  const pixels = execFileSync(
    'ffmpeg',
    [
      ...['-v', 'error', '-i', film, '-map', '0:v:0', '-fps_mode', 'passthrough'],
      ...['-vf', `crop=${area},scale=${4 * CELLS}:2:flags=area,format=gray`, '-f', 'rawvideo', '-'],
    ],
    options,
  );
  const times = execFileSync(
    'ffprobe',
    [
      ...['-v', 'error', '-select_streams', 'v:0', '-show_entries', 'frame=pts_time'],
      ...['-of', 'csv=p=0', film],
    ],
    { ...options, encoding: 'utf8' },
  );
  return times
    .split('\n')
    .filter((line) => line !== '')
    .map((line, frame) => {
      // The middle of each cell: its edges are blurred.
      const row = pixels.subarray(frame * 8 * CELLS, frame * 8 * CELLS + 4 * CELLS);
      const cells = Uint8Array.from({ length: CELLS }, (_, cell) =>
        Math.round((row[4 * cell + 1]! + row[4 * cell + 2]!) / 2),
      );
      return { timeMs: 1000 * Number.parseFloat(line), number: readCells(cells) };
    });
}
