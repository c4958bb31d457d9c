/*
 * Checks undo and redo against real editor stores: the tests change the timeline, let the change
 * settle, and look at what undo, redo and the two flags make of it. A step is recorded when
 * pending promise callbacks run, so the awaits decide which changes belong together. Changes made
 * before the next await merge into one step, a gesture joins changes across awaits, and amended
 * changes are no steps at all.
 */
import { expect, test } from 'vitest';
import { DEFAULT_ANNOTATION_STYLE } from '../../../project/annotationDefaults';
import { DEFAULT_CROP_REGION } from '../../../project/frameDefaults';
import type { AnnotationRegion, ClipRegion, ZoomRegion } from '../../../project/types';
import { DEFAULT_EDITOR_PREFERENCES } from '../editorPreferences';
import { createEditorStores } from '../editorStores';
import { createEditorHistory } from './editorHistory';

const zoom = (number: number): ZoomRegion => ({
  id: `zoom-${number}`,
  startMs: number * 1000,
  endMs: number * 1000 + 500,
  depth: 2,
  focus: { cx: 0.5, cy: 0.5 },
  placedIn: DEFAULT_CROP_REGION,
});

const clip = (endMs: number): ClipRegion => ({ id: 'clip-1', startMs: 0, endMs, speed: 1 });

const annotation: AnnotationRegion = {
  id: 'annotation-1',
  startMs: 0,
  endMs: 2000,
  type: 'text',
  content: 'Hello',
  position: { x: 10, y: 10 },
  size: { width: 20, height: 20 },
  style: DEFAULT_ANNOTATION_STYLE,
  placedIn: DEFAULT_CROP_REGION,
  zIndex: 1,
  trackIndex: 0,
};

async function openHistory() {
  const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
  const history = createEditorHistory(stores);
  history.resetHistory();
  await Promise.resolve();
  const { setZoomRegions, setSelectedZoomId, setClipRegions } = stores.timeline.getState();
  return {
    ...stores,
    history,
    setSelectedZoomId,
    setClipRegions,
    // The list and the selection are two writes to the store, but nothing is recorded between
    // them; the await then closes the step.
    async addZoom(number: number) {
      setZoomRegions((zooms) => [...zooms, zoom(number)]);
      setSelectedZoomId(`zoom-${number}`);
      await Promise.resolve();
    },
    zoomIds: () => stores.timeline.getState().zoomRegions.map((region) => region.id),
    flags: () => {
      const { canUndo, canRedo } = history.state.getState();
      return { canUndo, canRedo };
    },
  };
}

test('what changes in one step is undone together, selection included', async () => {
  const { history, addZoom, zoomIds, timeline, regionNumbers, flags } = await openHistory();
  await addZoom(1);
  await addZoom(2);
  await addZoom(3);
  history.handleUndo();
  expect(zoomIds()).toEqual(['zoom-1', 'zoom-2']);
  expect(timeline.getState().selectedZoomId).toBe('zoom-2');
  // addZoom doesn't touch this counter. The undo sets it to go on after zoom-2, the last one
  // restored.
  expect(regionNumbers.nextZoomIdRef.current).toBe(3);
  expect(flags()).toEqual({ canUndo: true, canRedo: true });
  history.handleRedo();
  expect(zoomIds()).toHaveLength(3);
  expect(flags()).toEqual({ canUndo: true, canRedo: false });
});

test('the settings follow what an undo selects', async () => {
  const { history, addZoom, setSelectedZoomId, ui, timeline } = await openHistory();
  await addZoom(1);
  setSelectedZoomId(null);
  ui.getState().setActiveEffectSection('cursor');
  await Promise.resolve();
  // A caption's selection is no part of a recorded entry; the undo clears it because it selects a
  // zoom.
  timeline.setState({ selectedCaptionId: 'caption-1' });
  history.handleUndo();
  expect(timeline.getState()).toMatchObject({
    selectedZoomId: 'zoom-1',
    selectedCaptionId: null,
  });
  expect(ui.getState().activeEffectSection).toBe('zoom');
  history.handleUndo();
  // The zoom selection goes away while its section is open, so the section falls back to scene.
  expect(ui.getState().activeEffectSection).toBe('scene');
});

