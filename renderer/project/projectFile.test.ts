/*
 * Pins what a project file holds when it is written and what the editor gets when one is opened.
 * Small edits spread over `DEFAULT_EDITOR_STATE` go through `readProjectFile`, so trimming,
 * upgrading, normalising and the naming of parts are tested as one path. Two JSON fixtures do the
 * same for whole edits of versions 1 and 2. The last cases cover the conversion between paths and
 * file URLs, on which `videoPath` depends.
 */
import { expect, test } from 'vitest';
import { PERSISTED_FIELDS } from './editFields';
import { fileUrlToPath, pathToFileUrl } from './fileUrls';
import version1 from './fixtures/version1.json';
import version2 from './fixtures/version2.json';
import { DEFAULT_EDITOR_STATE } from './normalizeEditorState';
import { pickFields } from './pickFields';
import {
  createProjectFile,
  isValidProjectFile,
  type ProjectFile,
  readProjectFile,
} from './projectFile';

test('a project file starts with its envelope, and a blank id is none', () => {
  const project = createProjectFile('/a.mp4', DEFAULT_EDITOR_STATE, 'p-1');
  // Comparing the keys as an array also pins their order, which follows the object literal in
  // `createProjectFile`.
  expect(Object.keys(project)).toEqual(['version', 'projectId', 'videoPath', 'editor']);
  expect(isValidProjectFile(project)).toBe(true);
  expect(createProjectFile('/a.mp4', DEFAULT_EDITOR_STATE, '  ')).not.toHaveProperty('projectId');
});

// The first four rows each break a single check of the guard, so dropping that check fails its
// row. The last two aren't records at all.
test.each([
  { version: '2', videoPath: '/a.mp4', editor: {} },
  { version: 2, videoPath: '  ', editor: {} },
  { version: 2, videoPath: '/a.mp4', editor: [] },
  { version: 2, videoPath: '/a.mp4', editor: {}, projectId: 4 },
  [],
  null,
])('%j is no project', (value) => {
  expect(isValidProjectFile(value)).toBe(false);
});

test('the border radius of a first-version project is converted from pixels', () => {
  const open = (version: number, borderRadius: number) => {
    const editor = { ...DEFAULT_EDITOR_STATE, borderRadius };
    return readProjectFile({ version, videoPath: 'file:///a%20b.mp4', editor });
  };
  expect(open(1, 16).editor.borderRadius).toBeCloseTo(1.48, 2);
  // A stored 0 isn't converted: in version 1 it is replaced by the default radius.
  expect(open(1, 0).editor.borderRadius).toBe(DEFAULT_EDITOR_STATE.borderRadius);
  // From version 2 on the number is already a percentage, so 16 stays 16. Converting it again
  // would shrink the corners at each opening.
  expect(open(2, 16).editor.borderRadius).toBe(16);
  expect(open(2, 16).videoPath).toBe('/a b.mp4');
});

test('a project of the first version still opens as it looked', () => {
  expect(isValidProjectFile(version1)).toBe(true);
  const { videoPath, editor } = readProjectFile(version1 as unknown as ProjectFile);
  expect(videoPath).toBe('/home/ann/Videos/first take.mp4');
  // Only the listed fields are compared, but lists must match in length: one zoom and one
  // annotation have to come out.
  expect(editor).toMatchObject({
    wallpaper: '/wallpapers/levels.jpg',
    backgroundBlur: 2,
    borderRadius: 5,
    padding: { top: 30, left: 30, linked: true },
    cursorStyle: 'tahoe-inverted',
    cursorSize: 4,
    cursorClickEffect: 'echo',
    webcam: { positionPreset: 'top-left', width: 30, roundness: 0, reactToZoom: false },
    trimRegions: version1.editor.trimRegions,
    speedRegions: version1.editor.speedRegions,
    zoomRegions: [{ depth: 3 }],
    annotationRegions: [{ content: 'Hello', size: { width: 30, height: 20 } }],
  });
});

test('opening and saving a project changes nothing of it', () => {
  const { editor } = readProjectFile(version2 as unknown as ProjectFile);
  const saved = pickFields(editor, PERSISTED_FIELDS);
  expect(saved).toMatchObject(version2.editor);
  // `toMatchObject` would let additional fields pass. Comparing the keys catches them, and ties
  // the order of `PERSISTED_FIELDS` to that of the stored file.
  expect(Object.keys(saved)).toEqual(Object.keys(version2.editor));
});

