// @vitest-environment jsdom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { CloudAccountProvider } from '../../account/CloudAccountProvider';
import { I18nProvider } from '../../locales/i18n';
import { MOTION_PRESETS, pickMotionValues } from '../../project/motionPresets';
import { normalizeEditorState } from '../../project/normalizeEditorState';
import { leaveKeysToInputMethod } from '../../ui/leaveKeysToInputMethod';
import { TooltipProvider } from '../../ui/Tooltip';
import { DEFAULT_EDITOR_PREFERENCES } from '../document/editorPreferences';
import { buildPersistedEditorState } from '../document/projectSnapshot';
import type { TimelineControls } from '../document/windowParts';
import { createEditor, type Editor } from '../editor/createEditor';
import { EditorProvider } from '../editor/EditorProvider';
import { SettingsRail } from './SettingsRail';

/**
 * Both are set anew before each test. They are shared so that show() can mount the same editor a
 * second time.
 */
let editor: Editor;
let root: Root;

beforeEach(async () => {
  // Supplies the browser features that jsdom lacks and the components ask for. The flag tells
  // React that updates are wrapped in act, without which it would warn.
  Object.assign(globalThis, {
    IS_REACT_ACT_ENVIRONMENT: true,
    // Says yes to whatever query is asked, so one for reduced motion matches too.
    matchMedia: () => ({ matches: true }),
    ResizeObserver: class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  });
  const ignore = () => {};
  editor = createEditor({
    notify: { success: ignore, error: ignore, info: ignore, warning: ignore },
    captureThumbnail: async () => null,
    preferences: DEFAULT_EDITOR_PREFERENCES,
  });
  // Comes before show(), so that the first render already has a video.
  editor.stores.project.setState({ videoPath: 'media:/a.mp4' });
  await show();
});

/**
 * Mounts the rail in a new element with the current editor. What the stores hold outlives a second
 * call, while component state doesn't. The old root must be unmounted first: root is overwritten
 * here, and afterEach unmounts only the latest.
 */
async function show() {
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () =>
    root.render(
      <I18nProvider>
        <TooltipProvider>
          <CloudAccountProvider>
            <EditorProvider editor={editor}>
              <SettingsRail />
            </EditorProvider>
          </CloudAccountProvider>
        </TooltipProvider>
      </I18nProvider>,
    ),
  );
}
// Unmounts within act, so that effects are cleaned up before their elements leave the body.
afterEach(async () => {
  await act(async () => root.unmount());
  document.body.replaceChildren();
});

/** No section fades out here, because nothing moves in these tests: the old one stays, out of reach. */
const findAll = <Found extends HTMLElement>(selector: string) =>
  [...document.querySelectorAll<Found>(selector)].filter((each) => !each.closest('[inert]'));
/**
 * The titles in document order; the tests tell by them which settings are shown.
 */
const headings = () => findAll('h2').map((heading) => heading.textContent);
/**
 * Takes the first label or button whose aria-label or whole text equals the given one. If there is
 * none, the call on undefined throws, so a missing control fails the test.
 */
const click = (label: string) =>
  act(async () => {
    const named = findAll('label, button').find(
      (element) => element.getAttribute('aria-label') === label || element.textContent === label,
    );
    (named as HTMLElement).click();
  });