test('a new edit after an undo discards what could have been redone', async () => {
  const { history, addZoom, zoomIds, flags } = await openHistory();
  await addZoom(1);
  history.handleUndo();
  await addZoom(2);
  expect(flags()).toEqual({ canUndo: true, canRedo: false });
  history.handleRedo();
  expect(zoomIds()).toEqual(['zoom-2']);
});

test('an edit that changes nothing records nothing, and the look is no part of it', async () => {
  const { history, timeline, appearance, addZoom, flags } = await openHistory();
  await addZoom(1);
  history.handleUndo();
  history.handleRedo();
  history.handleUndo();
  // A new empty list differs by identity and so starts a recording, but its content equals the
  // current state. Recording it would empty the redo side.
  timeline.getState().setZoomRegions([]);
  appearance.getState().setWallpaper('#000000');
  await Promise.resolve();
  expect(flags()).toEqual({ canUndo: false, canRedo: true });
});

test('the last hundred steps are kept', async () => {
  const { history, addZoom, zoomIds, flags } = await openHistory();
  // 101 edits leave 101 earlier states, and the cut to 100 drops the oldest, the empty timeline.
  // So 100 undos end at zoom-1.
  for (let number = 1; number <= 101; number++) await addZoom(number);
  for (let count = 0; count < 100; count++) history.handleUndo();
  expect(zoomIds()).toEqual(['zoom-1']);
  expect(flags().canUndo).toBe(false);
  history.handleUndo();
  expect(zoomIds()).toEqual(['zoom-1']);
});

test('selecting a region that is gone is no step that undo could get stuck on', async () => {
  const { history, addZoom, timeline, setSelectedZoomId, zoomIds } = await openHistory();
  await addZoom(1);
  // The selection still names zoom-1 here. The recorded entry drops it as lost, so the deselection
  // below finds no difference and adds no step.
  timeline.getState().setZoomRegions([]);
  await Promise.resolve();
  setSelectedZoomId(null);
  await Promise.resolve();
  history.handleUndo();
  expect(zoomIds()).toEqual(['zoom-1']);
  history.handleUndo();
  expect(zoomIds()).toEqual([]);
});

test('a gesture is one step, however often it changes something', async () => {
  const { history, addZoom, zoomIds, setClipRegions, timeline } = await openHistory();
  history.beginGesture();
  await addZoom(1);
  // Goes into the state from before the gesture too, so the clip is still there after both undos.
  history.amend(() => setClipRegions([clip(5000)]));
  await addZoom(2);
  history.endGesture();
  await addZoom(3);
  history.handleUndo();
  expect(zoomIds()).toEqual(['zoom-1', 'zoom-2']);
  history.handleUndo();
  expect(zoomIds()).toEqual([]);
  expect(timeline.getState().clipRegions).toHaveLength(1);
});

test('a drag that goes on after an undo is one step more', async () => {
  const { history, addZoom, zoomIds } = await openHistory();
  await addZoom(1);
  history.beginGesture();
  await addZoom(2);
  // Ends the gesture first, which records zoom-2 as a step, and goes back from there. The gesture
  // is then open again, so zoom-3 and zoom-4 become one step.
  history.handleUndo();
  expect(zoomIds()).toEqual(['zoom-1']);
  await addZoom(3);
  await addZoom(4);
  history.endGesture();
  history.handleUndo();
  expect(zoomIds()).toEqual(['zoom-1']);
});

