// @vitest-environment jsdom
import { afterEach, describe, expect, test } from 'vitest';
import { normalizeEditorState } from '../../project/normalizeEditorState';
import { activeAnnotationsAt } from '../../scene/annotations/annotationPlacement';
import { createTestDocument } from '../document/testing';
import type { PreviewControls } from '../document/windowParts';
import { createEditingController } from '../editing/editingController';
import { listenToEditorKeys } from '../shortcuts/listenToEditorKeys';
import { defaultShortcuts } from '../shortcuts/shortcutTables';
import { createTimeline } from './createTimeline';
import { resizeBlock } from './gestures/dragBlock';

let stop = () => {};

afterEach(() => {
  stop();
  globalThis.quillaryBridge = undefined;
});

/** A recording of ten seconds, or of another length. */
function open(edit: object = {}, duration = 10) {
  const { stores, controller, toasts } = createTestDocument();
  const toast = (message: string) => toasts.push(message);
  const notify = { success: toast, error: toast, info: toast, warning: toast };
  const editing = createEditingController({ stores, projectController: controller, notify });
  const clip = { id: 'clip-1', startMs: 0, endMs: 1000 * duration };
  const { clipRegions, zoomRegions, annotationRegions, audioRegions, autoCaptions } =
    normalizeEditorState({ clipRegions: Number.isFinite(duration) ? [clip] : [], ...edit });
  stores.timeline.setState({
    clipRegions,
    zoomRegions,
    annotationRegions,
    audioRegions,
    autoCaptions,
  });
  stores.ui.setState({ duration });
  const { makeOwnChange } = controller;
  const timeline = createTimeline({ stores, editing, makeOwnChange, notify });
  const stops = [
    timeline.connect(),
    listenToEditorKeys({
      isMac: false,
      shortcuts: defaultShortcuts,
      history: controller.history,
      playback: editing.playback,
      findTimeline: () => timeline.controls,
    }),
  ];
  stop = () => {
    for (const each of stops) each();
  };
  document.body.innerHTML = '<section data-timeline></section>';
  const press = (key: string, modifiers: KeyboardEventInit = {}) => {
    const init = { key, cancelable: true, bubbles: true, ...modifiers };
    const event = new KeyboardEvent('keydown', init);
    document.body.firstChild!.dispatchEvent(event);
    return event;
  };
  const ids = () => {
    const state = stores.timeline.getState();
    const { clipRegions: clips, zoomRegions: zooms, annotationRegions: annotations } = state;
    return [...clips, ...zooms, ...annotations, ...state.audioRegions, ...state.autoCaptions].map(
      ({ id }) => id,
    );
  };
  return { stores, editing, timeline, toasts, press, ids };
}

const zoom = { id: 'zoom-1', startMs: 2000, endMs: 3000 };
const note = { id: 'note', startMs: 0, endMs: 1000, type: 'text', zIndex: 5 };

test('the commands add, split and mark at the playhead', () => {
  const { stores, timeline, press, ids } = open();
  stores.ui.setState({ currentTime: 4 });
  const { controls } = timeline;
  controls.addZoom();
  controls.addAnnotation();
  controls.addKeyframe();
  controls.addKeyframe();
  controls.splitClip();
  expect(ids()).toEqual(['clip-1', 'clip-2', 'zoom-1', 'annotation-1']);
  // What was added before isn't what the user looks at any more.
  press('Delete');
  expect(ids()).toHaveLength(4);
  expect(timeline.selection.findSelected()?.id).toBe('clip-2');
  expect(timeline.controls.keyframes).toMatchObject([{ time: 4000 }]);
  timeline.selection.moveKeyframe(timeline.controls.keyframes[0]!.id, 99_999);
  expect(timeline.controls.keyframes).toMatchObject([{ time: 10_000 }]);
});

test('what is done at the playhead is seen, wherever the user looked before', () => {
  const { stores, timeline, press } = open();
  stores.ui.setState({ currentTime: 4 });
  const { addZoom, splitClip, addKeyframe, addAnnotation, addCaption } = timeline.controls;
  const select = () => {
    press('ArrowDown');
    press('ArrowUp');
  };
  for (const act of [addZoom, splitClip, addKeyframe, addAnnotation, addCaption, select]) {
    timeline.view.show({ start: 8000, end: 9000 });
    act();
    expect(timeline.view.getState()).toMatchObject({ start: 3950, end: 4950 });
  }
});

