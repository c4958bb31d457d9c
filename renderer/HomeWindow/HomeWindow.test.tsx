// @vitest-environment jsdom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AccountState } from '../../bridge/records/cloud';
import type { ProjectLibraryListing } from '../../bridge/records/projects';
import { I18nProvider } from '../locales/i18n';
import HomeWindow from './HomeWindow';

const listProjectFiles = vi.fn<() => Promise<ProjectLibraryListing>>();
const openProjectFileAtPath = vi.fn();
const switchToEditor = vi.fn(async () => {});
let root: Root;

/**
 * The directory and the paths share the prefix '/p/', by which the helpers below find the cards.
 */
const listing = (...names: string[]): ProjectLibraryListing => ({
  success: true,
  projectsDir: '/p',
  entries: names.map((name) => ({
    path: `/p/${name}`,
    name,
    updatedAt: 1,
    thumbnailPath: null,
    isCurrent: false,
    isInProjectsDirectory: true,
  })),
});
/**
 * A card carries its path as its title, so slice(3) turns '/p/a' back into 'a'.
 */
const projects = () => [...document.querySelectorAll('[title^="/p/"]')] as HTMLElement[];
const names = () => projects().map(({ title }) => title.slice(3));
/**
 * Coming back to the window makes the page read its lists again; act waits for what follows from
 * it.
 */
const comeBack = () => act(async () => window.dispatchEvent(new Event('focus')));

async function open() {
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () =>
    root.render(
      <I18nProvider>
        <HomeWindow />
      </I18nProvider>,
    ),
  );
}

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  globalThis.quillaryBridge = { listProjectFiles, openProjectFileAtPath, switchToEditor };
});
// The page is unmounted first, while the bridge and the stubs it may use are still there. The
// address is reset too, or the cloud service of the last test would stay switched on.
afterEach(async () => {
  await act(async () => root.unmount());
  window.history.replaceState(null, '', '?');
  globalThis.quillaryBridge = undefined;
  vi.unstubAllGlobals();
  vi.resetAllMocks();
});

test('the newest projects are shown, and stay when they can’t be read again', async () => {
  listProjectFiles.mockResolvedValueOnce(listing(...'abcdefghij'));
  await open();
  // Ten projects are listed and eight shown, in the order they came. The failed reading after it
  // must leave these eight in place.
  expect(names()).toEqual([...'abcdefgh']);
  listProjectFiles.mockRejectedValueOnce(new Error('No disk'));
  await comeBack();
  expect(names()).toHaveLength(8);
});

test('an answer that comes after a later one is left aside', async () => {
  // Holds the first answer back until the test gives it, so the second reading, set off by the
  // focus, overtakes it.
  let answerLate = (_: ProjectLibraryListing) => {};
  listProjectFiles.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
  await open();
  listProjectFiles.mockResolvedValueOnce(listing('new'));
  await comeBack();
  await act(async () => answerLate(listing('old')));
  expect(names()).toEqual(['new']);
});

test('a project that can’t be opened says why, and the page stays', async () => {
  listProjectFiles.mockResolvedValue(listing('a'));
  openProjectFileAtPath.mockResolvedValue({ success: false, message: 'The video is gone' });
  await open();
  await act(async () => projects()[0]!.click());
  // The message may appear after the click has been dealt with, so it is waited for.
  await vi.waitFor(() => expect(document.body.textContent).toContain('The video is gone'));
  expect(switchToEditor).not.toHaveBeenCalled();
});

test('the videos of the website come and go with the account, and stay when they can’t be read again', async () => {
  // Switches the cloud service on; it has to be in the address before the page is opened.
  window.history.replaceState(null, '', '?cloudService=1');
  listProjectFiles.mockResolvedValue(listing());
  const videos = [{ id: '1', name: 'Tour', sessionId: 's', createdAt: null, updatedAt: null }];
  const listStudioProjects = vi.fn(async (): Promise<object> => ({ ok: true, value: videos }));
  const refused = { ok: false, error: { code: 'INTERNAL', message: 'Out of order' } };
  // Filled once the page subscribes to account changes; the test then signs the user out through
  // it.
  let announce = (_: AccountState) => {};
  const quillary = {
    getAccount: async () => ({ signedIn: true, userId: 'u' }),
    // The wallet is refused throughout, which must not keep the videos or the greeting from
    // showing.
    getWallet: async () => refused,
    getProfile: async () => ({ ok: true, value: { name: 'Ann Lee', email: null } }),
    onAccountChanged: (listener: typeof announce) => {
      announce = listener;
      return () => {};
    },
    listStudioProjects,
  };
  globalThis.quillaryBridge = { listProjectFiles, quillary: quillary as never };
  await open();
  const text = () => document.body.textContent;
  // The time of day depends on the clock, so any word will do. Of 'Ann Lee' the first name is
  // used.
  expect(text()).toMatch(/Good \w+, Ann.*Your Quillary videos.*Tour/);
  // Refuses a single reading: the note about it appears, and the videos read before stay.
  listStudioProjects.mockResolvedValueOnce(refused);
  await comeBack();
  expect(text()).toMatch(/Couldn't refresh.*Tour/);
  // Signing out must take the videos away at once, unlike a failed reading.
  await act(async () => announce({ signedIn: false, userId: null }));
  expect(text()).toContain('Sign in to see your Quillary videos');
  expect(text()).not.toContain('Tour');
});
