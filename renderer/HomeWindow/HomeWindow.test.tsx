// @vitest-environment jsdom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ProjectLibraryListing } from '../../bridge/records/projects';
import { I18nProvider } from '../locales/i18n';
import HomeWindow from './HomeWindow';

const listProjectFiles = vi.fn<() => Promise<ProjectLibraryListing>>();
const openProjectFileAtPath = vi.fn();
const switchToEditor = vi.fn(async () => {});
let root: Root;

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
const projects = () => [...document.querySelectorAll('[title^="/p/"]')] as HTMLElement[];
const names = () => projects().map(({ title }) => title.slice(3));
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
afterEach(async () => {
  await act(async () => root.unmount());
  globalThis.quillaryBridge = undefined;
  vi.unstubAllGlobals();
  vi.resetAllMocks();
});

test('the newest projects are shown, and stay when they can’t be read again', async () => {
  listProjectFiles.mockResolvedValueOnce(listing(...'abcdefghij'));
  await open();
  expect(names()).toEqual([...'abcdefgh']);
  listProjectFiles.mockRejectedValueOnce(new Error('No disk'));
  await comeBack();
  expect(names()).toHaveLength(8);
});

test('an answer that comes after a later one is left aside', async () => {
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
  await vi.waitFor(() => expect(document.body.textContent).toContain('The video is gone'));
  expect(switchToEditor).not.toHaveBeenCalled();
});