test('an undo shows what it changes, unless that is in sight', async () => {
  const zoomRegions = [zoom, { ...zoom, id: 'zoom-2', startMs: 8000, endMs: 9000 }];
  const { stores, timeline, press } = open({ zoomRegions });
  stores.parts.timelineRef.current = timeline.controls;
  stores.timeline.setState({ selectedZoomId: 'zoom-1' });
  await Promise.resolve();
  press('Delete');
  await Promise.resolve();
  const undoSeenFrom = (start: number) => {
    timeline.view.show({ start, end: start + 2000 });
    press('z', { ctrlKey: true });
    const shown = timeline.view.getState().start;
    press('y', { ctrlKey: true });
    return shown;
  };
  // The other zoom is in sight, but only its number has changed.
  expect([undoSeenFrom(7500), undoSeenFrom(1000)]).toEqual([1900, 1000]);
});

test('zooms that a faster clip makes very short don’t run into each other', () => {
  const zoomRegions = [
    { ...zoom, endMs: 2150 },
    { ...zoom, id: 'zoom-2', startMs: 2150 },
    { ...zoom, id: 'zoom-3', startMs: 9000, endMs: 12_000 },
  ];
  const { stores, editing } = open({ zoomRegions });
  const spans = () =>
    stores.timeline.getState().zoomRegions.map(({ startMs, endMs }) => [startMs, endMs]);
  expect(spans()[2]).toEqual([9000, 10_000]);
  editing.clipCommands.handleSelectClip('clip-1');
  editing.clipCommands.handleClipSpeedChange(2);
  expect(spans()).toEqual([
    [1000, 1075],
    [1075, 1500],
    [4500, 5000],
  ]);
});

test('Delete removes what was selected last', () => {
  const { timeline, press, ids } = open({ zoomRegions: [zoom], annotationRegions: [note] });
  timeline.selection.selectBlock({ variant: 'clip', id: 'clip-1' });
  expect(press('Delete').defaultPrevented).toBe(true);
  expect(ids()).toEqual(['clip-1', 'zoom-1', 'note']);
  timeline.selection.selectBlock({ variant: 'annotation', id: 'note' });
  press('Backspace');
  expect(ids()).toEqual(['clip-1', 'zoom-1']);

  timeline.controls.addKeyframe();
  timeline.selection.selectBlock({ variant: 'zoom', id: 'zoom-1' });
  timeline.selection.selectKeyframe(timeline.controls.keyframes[0]!.id);
  press('Delete');
  expect(timeline.controls.keyframes).toEqual([]);
  timeline.controls.addKeyframe();
  press('a', { ctrlKey: true });
  timeline.selection.selectKeyframe(timeline.controls.keyframes[0]!.id);
  press('Delete');
  expect([timeline.controls.keyframes, ids()]).toEqual([[], ['clip-1', 'zoom-1']]);
  timeline.selection.selectBlock({ variant: 'zoom', id: 'zoom-1' });
  press('d', { ctrlKey: true });
  expect(ids()).toEqual(['clip-1']);
});

test('a clip goes when the same key is pressed twice, not when it is held or another was selected', () => {
  const { timeline, press, ids, toasts } = open({
    clipRegions: [
      { id: 'a', startMs: 0, endMs: 4000 },
      { id: 'b', startMs: 4000, endMs: 10_000, sourceStartMs: 4000 },
    ],
  });
  timeline.selection.selectBlock({ variant: 'clip', id: 'a' });
  press('Delete');
  press('Delete', { repeat: true });
  timeline.selection.selectBlock({ variant: 'clip', id: 'b' });
  timeline.selection.selectBlock({ variant: 'clip', id: 'a' });
  press('Delete');
  timeline.selection.selectBlock({ variant: 'clip', id: 'b' });
  press('Delete');
  expect(ids()).toEqual(['a', 'b']);
  press('Delete');
  expect(ids()).toEqual(['a']);
  timeline.selection.selectBlock({ variant: 'clip', id: 'a' });
  press('Delete');
  expect([ids(), toasts.at(-1)]).toEqual([['a'], expect.stringMatching(/^The last clip/)]);
});