test('the panel follows what is selected, and the rail leads away from it', async () => {
  expect(headings()).toEqual(['Background', 'Frame', 'Crop']);
  const { zoomCommands, annotationCommands, handleSelectAnnotation } = editor.editing;
  await act(async () => {
    // The editor numbers what is added, so the tests can name the first zoom 'zoom-1' and the
    // first annotation 'annotation-1'.
    zoomCommands.handleZoomAdded({ start: 0, end: 1000 });
    zoomCommands.handleSelectZoom('zoom-1');
  });
  expect(headings()).toEqual(['Zoom', 'Animation']);
  await click('Manual');
  expect(editor.stores.timeline.getState().zoomRegions[0]?.mode).toBe('manual');

  // Adding an annotation also selects it, which takes the panel away from the zoom. Once it is
  // deselected the scene's sections return, not those of the zoom.
  await act(async () => annotationCommands.handleAnnotationAdded({ start: 0, end: 1000 }));
  expect(headings()[0]).toBe('Annotation Settings');
  await act(async () => handleSelectAnnotation(null));
  expect(headings()).toEqual(['Background', 'Frame', 'Crop']);

  await click('Cursor');
  expect(headings()).toEqual(['Cursor']);
  // The zoom added at the start is still there after the panel has moved on.
  expect(editor.stores.timeline.getState().zoomRegions).toHaveLength(1);

  await act(async () => handleSelectAnnotation('annotation-1'));
  expect(headings()[0]).toBe('Annotation Settings');
  // The annotation is still selected at this point, so the rail has to win over a selection.
  await click('Webcam');
  expect(headings()).toContain('Webcam');
});

test('only who had extensions finds their place', async () => {
  const names = () =>
    [...document.querySelectorAll('nav button')].map((button) => button.getAttribute('aria-label'));
  expect(names()).toEqual(['Scene', 'Cursor', 'Webcam', 'Captions', 'Settings']);
  // Written before the rail is mounted again, because the test doesn't expect a mounted rail to
  // notice the change.
  localStorage.setItem('quillary.extensions', '["frames"]');
  // Registered right away, so the entry is removed even if an expectation below fails, and later
  // tests start without it.
  onTestFinished(() => localStorage.clear());
  await act(async () => root.unmount());
  await show();
  await click('Extensions');
  expect(headings()).toEqual(['Extensions']);
});

test('only a new annotation takes the keys for its text, not one that is come by', async () => {
  const { annotationCommands, handleSelectAnnotation } = editor.editing;
  // Having the focus in a text area counts as typing.
  const isTyping = () => document.activeElement instanceof HTMLTextAreaElement;
  await act(async () => annotationCommands.handleAnnotationAdded({ start: 0, end: 1000 }));
  expect(isTyping()).toBe(true);
  // Deselecting first makes the next line open the settings of an annotation that already exists,
  // and this time the focus must stay out of its text.
  await act(async () => handleSelectAnnotation(null));
  await act(async () => handleSelectAnnotation('annotation-1'));
  expect(headings()[0]).toBe('Annotation Settings');
  expect(isTyping()).toBe(false);
});

test('the settings of a clip go with it', async () => {
  const { timeline } = editor.stores;
  await act(async () => {
    // Two clips, so that one is left to show that the deletion took only the selected one and
    // didn't select its neighbour.
    timeline.getState().setClipRegions([
      { id: 'clip-1', startMs: 0, endMs: 1000, speed: 1 },
      { id: 'clip-2', startMs: 1000, endMs: 2000, speed: 1 },
    ]);
    editor.editing.clipCommands.handleSelectClip('clip-1');
  });
  expect(headings()).toEqual(['Clip']);
  await click('Delete Clip');
  expect(timeline.getState().clipRegions.map(({ id }) => id)).toEqual(['clip-2']);
  expect(headings()).toEqual(['Background', 'Frame', 'Crop']);
});

/** Types into the first such field and leaves it with a key. */
function typeInto(selector: string, text: string, key: string) {
  // Stands in for the timeline, which isn't mounted here. A field that hands the focus to the
  // timeline calls this, and it merely takes the focus away, which the last expectation can see.
  const leave = () => (document.activeElement as HTMLElement).blur();
  editor.stores.parts.timelineRef.current = { focus: leave } as TimelineControls;
  return act(async () => {
    const field = findAll(selector)[0]!;
    field.focus();
    // React puts a value property of its own on the element to notice changes. Assigning
    // field.value would go through it, and the input event would then seem to change nothing; the
    // prototype's setter goes past it.
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!.set!.call(field, text);
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    // The body is the active element when nothing has the focus, so this proves that the key led
    // out of the field.
    expect(document.activeElement).toBe(document.body);
  });
}

