// @vitest-environment jsdom
import { setTimeout } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { normalizeEditorState } from '../../project/normalizeEditorState';
import { createTestDocument } from '../document/testing';
import { createEditingController } from './editingController';

const ignore = () => {};
const notify = { success: ignore, error: ignore, info: ignore, warning: ignore };

/**
 * Opens a document with these clips and captions. Captions are given in the time of the recording
 * and get their index as id, while `read` returns where a caption's block lies on the timeline.
 */
function open(clips: object[], ...captions: [startMs: number, endMs: number][]) {
  const { stores, controller } = createTestDocument();
  const editing = createEditingController({ stores, projectController: controller, notify });
  const { clipRegions, autoCaptions } = normalizeEditorState({
    clipRegions: clips,
    autoCaptions: captions.map(([startMs, endMs], index) => {
      return { id: `${index}`, startMs, endMs, text: 'Hello there' };
    }),
  });
  stores.timeline.setState({ clipRegions, autoCaptions });
  // In seconds. It fits `openMoved`, whose second clip shows 11,000 ms of the recording from 4000
  // on and so ends at 15,000.
  stores.ui.setState({ duration: 15 });
  const read = (id: string) => {
    const block = editing.projection.effectiveCaptionRegions.find((each) => each.id === id)!;
    return [block.startMs, block.endMs];
  };
  return { ...editing, read };
}

/** The captions lie at 2, 10 and 15 s of the timeline: both clips were moved. */
const openMoved = () =>
  open(
    [
      { id: 'clip-1', startMs: 1000, endMs: 5000, sourceStartMs: 0 },
      { id: 'clip-2', startMs: 9000, endMs: 20_000, sourceStartMs: 4000 },
    ],
    [1000, 3000],
    [5000, 7000],
    [10_000, 12_000],
  );

// The second clip shows 4000 ms of the recording at 9000 on the timeline, so caption 1, at
// 5000–7000, has its block at 10,000–12,000. Its end can go as far as 15,000, where caption 2
// begins, and that of caption 2 as far as 20,000, where the clip ends. An end at 10,001 is raised
// to 10,100, the shortest block allowed. A time beyond the opposite edge, or exactly on it, leaves
// the block alone.
test.each([
  ['is when the caption begins on the timeline', '1', 'startMs', 11_500, [11_500, 12_000]],
  ['stops at the next caption', '1', 'endMs', 15_977, [10_000, 15_000]],
  ['stops at the end of the film', '2', 'endMs', 90_000, [15_000, 20_000]],
  ['leaves a tenth of a second', '1', 'endMs', 10_001, [10_000, 10_100]],
  ['behind its end changes nothing', '1', 'startMs', 12_500, [10_000, 12_000]],
  ['at its start changes nothing', '2', 'endMs', 15_000, [15_000, 17_000]],
] as const)('a time that was typed %s', (_, id, edge, timeMs, expected) => {
  const { captionCommands, read } = openMoved();
  captionCommands.handleCaptionRetime(id, edge, timeMs);
  expect(read(id)).toEqual(expected);
});

test('the edges of a caption move also where a clip plays fast and another caption touches it', () => {
  const clip = { id: 'clip-1', startMs: 0, endMs: 5000, sourceStartMs: 0, speed: 3 };
  const { captionCommands, read } = open(
    [clip],
    [600, 1000],
    [1000, 2000],
    [4000, 5000],
    [5000, 6000],
  );
  // At triple speed this caption begins at 1000 / 3, rounded to 333 ms. Going back, 333 × 3 is
  // 999, which already lies in the caption before it; that must not hinder the move. The new end
  // at 1000 stands for 3000 ms of the recording.
  captionCommands.handleCaptionRetime('1', 'endMs', 1000);
  captionCommands.handleCaptionRetime('2', 'startMs', 1200);
  expect([read('1'), read('2')]).toEqual([
    [333, 1000],
    [1200, 1667],
  ]);
});

test('captions that overlap, as earlier versions let them, part when one gets another time', () => {
  const clip = { id: 'clip-1', startMs: 0, endMs: 9000, sourceStartMs: 0 };
  const { captionCommands, read } = open([clip], [1000, 3100], [3000, 5100], [5000, 7000]);
  // The caption that gets another time gives way, and its neighbour stays whole. The first one now
  // ends at 3000, where the second begins, and the last one begins at 5100, where the second ends.
  captionCommands.handleCaptionRetime('0', 'startMs', 500);
  captionCommands.handleCaptionRetime('2', 'endMs', 8000);
  expect(['0', '1', '2'].map(read)).toEqual([
    [500, 3000],
    [3000, 5100],
    [5100, 8000],
  ]);
});