test('the arrow keys choose a block, and move it and its edges', () => {
  const { timeline, press, stores } = open({
    clipRegions: [
      { id: 'a', startMs: 0, endMs: 4000 },
      { id: 'b', startMs: 4000, endMs: 10_000, sourceStartMs: 4000 },
    ],
    zoomRegions: [zoom],
  });
  const told = (key: string, modifiers?: KeyboardEventInit) => {
    press(key, modifiers);
    return timeline.told.getState();
  };
  expect([told('ArrowDown'), told('ArrowDown'), told('ArrowDown')]).toEqual([
    'Clip 1, 0.0s – 4.0s',
    'Clip 2, 4.0s – 10.0s',
    'Zoom 1, 2.0s – 3.0s',
  ]);
  expect(told('ArrowRight', { altKey: true })).toBe('Zoom 1, 2.1s – 3.1s');
  expect(told('ArrowLeft', { ctrlKey: true })).toBe('Zoom 1, 2.0s – 3.1s');
  expect(told('ArrowRight', { ctrlKey: true, shiftKey: true })).toBe('Zoom 1, 2.0s – 3.2s');
  expect(stores.timeline.getState().zoomRegions).toMatchObject([{ startMs: 2000, endMs: 3200 }]);

  press('ArrowUp');
  press('ArrowUp');
  expect(told('ArrowRight', { altKey: true })).toBe('Clip 1, 10.0s – 14.0s');
});

test('a screen reader is told what was done last', () => {
  const { timeline, press, stores } = open({ zoomRegions: [zoom] });
  timeline.selection.selectBlock({ variant: 'zoom', id: 'zoom-1' });
  stores.ui.setState({ currentTime: 4 });
  const told = ['Delete', 'z', 'c', 'f'].map((key) => {
    press(key);
    return timeline.told.getState();
  });
  expect(told).toEqual([
    'Deleted: Zoom 1, 2.0s – 3.0s',
    'Zoom 1, 4.0s – 5.0s',
    'Clip 2, 4.0s – 10.0s',
    'Clip 2, 4.0s – 10.0s',
  ]);
});

test('after Delete, the arrow keys go on from the place where the caption was', () => {
  const autoCaptions = [1, 3, 5, 7].map((second) => {
    return { id: `${second}`, startMs: 1000 * second, endMs: 1000 * second + 900, text: 'Hi' };
  });
  const { timeline, press, stores } = open({ autoCaptions });
  const chooseAfterDeleting = (id: string, key: string) => {
    timeline.selection.selectBlock({ variant: 'caption', id });
    stores.ui.setState({ currentTime: Number(id) + 0.2 });
    press('Delete');
    press(key);
    return stores.timeline.getState().selectedCaptionId;
  };
  expect(chooseAfterDeleting('3', 'ArrowDown')).toBe('5');
  expect(chooseAfterDeleting('5', 'ArrowUp')).toBe('1');
  expect(chooseAfterDeleting('7', 'ArrowDown')).toBe('1');
});

test('all zooms are selected and deleted together', () => {
  const { press, ids } = open({
    zoomRegions: [zoom, { ...zoom, id: 'b', startMs: 0, endMs: 500 }],
  });
  expect(press('a', { ctrlKey: true }).defaultPrevented).toBe(true);
  press('Delete');
  expect(ids()).toEqual(['clip-1']);
  expect(press('a', { ctrlKey: true }).defaultPrevented).toBe(false);
  expect(ids()).toEqual(['clip-1']);
});

test('Tab goes through the annotations under the playhead, from the lowest to the highest, and on', () => {
  const { stores, press } = open({
    annotationRegions: [note, { ...note, id: 'b', zIndex: 1 }, { ...note, id: 'c', zIndex: 3 }],
  });
  stores.ui.setState({ currentTime: 1 });
  const select = (shiftKey = false) => {
    press('Tab', { shiftKey });
    return stores.timeline.getState().selectedAnnotationId;
  };
  expect([select(true), select(), select(), select(true)]).toEqual(['b', 'c', 'note', 'c']);
  select();
  expect(press('Tab').defaultPrevented).toBe(false);
  stores.ui.setState({ currentTime: 1.1 });
  expect(press('Tab').defaultPrevented).toBe(false);
});

test('Tab leads from another selected block to its settings', () => {
  const { timeline, press } = open({ annotationRegions: [note] });
  press('ArrowDown');
  expect(press('Tab').defaultPrevented).toBe(false);
  expect(timeline.selection.findSelected()?.id).toBe('clip-1');
});

test('a caption finds no place on another one, and the user is told', () => {
  const { timeline, toasts, ids } = open();
  timeline.controls.addCaption();
  expect([ids().length, toasts]).toEqual([2, []]);
  timeline.controls.addCaption();
  expect([ids().length, toasts]).toEqual([2, ['Cannot place caption here']]);
});