test('Escape takes back what was changed in a caption, but no first words', async () => {
  const { timeline, ui } = editor.stores;
  await act(async () => {
    ui.setState({ duration: 10 });
    timeline.setState({ clipRegions: [{ id: 'clip-1', startMs: 0, endMs: 9000, speed: 1 }] });
    editor.editing.captionCommands.handleCaptionAdded({ start: 0, end: 1500 });
  });
  // The caption has just been added, so there is no earlier text to return to and Escape keeps
  // what was typed. The second time there is one: 'Hello' is dropped and 'Hello there' stays.
  await typeInto('textarea', 'Hello there', 'Escape');
  expect(timeline.getState().autoCaptions).toMatchObject([{ text: 'Hello there' }]);
  await typeInto('textarea', 'Hello', 'Escape');
  expect(timeline.getState().autoCaptions).toMatchObject([{ text: 'Hello there' }]);
});

test('a key that chooses among the proposals of an input method doesn’t leave the field', async () => {
  // Called here because neither beforeEach nor the mounted providers are relied on to do it.
  leaveKeysToInputMethod();
  await act(async () => editor.editing.captionCommands.handleCaptionAdded({ start: 0, end: 1500 }));
  // dispatchEvent returns false once a handler has called preventDefault on a cancelable event.
  // The negation makes true mean that the field used the key.
  const hasUsed = (init: KeyboardEventInit) =>
    !document
      .querySelector('textarea')!
      .dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init }));
  const keys = ['Enter', 'Escape'];
  // While text is being composed, Enter and Escape belong to the input method, so the field must
  // use neither.
  expect(keys.map((key) => hasUsed({ key, isComposing: true }))).toEqual([false, false]);
  // The same key without composition is used, which shows that the check above is able to fail. It
  // is wrapped in act because leaving the field may render.
  await act(async () => expect(hasUsed({ key: 'Escape' })).toBe(true));
});

test('the times of a caption are the ruler’s, and keys lead from them to the timeline', async () => {
  const { timeline, ui } = editor.stores;
  const fields = () => findAll<HTMLInputElement>('input');
  const type = (text: string, key: string) => typeInto('input', text, key);
  await act(async () => {
    ui.setState({ duration: 10 });
    // The clip was moved by nine seconds.
    timeline.setState({
      clipRegions: [{ id: 'clip-1', startMs: 9000, endMs: 19_000, speed: 1, sourceStartMs: 0 }],
      autoCaptions: [{ id: 'a', startMs: 1000, endMs: 5000, text: 'Hello' }],
    });
    editor.editing.captionCommands.handleSelectCaption('a');
  });
  const times = () => fields().map(({ value }) => value);
  // Captions keep times of the source, the fields show those of the timeline. The clip puts source
  // time 0 at 9000 ms, so 1000 becomes 10 seconds and 5000 becomes 14.
  expect(times()).toEqual(['0:10.000', '0:14.000']);
  // Escape drops the typed time, Enter takes it. Twelve seconds on the ruler are 12000 - 9000 =
  // 3000 ms in the source, which is what the caption must then hold.
  await type('0:12', 'Escape');
  expect(times()).toEqual(['0:10.000', '0:14.000']);
  await type('0:12', 'Enter');
  expect(times()).toEqual(['0:12.000', '0:14.000']);
  expect(timeline.getState().autoCaptions[0]).toMatchObject({ startMs: 3000, endMs: 5000 });

  // No clip shows it any more.
  await act(async () =>
    timeline.setState({
      clipRegions: [{ id: 'clip-1', startMs: 0, endMs: 1000, speed: 1, sourceStartMs: 0 }],
    }),
  );
  // The clip now covers the source from 0 to 1000 ms only, while the caption runs from 3000 to
  // 5000. It has no place on the ruler, so both fields lose their time and are disabled.
  expect(fields().map(({ value, disabled }) => [value, disabled])).toEqual([
    ['', true],
    ['', true],
  ]);
});

