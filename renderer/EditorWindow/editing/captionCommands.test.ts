// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { normalizeEditorState } from '../../project/normalizeEditorState';
import { createTestDocument } from '../document/testing';
import { createEditingController } from './editingController';

const ignore = () => {};
const notify = { success: ignore, error: ignore, info: ignore, warning: ignore };

/** Three captions of two seconds. They lie at 1, 10 and 15 s of the timeline: the second clip was moved. */
function open() {
  const { stores, controller } = createTestDocument();
  const editing = createEditingController({ stores, projectController: controller, notify });
  const { clipRegions, autoCaptions } = normalizeEditorState({
    clipRegions: [
      { id: 'clip-1', startMs: 0, endMs: 4000, sourceStartMs: 0 },
      { id: 'clip-2', startMs: 9000, endMs: 20_000, sourceStartMs: 4000 },
    ],
    autoCaptions: [1000, 5000, 10_000].map((startMs, index) => {
      return { id: `${index}`, startMs, endMs: startMs + 2000, text: 'Hello there' };
    }),
  });
  stores.timeline.setState({ clipRegions, autoCaptions });
  stores.ui.setState({ duration: 15 });
  const read = (id: string) => {
    const block = editing.projection.effectiveCaptionRegions.find((each) => each.id === id)!;
    return [block.startMs, block.endMs];
  };
  return { ...editing, read };
}

test.each([
  ['is when the caption begins on the timeline', '1', 'startMs', 11_500, [11_500, 12_000]],
  ['stops at the next caption', '1', 'endMs', 15_977, [10_000, 15_000]],
  ['stops at the end of the film', '2', 'endMs', 90_000, [15_000, 20_000]],
  ['leaves a tenth of a second', '1', 'endMs', 10_001, [10_000, 10_100]],
  ['behind its end moves the caption', '1', 'startMs', 12_500, [12_500, 14_500]],
  ['before its start moves the caption', '2', 'endMs', 14_500, [12_500, 14_500]],
  ['beyond its neighbour moves the caption up to that', '2', 'endMs', 2000, [12_000, 14_000]],
] as const)('a time that was typed %s', (_, id, edge, timeMs, expected) => {
  const { captionCommands, read } = open();
  captionCommands.handleCaptionRetime(id, edge, timeMs);
  expect(read(id)).toEqual(expected);
});
