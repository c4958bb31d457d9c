// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { createEditorHistory } from './editorHistory';
import { DEFAULT_EDITOR_PREFERENCES } from './editorPreferences';
import { createEditorStores } from './editorStores';
import { followGestures } from './followGestures';

test('a press that comes right after a release starts a step of its own', async () => {
  const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
  const history = createEditorHistory(stores);
  const stop = followGestures(history);
  const { timeline } = stores;
  const dragTo = (endMs: number) => {
    window.dispatchEvent(new Event('pointerdown'));
    timeline.getState().setClipRegions([{ id: 'clip-1', startMs: 0, endMs, speed: 1 }]);
    window.dispatchEvent(new Event('pointerup'));
  };
  dragTo(1000);
  // Both drags run without a pause, so the timeout set by the first release is still waiting when
  // the second press comes.
  dragTo(2000);
  // This timeout is set after those of both releases, so both have run before the undo.
  await new Promise((resolve) => setTimeout(resolve));
  history.handleUndo();
  expect(timeline.getState().clipRegions).toMatchObject([{ endMs: 1000 }]);
  // Takes the listeners off the window again.
  stop();
});
