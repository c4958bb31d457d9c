// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { DEFAULT_EDITOR_PREFERENCES } from '../document/editorPreferences';
import { createEditor } from './createEditor';
import {
  EditorProvider,
  useDocumentStatus,
  useEditorHistory,
  useTimelineProjection,
} from './EditorProvider';

afterEach(() => {
  // The root is mounted straight on the body, so what a test has drawn is taken out here before
  // the next one.
  document.body.replaceChildren();
});

/**
 * Counts renders at module level: the numbers run on through the whole file and aren't set back
 * between tests.
 */
const drawn = { zooms: 0, playhead: 0 };

function Zooms() {
  drawn.zooms++;
  const zooms = useTimelineProjection((projection) => projection.effectiveZoomRegions);
  const { canUndo } = useEditorHistory();
  const name = useDocumentStatus((status) => status.projectDisplayName);
  return `${name}: ${zooms.flat().length} zooms${canUndo ? ', undo' : ''}; `;
}
function Playhead() {
  drawn.playhead++;
  return useTimelineProjection((projection) => projection.timelinePlayheadTime);
}

test('a component is redrawn only when what it selects has changed', async () => {
  // React expects this flag before act is used; without it, it warns that the environment doesn't
  // support act.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  const ignore = () => {};
  const editor = createEditor({
    notify: { success: ignore, error: ignore, info: ignore, warning: ignore },
    captureThumbnail: async () => null,
    preferences: DEFAULT_EDITOR_PREFERENCES,
  });
  const { timeline, ui, project } = editor.stores;
  const root = createRoot(document.body);
  await act(async () =>
    root.render(
      <EditorProvider editor={editor}>
        <Zooms />
        <Playhead />
      </EditorProvider>,
    ),
  );
  expect(document.body.textContent).toBe('Untitled: 0 zooms; 0');
  await act(async () => ui.setState({ currentTime: 1.5 }));
  expect(document.body.textContent).toBe('Untitled: 0 zooms; 1.5');
  // Both components are told about the new time. Zooms still selects the same list and stays at 1
  // render; Playhead goes from 0 to 1.5 and is drawn a second time.
  expect(drawn).toEqual({ zooms: 1, playhead: 2 });

  await act(async () => {
    project.setState({ videoSourcePath: '/v/take.mp4' });
    editor.editing.zoomCommands.handleZoomAdded({ start: 0, end: 1000 });
  });
  expect(document.body.textContent).toBe('take: 1 zooms, undo; 1.5');
  expect(timeline.getState().selectedZoomId).toBe('zoom-1');
  // Unmounting inside act lets the components give up their subscriptions before the body is
  // emptied.
  await act(async () => root.unmount());
});