test('what is ready in the middle of a drag is a step of its own', async () => {
  const { history, addZoom, zoomIds, setClipRegions, timeline } = await openHistory();
  history.beginGesture();
  await addZoom(1);
  // Splits the drag into three steps: zoom-1, the clip, zoom-2. The two undos take back zoom-2 and
  // then the clip.
  history.recordApart(() => setClipRegions([clip(5000)]));
  await addZoom(2);
  history.endGesture();
  history.handleUndo();
  expect(zoomIds()).toEqual(['zoom-1']);
  expect(timeline.getState().clipRegions).toHaveLength(1);
  history.handleUndo();
  expect(timeline.getState().clipRegions).toEqual([]);
  expect(zoomIds()).toEqual(['zoom-1']);
});

test("the editor's own changes are no steps and survive an undo", async () => {
  const { history, addZoom, timeline, setClipRegions, flags } = await openHistory();
  history.amend(() => setClipRegions([clip(5000)]));
  await Promise.resolve();
  expect(flags().canUndo).toBe(false);
  await addZoom(1);
  // Replaces the list that the entry before zoom-1 also holds, so that entry takes the new clip
  // and the undo brings back 6000, not 5000.
  history.amend(() => setClipRegions([clip(6000)]));
  history.handleUndo();
  expect(timeline.getState()).toMatchObject({ zoomRegions: [], clipRegions: [clip(6000)] });
});

test('a selection that the editor drops by itself is no step, and undo gets past it', async () => {
  const { history, addZoom, setSelectedZoomId, zoomIds, timeline } = await openHistory();
  await addZoom(1);
  await addZoom(2);
  const deselect = () => history.amend(() => setSelectedZoomId(null));
  deselect();
  await Promise.resolve();
  history.handleUndo();
  // Amending changes the selection of the present state but leaves those in past entries, so
  // zoom-1 is selected again.
  expect(timeline.getState().selectedZoomId).toBe('zoom-1');
  deselect();
  await Promise.resolve();
  history.handleUndo();
  expect(zoomIds()).toEqual([]);
  history.handleRedo();
  history.handleRedo();
  expect(zoomIds()).toEqual(['zoom-1', 'zoom-2']);
});

test('undo and redo pass over the selection of an annotation that is not shown at the playhead', async () => {
  const { history, timeline, ui, flags } = await openHistory();
  const { setAnnotationRegions, setSelectedAnnotationId } = timeline.getState();
  history.amend(() => timeline.getState().setClipRegions([clip(9000)]));
  // 1 second lies within the annotation's 0 to 2000 ms, so undoing the deselection is visible and
  // counts as a step.
  ui.setState({ duration: 9, currentTime: 1 });
  setAnnotationRegions([annotation]);
  setSelectedAnnotationId(annotation.id);
  await Promise.resolve();
  setSelectedAnnotationId(null);
  await Promise.resolve();
  history.handleUndo();
  expect(timeline.getState().selectedAnnotationId).toBe(annotation.id);
  history.handleRedo();

  ui.setState({ currentTime: 5 });
  // At 5000 ms the annotation is hidden. The entry that still selects it looks the same as the
  // present one, so one undo passes over it and takes the annotation away.
  history.handleUndo();
  expect(timeline.getState().annotationRegions).toEqual([]);
  history.handleRedo();
  expect(timeline.getState().annotationRegions).toEqual([annotation]);
  // The last entry is taken even if it only deselects, which leaves nothing to redo.
  history.handleRedo();
  expect(flags()).toEqual({ canUndo: true, canRedo: false });
});

test('nothing before a reset can be undone', async () => {
  const { history, addZoom, flags, zoomIds } = await openHistory();
  await addZoom(1);
  // zoom-1 becomes part of the state where undo ends, so the undo below takes away zoom-2 alone.
  history.resetHistory();
  expect(flags()).toEqual({ canUndo: false, canRedo: false });
  await addZoom(2);
  history.handleUndo();
  expect(zoomIds()).toEqual(['zoom-1']);
});