test('parts of an annotation get its name, when an earlier version has named them apart', () => {
  // Ids and times don't count as looks, so `zIndex` alone tells these annotations apart.
  const text = (id: string, zIndex: number) => ({ id, zIndex, type: 'text', content: 'Hello' });
  const edit = {
    annotationRegions: [text('annotation-1', 1), text('annotation-2', 2), text('annotation-3', 1)],
    cutOffRegions: { annotationRegions: [text('annotation-3', 1), text('annotation-2', 2)] },
  };
  const editor = { ...DEFAULT_EDITOR_STATE, ...edit } as unknown as ProjectFile['editor'];
  const opened = readProjectFile({ version: 2, videoPath: '/a', editor }).editor;
  const names = (regions: readonly { id: string }[]) => regions.map(({ id }) => id);
  // "annotation-3" looks like "annotation-1" and becomes its part "annotation-1/1". "annotation-2"
  // meets only itself among the cut-off ones, so it keeps its name.
  expect(names(opened.annotationRegions)).toEqual([
    'annotation-1',
    'annotation-2',
    'annotation-1/1',
  ]);
  // The cut-off piece of "annotation-3" must get the same new name as the one on the timeline, not
  // "annotation-1/2".
  expect(names(opened.cutOffRegions.annotationRegions)).toEqual(['annotation-1/1', 'annotation-2']);
});

test('what no editor could show is left out, and told', () => {
  const open = (edit: object) => {
    const editor = { ...DEFAULT_EDITOR_STATE, ...edit };
    const { isTrimmed, editor: opened } = readProjectFile({ version: 2, videoPath: '/a', editor });
    return [isTrimmed, opened.clipRegions.map(({ id }) => id), opened.zoomRegions.length];
  };
  // `rest` comes last, so it can replace the default `endMs`.
  const clip = (id: string, rest: object = {}) => ({ id, startMs: 0, endMs: 1000, ...rest });
  const zooms = (count: number) => Array.from({ length: count }, (_, n) => clip(`zoom-${n}`));
  // A speed of 0 is no reason to drop a clip, and 2000 zooms are below their limit of 10,000.
  // Nothing is left out, so `isTrimmed` stays false.
  expect(open({ clipRegions: [clip('a', { speed: 0 })], zoomRegions: zooms(2000) })).toEqual([
    false,
    ['a'],
    2000,
  ]);
  const clipRegions = [
    clip('far', { endMs: 1e300 }),
    clip('source', { sourceStartMs: 1e300 }),
    clip('fast', { speed: 1e300 }),
    clip('fits'),
  ];
  // One number out of range, be it an end, a source start or a speed, costs the whole clip. Of the
  // zooms only the surplus goes.
  expect(open({ clipRegions, zoomRegions: zooms(20_000) })).toEqual([true, ['fits'], 10_000]);
});

// A backslash is a letter in a POSIX path and becomes %5C, but a separator after a drive letter or
// in a network path, whose server becomes the host of the URL.
test.each([
  ['/home/ann/a%b #1.mp4', 'file:///home/ann/a%25b%20%231.mp4'],
  ['/home/ann/what? a\\b\n.png', 'file:///home/ann/what%3F%20a%5Cb%0A.png'],
  ['C:\\Users\\Ann\\My Video.mp4', 'file:///C:/Users/Ann/My%20Video.mp4'],
  ['\\\\nas\\media\\clip #1.mp4', 'file://nas/media/clip%20%231.mp4'],
])('%s becomes a URL and back', (path, url) => {
  expect(pathToFileUrl(path)).toBe(url);
  // A drive path comes back with forward slashes; the others return exactly as they were.
  expect(fileUrlToPath(url)).toBe(path.startsWith('C:') ? path.replaceAll('\\', '/') : path);
});

test('only file URLs are converted to paths', () => {
  // What isn't a file URL keeps even its leading blanks.
  expect(fileUrlToPath('  /plain path')).toBe('  /plain path');
  expect(fileUrlToPath(' FILE://localhost/C:/x%20y.wav')).toBe('C:/x y.wav');
  // An escape that can't be decoded leaves the text as it stands instead of throwing.
  expect(fileUrlToPath('file:///broken%ZZescape.mp4')).toBe('/broken%ZZescape.mp4');
});
