import { expect, test } from 'vitest';
import { fileUrlToPath, pathToFileUrl } from './fileUrls';
import { DEFAULT_EDITOR_STATE } from './normalizeEditorState';
import { createProjectFile, isValidProjectFile, readProjectFile } from './projectFile';

test('a project file starts with its envelope, and a blank id is none', () => {
  const project = createProjectFile('/a.mp4', DEFAULT_EDITOR_STATE, 'p-1');
  expect(Object.keys(project)).toEqual(['version', 'projectId', 'videoPath', 'editor']);
  expect(isValidProjectFile(project)).toBe(true);
  expect(createProjectFile('/a.mp4', DEFAULT_EDITOR_STATE, '  ')).not.toHaveProperty('projectId');
});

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
  expect(open(1, 0).editor.borderRadius).toBe(DEFAULT_EDITOR_STATE.borderRadius);
  expect(open(2, 16).editor.borderRadius).toBe(16);
  expect(open(2, 16).videoPath).toBe('/a b.mp4');
});

test('what no editor could show is left out, and told', () => {
  const open = (edit: object) => {
    const editor = { ...DEFAULT_EDITOR_STATE, ...edit };
    const { isTrimmed, editor: opened } = readProjectFile({ version: 2, videoPath: '/a', editor });
    return [isTrimmed, opened.clipRegions.map(({ id }) => id), opened.zoomRegions.length];
  };
  const clip = (id: string, rest: object = {}) => ({ id, startMs: 0, endMs: 1000, ...rest });
  const zooms = (count: number) => Array.from({ length: count }, (_, n) => clip(`zoom-${n}`));
  expect(open({ clipRegions: [clip('a', { speed: 0 })], zoomRegions: zooms(1000) })).toEqual([
    false,
    ['a'],
    1000,
  ]);
  const clipRegions = [
    clip('far', { endMs: 1e300 }),
    clip('source', { sourceStartMs: 1e300 }),
    clip('fast', { speed: 1e300 }),
    clip('fits'),
  ];
  expect(open({ clipRegions, zoomRegions: zooms(20_000) })).toEqual([true, ['fits'], 1000]);
});

test.each([
  ['/home/ann/a%b #1.mp4', 'file:///home/ann/a%25b%20%231.mp4'],
  ['C:\\Users\\Ann\\My Video.mp4', 'file:///C:/Users/Ann/My%20Video.mp4'],
  ['\\\\nas\\media\\clip #1.mp4', 'file://nas/media/clip%20%231.mp4'],
])('%s becomes a URL and back', (path, url) => {
  expect(pathToFileUrl(path)).toBe(url);
  expect(fileUrlToPath(url)).toBe(path.startsWith('C:') ? path.replaceAll('\\', '/') : path);
});

test('only file URLs are converted to paths', () => {
  expect(fileUrlToPath('  /plain path')).toBe('  /plain path');
  expect(fileUrlToPath(' FILE://localhost/C:/x%20y.wav')).toBe('C:/x y.wav');
  expect(fileUrlToPath('file:///broken%ZZescape.mp4')).toBe('/broken%ZZescape.mp4');
});