test('nothing is placed on a timeline without an end', () => {
  const { timeline, press, ids } = open({}, Number.POSITIVE_INFINITY);
  const { addZoom, addAnnotation, addKeyframe, splitClip } = timeline.controls;
  for (const add of [addZoom, addAnnotation, addKeyframe, splitClip]) add();
  expect([press('ArrowDown').defaultPrevented, ids()]).toEqual([true, []]);
  expect(timeline.document.getTotalMs()).toBe(0);
});

test('zooms are suggested from clicks, but not for a cursor that plays in a loop', () => {
  const { stores, timeline, toasts, ids } = open();
  timeline.controls.suggestZooms();
  stores.timeline.setState({
    cursorTelemetry: [1000, 2000, 6000, 9000].map((timeMs) => ({
      timeMs,
      cx: timeMs / 10_000,
      cy: 0.5,
      interactionType: timeMs === 6000 ? 'click' : 'move',
    })),
  });
  stores.appearance.setState({ loopCursor: true, autoApplyFreshRecordingAutoZooms: false });
  timeline.controls.suggestZooms();
  stores.appearance.setState({ loopCursor: false });
  stores.ui.setState({ autoSuggestZoomsTrigger: 1 });
  expect(toasts).toEqual([
    'No cursor telemetry available',
    'Suggested zooms are unavailable while cursor looping is enabled.',
    'Added 1 interaction-based zoom suggestion',
  ]);
  expect(ids()).toEqual(['clip-1', 'zoom-1']);
  expect(stores.ui.getState().autoSuggestZoomsTrigger).toBe(0);
});

test('a caption that is moved over swapped clips keeps to the one that holds most of it', () => {
  const { stores, timeline } = open({
    clipRegions: [
      { id: 'b', startMs: 0, endMs: 4000, sourceStartMs: 6000 },
      { id: 'a', startMs: 4000, endMs: 10_000, sourceStartMs: 0 },
    ],
    autoCaptions: [{ id: 'cue', startMs: 1000, endMs: 2000, text: 'Hi' }],
  });
  const row = 'row-captions';
  timeline.blocks.caption.changeSpan('cue', { start: 3800, end: 4800 }, row);
  expect(stores.timeline.getState().autoCaptions).toMatchObject([{ startMs: 0, endMs: 800 }]);
  timeline.blocks.caption.changeSpan('cue', { start: 1000, end: 2000 }, row);
  expect(stores.timeline.getState().autoCaptions).toMatchObject([{ startMs: 7000, endMs: 8000 }]);
});

describe('a caption over a cut', () => {
  const cue = { id: 'cue', startMs: 1000, endMs: 3000, text: 'Hi' };
  const behind = { ...cue, startMs: 4500, endMs: 5500 };
  const cutAway = { id: 'cut away', startMs: 2500, endMs: 3500, text: 'Gone' };
  const next = { id: 'next', startMs: 5000, endMs: 6000, text: 'Next' };

  test.each<[string, object[], [number, number], [number, number]]>([
    ['takes its hidden rest along when it is moved', [cue], [500, 1500], [500, 2500]],
    ['keeps its hidden rest when its start is dragged', [cue], [1500, 2000], [1500, 3000]],
    ['ends where its end is dragged to', [cue], [1000, 1500], [1000, 1500]],
    ['leaves its rest behind where another one lies', [cue, next], [2000, 3000], [4000, 5000]],
    ['stays beside one that is cut away', [behind, cutAway], [1700, 2700], [3500, 4700]],
    ['doesn’t grow over one that is cut away', [cutAway, behind], [1900, 3500], [3500, 5500]],
  ])('%s', (_, autoCaptions, [start, end], [startMs, endMs]) => {
    const { stores, timeline } = open({
      clipRegions: [
        { id: 'a', startMs: 0, endMs: 2000 },
        { id: 'b', startMs: 2000, endMs: 8000, sourceStartMs: 4000 },
      ],
      autoCaptions,
    });
    timeline.blocks.caption.changeSpan('cue', { start, end }, 'row-captions');
    const moved = stores.timeline.getState().autoCaptions.find(({ id }) => id === 'cue');
    expect(moved).toMatchObject({ startMs, endMs });
  });
});

