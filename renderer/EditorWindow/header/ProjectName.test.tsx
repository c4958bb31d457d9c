// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { I18nProvider } from '../../locales/i18n';
import { TooltipProvider } from '../../ui/Tooltip';
import { DEFAULT_EDITOR_PREFERENCES } from '../document/editorPreferences';
import { createFakeMainProcess } from '../document/testing';
import { createEditor } from '../editing/createEditor';
import { EditorProvider } from '../editing/EditorProvider';
import { ProjectName } from './ProjectName';

test('a name that could not be saved can be typed anew, and Escape brings the old one back', async () => {
  // Tells React that this environment supports act(); without it, React warns about updates made
  // here.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  const { bridge } = createFakeMainProcess();
  // Set before the editor is created and connected, so that calls through the global reach the
  // fake.
  globalThis.quillaryBridge = bridge;
  const errors: string[] = [];
  const ignore = () => {};
  const editor = createEditor({
    notify: { success: ignore, info: ignore, warning: ignore, error: (text) => errors.push(text) },
    t: (_key, text) => text ?? '',
    captureThumbnail: async () => null,
    preferences: DEFAULT_EDITOR_PREFERENCES,
  });
  // The project has no file of its own yet, so its name comes from the video: /v/take.mp4 gives
  // "take".
  editor.stores.project.setState({ videoSourcePath: '/v/take.mp4' });
  const root = createRoot(document.body);
  const stop = editor.connect();
  await act(async () =>
    root.render(
      <I18nProvider>
        <TooltipProvider>
          <EditorProvider editor={editor}>
            <ProjectName />
          </EditorProvider>
        </TooltipProvider>
      </I18nProvider>,
    ),
  );
  // Waits 30 ms inside act, so that work put off to a later frame is done and applied before the
  // next expectation.
  const nextPicture = () => act(() => new Promise((resolve) => setTimeout(resolve, 30)));
  await nextPicture();
  await act(async () => document.querySelector('button')?.click());
  await nextPicture();
  const field = document.querySelector('input')!;
  expect(document.activeElement).toBe(field);
  expect(field.value).toBe('take');

  bridge.saveProjectFileNamed.mockResolvedValue({ success: false, message: 'The disk is full.' });
  // Unlike submit(), requestSubmit() fires the submit event that the form's handler listens to.
  await act(async () => document.querySelector('form')?.requestSubmit());
  await nextPicture();
  expect(errors).toEqual(['The disk is full.']);
  expect(document.activeElement).toBe(field);
  // 4 is the length of "take", so the selection reaches the end of the name.
  expect(field.selectionEnd).toBe(4);

  // It has to bubble, because React listens at the root and not on the field.
  const key = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true });
  await act(async () => field.dispatchEvent(key));
  // An input's value is not part of textContent: with the editor still open, only ".quillary"
  // would be found.
  expect(document.body.textContent).toBe('take.quillary');
  stop();
  await act(async () => root.unmount());
});
