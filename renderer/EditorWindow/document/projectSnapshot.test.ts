/*
 * Checks when the document's snapshot is kept or replaced, when it counts as unsaved, and what the
 * open film is called. The tests change real editor stores and read the result through the
 * functions under test, without a bridge or any files.
 */
import { expect, test, vi } from 'vitest';
import { createProjectFile } from '../../project/projectFile';
import { DEFAULT_EDITOR_PREFERENCES } from './editorPreferences';
import { createEditorStores } from './editorStores';
import {
  createSnapshotReader,
  getProjectDisplayName,
  isProjectSnapshotDirty,
} from './projectSnapshot';

test('the snapshot stays the same object until something that is saved changes', () => {
  const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
  const readSnapshot = createSnapshotReader(stores);
  expect(readSnapshot()).toBeNull();
  stores.project.getState().setVideoPath('file:///a%20b.mp4');
  const snapshot = readSnapshot()!;
  // The page's URL is turned into a local path, with "%20" decoded to a space.
  expect(snapshot.videoPath).toBe('/a b.mp4');
  expect(snapshot.editor).not.toHaveProperty('zoomMotionBlurTuning');
  // The playhead and the selection are not written to a project, so they must not produce a new
  // snapshot.
  stores.ui.getState().setCurrentTime(3);
  stores.timeline.getState().setSelectedZoomId('zoom-1');
  expect(readSnapshot()).toBe(snapshot);
  stores.ui.getState().setAspectRatio('1:1');
  expect(readSnapshot()).not.toBe(snapshot);
});

test('whatever a project file would hold otherwise is unsaved, its webcam file included', () => {
  const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
  const readSnapshot = createSnapshotReader(stores);
  // Without a source there is no snapshot, hence nothing to lose.
  expect(isProjectSnapshotDirty(readSnapshot(), null)).toBe(false);
  stores.project.getState().setVideoSourcePath('/a.mp4');
  expect(isProjectSnapshotDirty(readSnapshot(), null)).toBe(true);
  const saved = readSnapshot()!;
  // The clone has equal values in different objects, so the next check passes only if contents are
  // compared and not identities.
  const baseline = createProjectFile(saved.videoPath, structuredClone(saved.editor));
  expect(isProjectSnapshotDirty(readSnapshot(), baseline)).toBe(false);
  stores.appearance.getState().setWebcam((webcam) => ({ ...webcam, sourcePath: '/cam.mp4' }));
  expect(isProjectSnapshotDirty(readSnapshot(), baseline)).toBe(true);
});

// Only the last extension is dropped, so dots inside a name survive. A recording's file name gives
// way to the window title and the time in its number, even when a project file bears that name.
test.each([
  ['/p/Demo v1.2.quillary', '/v/a.mp4', 'Demo v1.2'],
  [null, 'C:\\v\\take 3.final.mp4', 'take 3.final'],
  [null, '/v/recording-1798877700000.webm', 'Postcard, 2 January, 08:15'],
  ['/p/recording-1798877700000.quillary', '/v/a.mp4', 'Postcard, 2 January, 08:15'],
  [null, null, 'Untitled'],
])('project %s of %s is called "%s"', (currentProjectPath, videoSourcePath, name) => {
  // The expected 08:15 holds in UTC only, so the time zone must not come from the machine.
  vi.stubEnv('TZ', 'UTC');
  const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
  const open = { currentProjectPath, videoSourcePath, windowTitle: 'Postcard' };
  stores.project.setState(open);
  expect(getProjectDisplayName(stores.project.getState())).toBe(name);
});
