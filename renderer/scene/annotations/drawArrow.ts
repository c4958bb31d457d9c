/*
 * Strokes an arrow stretched to a given rectangle. The path strings are parsed and scaled from
 * their box of 100, then shifted to the rectangle's corner and collected into one path that is
 * stroked once, so a translucent colour doesn't darken where shaft and barbs overlap.
 */
import type { ArrowDirection } from '../../project/types';
import type { DrawingContext } from '../frame/canvas';
import type { Point } from '../geometry';

/** The shaft and the two barbs of each arrow on a box of 100 by 100. */
export const arrowPaths: Readonly<Record<ArrowDirection, readonly string[]>> = {
  up: ['M 50 20 L 50 80', 'M 50 20 L 35 35', 'M 50 20 L 65 35'],
  down: ['M 50 20 L 50 80', 'M 50 80 L 35 65', 'M 50 80 L 65 65'],
  left: ['M 80 50 L 20 50', 'M 20 50 L 35 35', 'M 20 50 L 35 65'],
  right: ['M 20 50 L 80 50', 'M 80 50 L 65 35', 'M 80 50 L 65 65'],
  'up-right': ['M 25 75 L 75 25', 'M 75 25 L 60 30', 'M 75 25 L 70 40'],
  'up-left': ['M 75 75 L 25 25', 'M 25 25 L 40 30', 'M 25 25 L 30 40'],
  'down-right': ['M 25 25 L 75 75', 'M 75 75 L 70 60', 'M 75 75 L 60 70'],
  'down-left': ['M 75 25 L 25 75', 'M 25 75 L 30 60', 'M 25 75 L 40 70'],
};

interface PathCommand {
  cmd: 'M' | 'L';
  args: [x: number, y: number];
}

/**
 * Letters and numbers must be separated by spaces. With scales of 3 and 2, 'M 50 20' becomes an M
 * at 150, 40.
 */
export function parseArrowPath(path: string, xScale: number, yScale: number): PathCommand[] {
  const tokens = path.trim().split(/\s+/);
  const commands: PathCommand[] = [];
  for (const [index, cmd] of tokens.entries()) {
    // The loop also visits the numbers, which were already read with their letter.
    if (cmd !== 'M' && cmd !== 'L') continue;
    const [x, y] = [Number(tokens[index + 1]), Number(tokens[index + 2])];
    commands.push({ cmd, args: [x * xScale, y * yScale] });
  }
  return commands;
}

/** Fills the rectangle; only the thickness of the strokes keeps its proportion. */
export function drawArrow(
  context: DrawingContext,
  direction: ArrowDirection,
  color: string,
  strokeWidth: number,
  x: number,
  y: number,
  width: number,
  height: number,
  drawingScale = 1,
): void {
  const toStage = ({ args: [pathX, pathY] }: PathCommand): Point => ({
    x: x + pathX,
    y: y + pathY,
  });
  context.save();
  // Saving the context doesn't cover its path; without this, earlier shapes would be stroked
  // again.
  context.beginPath();
  for (const path of arrowPaths[direction] ?? []) {
    for (const command of parseArrowPath(path, width / 100, height / 100)) {
      const point = toStage(command);
      if (command.cmd === 'M') context.moveTo(point.x, point.y);
      else context.lineTo(point.x, point.y);
    }
  }
  context.strokeStyle = color;
  context.lineWidth = strokeWidth * drawingScale;
  // Shaft and barbs are separate lines that merely meet at the tip, so round ends close it, not
  // the joins.
  context.lineCap = 'round';
  context.lineJoin = 'round';
  context.stroke();
  context.restore();
}
