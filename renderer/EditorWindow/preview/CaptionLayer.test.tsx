// @vitest-environment jsdom
import { act, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { I18nProvider } from '../../locales/i18n';
import { deriveFilm } from '../../mediaTiming/film';
import { DEFAULT_AUTO_CAPTION_SETTINGS } from '../../project/captionDefaults';
import type { CaptionCue } from '../../project/types';
import { commitTypedText } from '../document/textFields';
import { applyCaptionTextEdit } from '../editing/captionTextEdits';
import { CaptionLayer } from './CaptionLayer';
import { createPreviewView } from './previewView';

const film = deriveFilm({ clipRegions: [{ id: 'clip-1', startMs: 0, endMs: 9000, speed: 1 }] });
const view = createPreviewView();
const size = { width: 640, height: 360 };
/**
 * Set on each render of Captions, so the test can read what the edits have saved.
 */
let text = '';

function Captions() {
  const caption = { id: 'a', startMs: 0, endMs: 9000, text: 'You' };
  const [cues, setCues] = useState<CaptionCue[]>([caption]);
  text = cues[0]!.text;
  return (
    <CaptionLayer
      {...{ cues, film, view, surface: size, exportSize: size, onPause() {} }}
      settings={{ ...DEFAULT_AUTO_CAPTION_SETTINGS, enabled: true }}
      onEdit={(target, typed, from) =>
        setCues(applyCaptionTextEdit([...from], target, typed, film))
      }
    />
  );
}

test('a text is typed on after a save, also when it has become too long to be seen at once', async () => {
  // Letters of one width are enough.
  class Canvas {
    /**
     * The canvas is its own context, so measureText is found on it.
     */
    getContext = () => this;
    /**
     * At 20 a letter, "You" is 60 wide. With the first typed words it has 54 characters, or 1080,
     * far more than the 640 of the frame.
     */
    measureText = (letters: string) => ({ width: 20 * letters.length });
  }
  vi.stubGlobal('OffscreenCanvas', Canvas);
  Object.assign(document, { fonts: new EventTarget() });
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  // Set before the first render: only during playback does the caption take its opacity from the
  // layout. Paused, it is drawn at 1.
  view.setState({ isPlaying: true });
  await act(async () => {
    root.render(
      <I18nProvider>
        <Captions />
      </I18nProvider>,
    );
  });
  const readOpacity = () =>
    Number(document.querySelector<HTMLElement>('[style*=opacity]')!.style.opacity);
  expect(readOpacity()).toBeLessThan(0.5);
  await act(async () => view.setState({ isPlaying: false }));
  expect(readOpacity()).toBe(1);
  await act(async () => document.querySelector('button')!.click());
  // The same element is used up to the end. If the save or the dialog ended the edit, this
  // textarea would be removed and later words would be missing from the text.
  const field = document.querySelector('textarea')!;
  const type = (more: string) =>
    act(async () => {
      // React puts its own value setter on the element to track changes. Going through the
      // prototype's setter passes it by, so React sees a new value at the input event and calls
      // onChange.
      const { set } = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!;
      set!.call(field, field.value + more);
      field.dispatchEvent(new Event('input', { bubbles: true }));
    });

  await type(' can zoom into whatever your viewers are to look at');
  await act(async () => commitTypedText());
  await type(' and cut it');
  // As it asks for the name of a new project.
  const dialog = document.body.appendChild(document.createElement('button'));
  // An empty value still creates the data-modal attribute, which the layer looks for around the
  // element that takes the focus. Finding it, the layer saves but keeps the edit open.
  dialog.dataset.modal = '';
  await act(async () => dialog.focus());
  await act(async () => field.focus());
  await type(' out');
  // Nothing else takes the focus this time, so the layer saves the last words and ends the edit.
  await act(async () => field.blur());
  expect(text).toBe('You can zoom into whatever your viewers are to look at and cut it out');
  await act(async () => root.unmount());
});