test('a speech model of the user leaves the way to the one that is downloaded', async () => {
  const { ui } = editor.stores;
  const hasButton = (label: string) =>
    findAll('button').some(({ textContent }) => textContent === label);
  await click('Captions');
  // This model is in use but isn't the downloaded one, so downloading is still offered. Below,
  // both paths are the same and the button deletes instead.
  await act(async () => ui.setState({ whisperModelPath: '/mine.bin' }));
  expect(hasButton('Download Model')).toBe(true);
  await act(async () =>
    ui.setState({ whisperModelPath: '/small.bin', downloadedWhisperModelPath: '/small.bin' }),
  );
  expect(hasButton('Delete Model')).toBe(true);
});

test('a removed background comes back as it was', async () => {
  const { appearance, ui } = editor.stores;
  // Four different sides that aren't linked, so a frame that came back with one common padding
  // would be noticed.
  const padding = { top: 10, bottom: 20, left: 30, right: 40, linked: false };
  await act(async () => {
    appearance.getState().setPadding(padding);
    ui.getState().setAspectRatio('4:5');
  });
  // The same button works both ways: this click removes the background, and a later one brings
  // back the aspect ratio and padding from before.
  await click('Remove background');
  expect(ui.getState().aspectRatio).toBe('native');
  expect(appearance.getState().padding).toMatchObject({ top: 0, bottom: 0, left: 0, right: 0 });
  // Leaving for another section and returning must not lose what the button remembers.
  await click('Cursor');
  await click('Scene');
  await click('Remove background');
  expect(ui.getState().aspectRatio).toBe('4:5');
  expect(appearance.getState().padding).toEqual(padding);

  // Sides that are joined again get the same padding.
  await click('Advanced');
  // The joined sides get the average: (10 + 20 + 30 + 40) / 4 = 25.
  expect(appearance.getState().padding).toMatchObject({ top: 25, left: 25, linked: true });
  // Those above and below may have more than all together.
  const sides = { top: 250, bottom: 250, left: 90, right: 90, linked: false };
  await act(async () => appearance.getState().setPadding(sides));
  await click('Advanced');
  // The average would be (250 + 250 + 90 + 90) / 4 = 170, but linked padding is held to 100.
  expect(appearance.getState().padding).toMatchObject({ top: 100, left: 100 });
});

test('no document gets the frame of another one', async () => {
  const { appearance, ui } = editor.stores;
  await act(async () => ui.getState().setAspectRatio('4:5'));
  // Makes the editor remember the frame of the first document, '4:5', which must not turn up in
  // the next one.
  await click('Remove background');
  globalThis.quillaryBridge = {};
  // The other document arrives without padding and with the native ratio, so its background
  // already counts as removed and the next click asks for it back.
  const look = { aspectRatio: 'native', padding: 0, shadowIntensity: 0.5 };
  await act(async () => {
    await editor.project.lifecycle.applyLoadedProject(
      { version: 2, videoPath: '/other.mp4', editor: look },
      '/other.quillary',
    );
  });
  // Nothing is remembered for this document: the ratio stays native, and the padding becomes 20
  // instead of coming from the first one.
  await click('Remove background');
  expect(ui.getState().aspectRatio).toBe('native');
  expect(appearance.getState().padding.top).toBe(20);

  await act(async () => appearance.setState({ shadowIntensity: 1 }));
  const reset = findAll('button').filter((button) => button.textContent === 'Reset');
  // Picks the second Reset button in document order, so moving the sections about would make this
  // press another one.
  await act(async () => reset[1]!.click());
  expect(appearance.getState().shadowIntensity).toBe(0.5);
  globalThis.quillaryBridge = undefined;
});

