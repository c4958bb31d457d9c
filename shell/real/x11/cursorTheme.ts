import { createHash } from 'node:crypto';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Environment, Size } from '../../index';

/** Cursors by their names in style sheets, with what X11 and older themes call them. */
const cursorNames: Record<string, string[]> = {
  default: ['left_ptr', 'arrow', 'top_left_arrow'],
  text: ['xterm', 'ibeam'],
  pointer: ['hand2', 'hand1', 'hand', 'pointing_hand'],
  crosshair: ['cross', 'tcross'],
  grab: ['openhand'],
  grabbing: ['closedhand', 'dnd-move'],
  'ew-resize': ['e-resize', 'w-resize', 'sb_h_double_arrow', 'h_double_arrow', 'size_hor'],
  'ns-resize': ['n-resize', 's-resize', 'sb_v_double_arrow', 'v_double_arrow', 'size_ver'],
  'col-resize': ['split_h'],
  'row-resize': ['split_v'],
  'not-allowed': ['no-drop', 'crossed_circle', 'forbidden', 'dnd-no-drop'],
};

/** Some themes have an older name for another cursor's picture, so the present names are read first. */
const namesToRead: [name: string, style: string][] = [
  ...Object.keys(cursorNames).map((style): [string, string] => [style, style]),
  ...Object.entries(cursorNames).flatMap(([style, others]) =>
    others.map((name): [string, string] => [name, style]),
  ),
];

const imageType = 0xfffd0002;
const fileHead = 16;
const entryLength = 12;
const imageHead = 36;

/** Null for names that are rarely seen. */
export function toStyleName(name: string): string | null {
  if (name in cursorNames) return name;
  return Object.keys(cursorNames).find((style) => cursorNames[style]!.includes(name)) ?? null;
}

function describeImage({ width, height }: Size, pixels: Uint8Array): string {
  return `${width}x${height} ${createHash('sha1').update(pixels).digest('base64')}`;
}

/** A cursor file has its images in several sizes, each as blue, green, red and alpha. */
function* readCursorImages(file: Buffer): Generator<string> {
  if (file.toString('latin1', 0, 4) !== 'Xcur') return;
  for (let index = 0; index < file.readUInt32LE(12); index += 1) {
    const entry = fileHead + index * entryLength;
    if (file.readUInt32LE(entry) !== imageType) continue;
    const start = file.readUInt32LE(entry + 8);
    const [width, height] = [file.readUInt32LE(start + 16), file.readUInt32LE(start + 20)];
    const pixels = file.subarray(start + imageHead, start + imageHead + width * height * 4);
    yield describeImage({ width, height }, pixels);
  }
}

async function listThemes(env: Environment): Promise<string[]> {
  const home = env.HOME ?? '';
  const folders = [join(home, '.icons'), join(home, '.local/share/icons'), '/usr/share/icons'];
  const themes = await Promise.all(
    folders.map(async (folder) =>
      (await readdir(folder).catch(() => [])).map((name) => join(folder, name, 'cursors')),
    ),
  );
  return themes.flat();
}

async function readThemes(env: Environment): Promise<Map<string, string>> {
  const names = new Map<string, string>();
  for (const theme of await listThemes(env)) {
    for (const [name, style] of namesToRead) {
      try {
        const file = await readFile(join(theme, name));
        for (const image of readCursorImages(file)) {
          if (!names.has(image)) names.set(image, style);
        }
      } catch {
        // Few themes have every cursor, and a broken file costs only its own.
      }
    }
  }
  return names;
}

/**
 * Browsers and many other programs don't say which cursor they show, but take it from a theme: it is
 * known by its picture.
 */
export function createCursorFinder(env: Environment) {
  let themes: Promise<Map<string, string>> | null = null;
  return async (size: Size, pixels: Uint8Array): Promise<string | null> => {
    themes ??= readThemes(env);
    return (await themes).get(describeImage(size, pixels)) ?? null;
  };
}
