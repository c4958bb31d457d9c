// @vitest-environment jsdom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { AppRoot } from './AppRoot';
import { I18nProvider } from './locales/i18n';

vi.mock('./HudWindow/HudWindow', () => ({ default: () => 'launch bar' }));
vi.mock('./EditorWindow/EditorWindowRoot', () => ({ default: () => 'editor' }));
vi.mock('./HomeWindow/HomeWindow', () => ({ default: () => 'home' }));

let root: Root;

async function open(query: string) {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // jsdom has no `matchMedia`. An `EventTarget` accepts listeners, and its missing `matches` reads
  // as falsy.
  vi.stubGlobal('matchMedia', () => new EventTarget());
  // Set before rendering, because `AppRoot` reads the address only once, for its initial state.
  window.history.replaceState(null, '', `/${query}`);
  const container = document.body.appendChild(document.createElement('div'));
  root = createRoot(container);
  await act(async () => {
    root.render(
      <I18nProvider>
        <AppRoot />
      </I18nProvider>,
    );
  });
  // `AppRoot` renders nothing until the import has delivered the page, so the first text has to be
  // waited for.
  await vi.waitFor(() => expect(container.textContent).not.toBe(''));
  return container.textContent;
}

afterEach(async () => {
  // Unmounted first, so that the cleanup of effects still finds the bridge and the stubbed
  // globals.
  await act(async () => root.unmount());
  globalThis.quillaryBridge = undefined;
  vi.unstubAllGlobals();
});

// Kinds are matched exactly: `HOME` is no key of the map and gets the splash card, as an address
// without a query does.
test.each([
  { query: '?windowType=editor', shows: 'editor', title: 'Quillary Editor' },
  { query: '?windowType=home', shows: 'home', title: 'Quillary' },
  { query: '?windowType=HOME', shows: 'QuillaryScreen recording and editing', title: 'Quillary' },
  { query: '', shows: 'QuillaryScreen recording and editing', title: 'Quillary' },
])('the address "$query" shows "$shows" with the title $title', async ({ query, shows, title }) => {
  expect(await open(query)).toBe(shows);
  expect(document.title).toBe(title);
});

test('the launch bar lets the mouse and the desktop through, and opens without the program too', async () => {
  const hudOverlaySetIgnoreMouse = vi.fn();
  globalThis.quillaryBridge = { hudOverlaySetIgnoreMouse };
  await open('?windowType=hud-overlay');
  expect(hudOverlaySetIgnoreMouse).toHaveBeenCalledExactlyOnceWith(true);
  expect(document.body.style.background).toBe('transparent');

  // The next `open` overwrites `root`, and `afterEach` unmounts only the last one.
  await act(async () => root.unmount());
  globalThis.quillaryBridge = undefined;
  expect(await open('?windowType=hud-overlay')).toBe('launch bar');
});
