import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

const root = fileURLToPath(new URL('..', import.meta.url));

/** The rooms of each side, from the ground up: a file imports from its own room and from those before it. */
const sides = {
  'the main process': [
    'shell',
    'bridge',
    'main/texts',
    'main/ground',
    'main/ffmpeg',
    'main/settings',
    'main/servers',
    'main/windows',
    'main/context.ts',
    'main/projects',
    'main/recording',
    'main/sources',
    'main/nativeExport',
    'main/captions',
    'main/assets',
    'main/cloud',
    'main/app',
    'main/index.ts',
  ],
  'the pages': [
    'bridge',
    'renderer/assertNever.ts',
    'renderer/appSettings.ts',
    'renderer/locales',
    'renderer/ui',
    'renderer/SplashCard.tsx',
    'renderer/account',
    'renderer/project',
    'renderer/mediaTiming',
    'renderer/scene',
    'renderer/export',
    'renderer/ProjectBrowserDialog',
    'renderer/EditorWindow/document',
    'renderer/EditorWindow/sound',
    'renderer/EditorWindow/editing',
    'renderer/EditorWindow/fonts',
    'renderer/EditorWindow/exportSession',
    'renderer/EditorWindow/editor',
    'renderer/EditorWindow',
    'renderer/SourceSelector',
    'renderer/CountdownOverlay',
    'renderer/UpdateToastWindow',
    'renderer/HomeWindow',
    'renderer/HudWindow',
    'renderer/AppRoot.tsx',
    'renderer/main.tsx',
  ],
} as const;

/** Only the desktop layer speaks to these. */
const desktopPackages = ['x11'];

function* sourceFiles(folder: string): Generator<string> {
  for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
    const path = `${folder}/${entry.name}`;
    if (entry.isDirectory()) yield* sourceFiles(path);
    // Tests may import from every room.
    else if (/\.tsx?$/.test(path) && !/\.test\.|testing|testContext/.test(path)) yield path;
  }
}

/** The last room that holds the file: rooms stand behind those within them. */
const findRoom = (rooms: readonly string[], file: string) =>
  rooms.findIndex((room) => file === room || file.startsWith(`${room}/`));

function explainImport(file: string, name: string): string | null {
  if (!/^\.\.?\//.test(name)) {
    const isReserved = desktopPackages.includes(name) && !file.startsWith('shell/');
    return isReserved ? `${file} imports ${name}, which only shell/ does` : null;
  }
  const imported = relative(root, join(root, dirname(file), name));
  const target = ['.ts', '.tsx', ''].map((end) => imported + end).find(isSource);
  if (target === undefined) return null;
  const isAllowed = Object.values(sides).some((rooms) => {
    const room = findRoom(rooms, file);
    const used = findRoom(rooms, target);
    return used >= 0 && used <= room;
  });
  return isAllowed ? null : `${file} imports ${target}`;
}

/** A path may also be a folder, which stands for its index file. */
const isSource = (path: string) => !/\.css$/.test(path) && existsSync(join(root, path));

test('imports run downwards', () => {
  const upwards: string[] = [];
  for (const file of ['shell', 'bridge', 'main', 'renderer'].flatMap((f) => [...sourceFiles(f)])) {
    const isPlaced = Object.values(sides).some((rooms) => findRoom(rooms, file) >= 0);
    if (!isPlaced) upwards.push(`${file} is in no room`);
    const source = readFileSync(join(root, file), 'utf8');
    for (const [, name] of source.matchAll(
      /(?:\bfrom|\bimport|\bimport\(|new URL\()\s*'([^']+)'/g,
    )) {
      const problem = explainImport(file, name!);
      if (problem) upwards.push(problem);
    }
  }
  expect(upwards).toEqual([]);
});