test.each([
  [0, [4500, 7000], [8500, 10_000], 9500],
  // It begins in footage that was cut out, before its other part.
  [5000, [4500, 9000], [0, 3000], 1000],
] as const)(
  'a caption that is shortened stays there, also when its clips were swapped: from %i ms',
  (sourceStartMs, caption, [start, end], laterMs) => {
    // The clip that lies first shows 6000–10,000 ms of the recording, the other one the footage
    // before it. In the first case the caption's 4500–6000 lies at 8500–10,000 and its rest at
    // 0–1000, and the block stands for the earlier words. In the second case 4500–5000 is cut out,
    // 5000–6000 lies at 4000–5000, and the block is the rest, at 0–3000.
    const { captionCommands, read } = open(
      [
        { id: 'clip-2', startMs: 0, endMs: 4000, sourceStartMs: 6000 },
        { id: 'clip-1', startMs: 4000, endMs: 10_000 - sourceStartMs, sourceStartMs },
      ],
      [...caption],
    );
    expect(read('0')).toEqual([start, end]);
    captionCommands.handleCaptionSpanChange('0', { start: laterMs, end });
    expect(read('0')).toEqual([laterMs, end]);
  },
);

test('a caption without words goes once it isn’t selected, also after an undo', async () => {
  const { stores, controller } = createTestDocument();
  const editing = createEditingController({ stores, projectController: controller, notify });
  // Captions without words are cleared away only while the controller is connected; the function
  // it returns ends that with the test.
  onTestFinished(editing.connect());
  const clip = { id: 'clip-1', startMs: 0, endMs: 9000, sourceStartMs: 0 };
  stores.timeline.setState(normalizeEditorState({ clipRegions: [clip] }));
  const { handleCaptionAdded, handleCaptionTextEdit, handleCaptionDelete, handleSelectCaption } =
    editing.captionCommands;
  const { handleUndo, handleRedo, resetHistory, recordApart } = controller.history;
  // Takes the setup out of the history, so that `canUndo` can tell whether a caption left a step
  // behind.
  resetHistory();
  // The wait gives the clearing, which follows the change, its turn before the texts are read.
  const textsAfter = async (act: () => void) => {
    act();
    await setTimeout();
    return stores.timeline.getState().autoCaptions.map(({ text }) => text);
  };
  const add = (start: number) => () => handleCaptionAdded({ start, end: start + 1500 });
  const write = () => handleCaptionTextEdit(stores.timeline.getState().selectedCaptionId!, 'Hello');
  const remove = () => handleCaptionDelete(stores.timeline.getState().selectedCaptionId!);
  for (const leave of [() => handleSelectCaption(null), remove]) {
    expect(await textsAfter(add(1000))).toEqual(['']);
    expect(await textsAfter(leave)).toEqual([]);
    expect(controller.history.state.getState().canUndo).toBe(false);
  }
  // The second new caption takes the selection from the first, which goes because it is still
  // empty. So one empty text is left, not two.
  expect(await textsAfter(add(1000))).toEqual(['']);
  expect(await textsAfter(add(3000))).toEqual(['']);
  expect(await textsAfter(write)).toEqual(['Hello']);
  expect(await textsAfter(add(5000))).toEqual(['Hello', '']);
  expect(await textsAfter(() => editing.clipCommands.handleSelectClip('clip-1'))).toEqual([
    'Hello',
  ]);
  expect(await textsAfter(handleUndo)).toEqual(['Hello']);
  expect(await textsAfter(handleUndo)).toEqual([]);
  expect(await textsAfter(handleRedo)).toEqual(['Hello']);

  // A voiceover is ready while a new caption is typed.
  const voices = () => stores.timeline.getState().audioRegions.length;
  const { audioRegions } = normalizeEditorState({
    audioRegions: [{ id: 'voice', startMs: 0, endMs: 9000, audioPath: '/voice.mp3' }],
  });
  await textsAfter(add(5000));
  // Recorded while an empty caption is open. The undo takes back the voiceover and the redo
  // returns it, but the empty caption comes back with neither.
  recordApart(() => stores.timeline.setState({ audioRegions }));
  expect([await textsAfter(handleUndo), voices()]).toEqual([['Hello'], 0]);
  expect([await textsAfter(handleRedo), voices()]).toEqual([['Hello'], 1]);
  await textsAfter(() => editing.clipCommands.handleSelectClip('clip-1'));
  await textsAfter(add(5000));
  await textsAfter(write);
  // Adding a caption and writing its words are undone together, while the voiceover stays. The
  // selection from before the caption returns as well.
  expect([await textsAfter(handleUndo), voices()]).toEqual([['Hello'], 1]);
  expect(stores.timeline.getState().selectedClipId).toBe('clip-1');
});