test('an image that is chosen late goes to no other document', async () => {
  const { appearance } = editor.stores;
  // A placeholder until the promise below is made. Its executor runs at once, so choose is the
  // real resolver before anything calls it.
  let choose = (_reply: { success: true; path: string }) => {};
  const picked = new Promise<{ success: true; path: string }>((resolve) => {
    choose = resolve;
  });
  // Reading and keeping the picture would both succeed, so a failing bridge can't be the reason
  // why the wallpaper stays.
  globalThis.quillaryBridge = {
    openImagePicker: () => picked,
    readLocalFile: async () => ({ success: true, data: new Uint8Array([1]) }),
    keepPicture: async () => ({ success: true, path: '/kept.jpg' }),
  };
  onTestFinished(() => {
    globalThis.quillaryBridge = undefined;
  });
  // Starts the upload, which notes the id of the open document and then waits for the picker.
  await click('Upload Custom');
  await act(async () => {
    await editor.project.lifecycle.applyLoadedProject(
      { version: 2, videoPath: '/other.mp4', editor: { wallpaper: '#123456' } },
      '/other.quillary',
    );
  });
  // The answer comes after the other document has been opened. The ids no longer agree, so the
  // upload ends before it hands over the image.
  await act(async () => choose({ success: true, path: '/beach.jpg' }));
  expect(appearance.getState().wallpaper).toBe('#123456');
});

test('what the panel can set is the same after saving and opening', async () => {
  // Taken from the clock unless SEED is set. A failure names its seed, so the same run can be
  // repeated.
  const seed = Number(process.env.SEED ?? Date.now() % 1e6);
  let state = seed;
  // A small generator that depends on the seed alone. The state stays below the modulus, so the
  // result is below 1 and pick never reaches past the end; the products stay small enough to be
  // exact. With 0.6 and four items, pick takes index 2.
  const random = () => {
    state = (state * 16_807 + 1) % 2_147_483_647;
    return state / 2_147_483_647;
  };
  const pick = <Item,>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!;
  const { appearance, timeline, exportSettings, ui } = editor.stores;
  // It has no control and no effect.
  appearance.setState({ zoomInOverlapMs: 0 });
  const done: string[] = [];
  for (let step = 0; step < Number(process.env.STEPS ?? 60); step++) {
    // Steps 0, 6, 12 and so on change the motion preset and the section, so that the walk gets to
    // controls of several sections.
    if (step % 6 === 0) {
      await act(async () => appearance.setState(pickMotionValues(pick(MOTION_PRESETS))));
      await click(pick(['Scene', 'Cursor', 'Webcam', 'Captions']));
    }
    // Drawn afresh at each step, because the previous one may have added or removed controls.
    // Comboboxes are left out.
    const control = pick(findAll('[role=slider], section button:not([role=combobox])'));
    // Drawn even when the control turns out to be a button that needs no key, so each step uses up
    // the same count of random numbers here.
    const key = pick(['Home', 'End', 'PageUp', 'ArrowLeft']);
    await act(async () => {
      if (control.role === 'slider') {
        control.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
      } else control.click();
    });
    done.push(control.ariaLabel ?? control.textContent ?? '');
    // The aspect ratio is added by hand, since it is kept in the ui store and the three spread
    // stores come without it.
    const edit = buildPersistedEditorState({
      ...appearance.getState(),
      ...timeline.getState(),
      ...exportSettings.getState(),
      aspectRatio: ui.getState().aspectRatio,
    });
    const message = `seed ${seed}, after ${done.slice(-5).join(', ')}`;
    // The trip through JSON does what a saved file would do, such as dropping undefined fields.
    // toMatchObject lets the normalised state have further fields, but what was saved must come
    // back unchanged.
    expect(normalizeEditorState(JSON.parse(JSON.stringify(edit))), message).toMatchObject(edit);
  }
});