test('a block that was changed by a key while it was held is not dropped', () => {
  const { stores, editing, timeline } = open();
  timeline.surface.current = document.body.appendChild(document.createElement('div'));
  timeline.view.setWidth(1000);
  const [clip] = timeline.document.readItems().clips;
  const hold = (at: number, change = () => {}) => {
    const press = { pointerId: 1, clientX: 1000, clientY: 0, currentTarget: document.body };
    document.body.setPointerCapture = () => {};
    resizeBlock(timeline, clip!, 'end', press as never);
    const point = (type: string) =>
      window.dispatchEvent(new PointerEvent(type, { pointerId: 1, clientX: at }));
    point('pointermove');
    change();
    point('pointerup');
    return stores.timeline.getState().clipRegions[0]?.endMs;
  };
  editing.clipCommands.handleSelectClip('clip-1');
  // The timeline gets longer, but not under the pointer.
  hold(300, () => {
    editing.clipCommands.handleClipSpeedChange(0.25);
    expect(timeline.view.getState().end).toBe(10_000);
  });
  expect(timeline.view.getState().end).toBe(40_000);
  editing.clipCommands.handleClipSpeedChange(1);
  expect(hold(300, () => editing.clipCommands.handleClipSpeedChange(2))).toBe(5000);
  editing.clipCommands.handleClipSpeedChange(1);
  expect(hold(300)).toBe(3000);
});

test('sounds are pulled back when the timeline ends before them, and none hides another', () => {
  const { stores, editing } = open({
    clipRegions: [
      { id: 'a', startMs: 0, endMs: 5000 },
      { id: 'b', startMs: 20_000, endMs: 25_000, sourceStartMs: 5000 },
    ],
    audioRegions: [
      { id: 'song', startMs: 9000, endMs: 18_000 },
      { id: 'bell', startMs: 18_000, endMs: 19_000 },
    ],
  });
  editing.clipCommands.handleClipDelete('b');
  expect(stores.timeline.getState().audioRegions).toMatchObject([
    { startMs: 9000, endMs: 10_000, trackIndex: 0 },
    { startMs: 9900, endMs: 10_000, trackIndex: 1 },
  ]);
});

test('the view follows playback, unless the user looks elsewhere', () => {
  const { stores, timeline } = open();
  const { view } = timeline;
  view.setWidth(1000);
  const playTo = (currentTime: number) => {
    stores.ui.setState({ isPlaying: true, currentTime });
    return view.getState();
  };
  view.show({ start: 0, end: 2000 });
  expect(playTo(1.9)).toMatchObject({ start: 0, end: 2000 });
  expect(playTo(2.1)).toMatchObject({ start: 2000, end: 4000 });
  view.show({ start: 7000, end: 9000 });
  expect(playTo(2.2)).toMatchObject({ start: 7000, end: 9000 });
});

test.each([
  { speed: 1, currentTime: 1.000999, startMs: 1001 },
  { speed: 1, currentTime: 3.222983, startMs: 3223 },
  { speed: 8, currentTime: 4.166667, startMs: 520 },
])(
  'an annotation that is added at $currentTime s and speed $speed is on the screen there',
  ({ speed, currentTime, startMs }) => {
    const clip = { id: 'clip-1', startMs: 0, endMs: 40_000 / speed, speed };
    const { stores, editing, timeline } = open({ clipRegions: [clip] }, 40);
    stores.ui.setState({ currentTime });
    timeline.controls.addAnnotation();
    const [annotations = []] = editing.projection.effectiveAnnotationRegions;
    expect(activeAnnotationsAt(annotations, 1000 * currentTime)).toHaveLength(1);
    expect(stores.timeline.getState().annotationRegions).toMatchObject([{ startMs }]);
  },
);

describe('the playhead is brought to an annotation', () => {
  const openAt = (currentTime: number) => {
    const opened = open({ annotationRegions: [note] });
    const { ui, parts } = opened.stores;
    const video = { paused: true, currentTime } as HTMLVideoElement;
    const seek: PreviewControls['seek'] = ({ sourceMs }) => {
      video.currentTime = sourceMs / 1000;
      ui.setState({ currentTime: video.currentTime });
    };
    parts.videoPlaybackRef.current = { video, seek } as PreviewControls;
    ui.setState({ currentTime });
    const selected = () => opened.stores.timeline.getState().selectedAnnotationId;
    return { ...opened, video, selected };
  };

  test('that the preview doesn’t show, and selects it there', () => {
    const { timeline, video, selected } = openAt(5);
    timeline.selection.selectBlock({ variant: 'annotation', id: 'note' });
    expect([selected(), video.currentTime]).toEqual(['note', 0.001]);
  });

  test('that is moved away from it, for the next key', () => {
    const { timeline, video, press } = openAt(0);
    timeline.selection.selectBlock({ variant: 'annotation', id: 'note' });
    press('ArrowRight', { altKey: true });
    expect(video.currentTime).toBe(0.101);
  });
});
