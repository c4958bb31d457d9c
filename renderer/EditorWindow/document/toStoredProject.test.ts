/*
 * Saves a small edit through `toStoredProject` and checks both ways of reading it back. One reader
 * finds `asPlaced` and has to get the edit unchanged. The other has `placedIn` and `asPlaced`
 * stripped from the file and has to find each place as it counts in the present crop. The tests
 * share `editor` and `stored`, which are built once and only read. Cut-off images and missing blur
 * strengths have tests of their own.
 */
import { expect, test } from 'vitest';
import { DEFAULT_ANNOTATION_STYLE } from '../../project/annotationDefaults';
import { DEFAULT_CROP_REGION } from '../../project/frameDefaults';
import { normalizeEditorState } from '../../project/normalizeEditorState';
import { createProjectFile, type ProjectFile, readProjectFile } from '../../project/projectFile';
import { annotationScale, placeInCrop } from '../../scene/annotations/annotationPlacement';
import { placeZoomsInCrop } from '../../scene/camera/zoomFocus';
import { toStoredProject } from './toStoredProject';

/**
 * The right half of the picture's width and the middle half of its height. A place at x 60
 * therefore lies inside, and one at x 10 lies to the left of it.
 */
const cropRegion = { x: 0.5, y: 0.25, width: 0.5, height: 0.5 };
const annotation = (id: string, rest: object) => ({
  ...{ id, startMs: 0, endMs: 1000, size: { width: 10, height: 10 } },
  ...{ placedIn: DEFAULT_CROP_REGION, style: DEFAULT_ANNOTATION_STYLE },
  ...rest,
});
/**
 * One annotation for each case: inside the crop, reaching over its right edge, outside it, and
 * placed in this very crop, which `storeAnnotation` returns as it is. The zoom `away` has its
 * focus outside the crop.
 */
const editor = normalizeEditorState({
  cropRegion,
  annotationRegions: [
    annotation('seen', { position: { x: 60, y: 50 } }),
    annotation('cut', { type: 'blur', position: { x: 95, y: 40 }, blurIntensity: 30 }),
    annotation('gone', { position: { x: 10, y: 10 } }),
    annotation('later', { position: { x: 10, y: 10 }, placedIn: cropRegion }),
  ],
  zoomRegions: [
    {
      id: 'zoom',
      startMs: 0,
      endMs: 1,
      focus: { cx: 0.6, cy: 0.4 },
      placedIn: DEFAULT_CROP_REGION,
    },
    {
      id: 'away',
      startMs: 0,
      endMs: 1,
      focus: { cx: 0.1, cy: 0.4 },
      placedIn: DEFAULT_CROP_REGION,
    },
  ],
});
/**
 * Passing through JSON drops members that are undefined, as a real file would.
 */
const stored = JSON.parse(JSON.stringify(toStoredProject(createProjectFile('/a.mp4', editor))));

test('a project is read as it was saved, whatever was cropped since', () => {
  const read = readProjectFile(stored).editor;
  expect(read.annotationRegions).toEqual(editor.annotationRegions);
  expect(read.zoomRegions).toEqual(editor.zoomRegions);
});

test('an image of which a part was cut off is stored once, and read for both', () => {
  const content = 'data:image/png;base64,AAAA';
  const image = annotation('image', { type: 'image', content, imageContent: content });
  const cutOffRegions = { annotationRegions: [{ ...image, startMs: 1000, endMs: 2000 }] };
  const edit = normalizeEditorState({ annotationRegions: [image], cutOffRegions });
  const file = JSON.stringify(toStoredProject(createProjectFile('/a.mp4', edit)));
  // Two occurrences split the text into three pieces: `content` and `imageContent` of the
  // annotation that is left. The cut-off part, which has the same id and content, must add none.
  expect(file.split(content)).toHaveLength(3);
  expect(readProjectFile(JSON.parse(file)).editor.cutOffRegions).toEqual(edit.cutOffRegions);
});

test('what was never a blur gets the usual strength, however the recording was cropped', () => {
  const annotationRegions = editor.annotationRegions.map((region) => ({
    ...region,
    blurIntensity: undefined,
  }));
  const project = createProjectFile('/a.mp4', { ...editor, annotationRegions });
  const read = readProjectFile(JSON.parse(JSON.stringify(toStoredProject(project)))).editor;
  // For the three placed in the larger picture, `enlarge` writes the default doubled. They come
  // back as 20 only if the reader goes by `asPlaced`, where the strength is still missing.
  expect(read.annotationRegions.map(({ blurIntensity }) => blurIntensity)).toEqual([
    20, 20, 20, 20,
  ]);
});

test('a version that knows no other crop than the present one shows the same', () => {
  // A reviver that returns undefined removes the member, at whatever depth it lies.
  const known = JSON.parse(JSON.stringify(stored), (key, value) =>
    key === 'placedIn' || key === 'asPlaced' ? undefined : value,
  ) as ProjectFile;
  const old = readProjectFile(known).editor;
  const [seen, cut, gone, later] = old.annotationRegions;
  const [expected, expectedCut] = placeInCrop(editor.annotationRegions, cropRegion);
  expect(seen).toMatchObject({ position: expected!.position, size: expected!.size });
  const video = { width: 1920, sourceCrop: cropRegion };
  expect(seen!.style.fontSize).toBe(expected!.style.fontSize * annotationScale(video, expected!));
  // The crop is half as wide as the picture the blur was placed in, so its strength of 30 is
  // stored as 30 × 2 = 60.
  expect(cut).toMatchObject({
    position: expectedCut!.position,
    size: expectedCut!.size,
    blurIntensity: 60,
  });
  // `placeInCrop` yields nothing for this one, so it is stored tiny in the last corner instead of
  // being left out, and the list keeps its length and order.
  expect(gone).toMatchObject({ position: { x: 100, y: 100 }, size: { width: 1 } });
  expect(later).toMatchObject(editor.annotationRegions[3]!);
  expect(old.zoomRegions.map(({ focus }) => focus)).toEqual(
    placeZoomsInCrop(editor.zoomRegions, cropRegion).map(({ focus }) => focus),
  );
});
