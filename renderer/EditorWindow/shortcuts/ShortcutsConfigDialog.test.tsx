// @vitest-environment jsdom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { IpcResult } from '../../../bridge/records/ipcResult';
import { I18nProvider } from '../../locales/i18n';
import { TooltipProvider } from '../../ui/Tooltip';
import { Toaster } from '../../ui/toasts';
import { KeyboardShortcutsDialog } from './KeyboardShortcutsDialog';
import { ShortcutsConfigDialog } from './ShortcutsConfigDialog';
import { ShortcutsProvider } from './ShortcutsProvider';
import { defaultShortcuts } from './shortcutTables';

let root: Root;
let saved: unknown[];
let saveReply: IpcResult;

beforeEach(async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  Object.assign(globalThis, {
    ResizeObserver: class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  });
  saved = [];
  saveReply = { success: true };
  globalThis.quillaryBridge = {
    getPlatform: async () => 'darwin',
    getShortcuts: async () => ({ addZoom: { key: 'x', alt: true } }),
    async saveShortcuts(shortcuts) {
      saved.push(shortcuts);
      return saveReply;
    },
  };
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () =>
    root.render(
      <I18nProvider>
        <TooltipProvider>
          <ShortcutsProvider>
            <KeyboardShortcutsDialog triggerLabel="Keys" />
            <ShortcutsConfigDialog />
          </ShortcutsProvider>
          <Toaster label="Notifications" closeLabel="Close" />
        </TooltipProvider>
      </I18nProvider>,
    ),
  );
  await click('Keys');
  await click('Customize');
});
afterEach(() => {
  act(() => root.unmount());
  document.body.replaceChildren();
});

function findButton(name: string) {
  const buttons = [...document.querySelectorAll('button')].reverse();
  return buttons.find((button) =>
    [button.ariaLabel, button.getAttribute('aria-label'), button.textContent].includes(name),
  );
}

const click = (name: string) => act(async () => findButton(name)!.click());
const press = (key: string, modifiers: KeyboardEventInit = {}) =>
  act(async () => {
    const event = new KeyboardEvent('keydown', {
      key,
      bubbles: true,
      cancelable: true,
      ...modifiers,
    });
    document.querySelector('[data-modal]:last-of-type')!.dispatchEvent(event);
  });
const text = () => document.body.textContent;

test('an action gets the keys that are pressed, and no one else sees them', async () => {
  const elsewhere = vi.fn();
  document.addEventListener('keydown', elsewhere, true);
  await click('Split Clip: C');
  await press('Shift', { shiftKey: true });
  await press('K', { shiftKey: true, metaKey: true });
  expect(findButton('Split Clip: ⌘ + ⇧ + K')).toBeDefined();
  await click('Split Clip: ⌘ + ⇧ + K');
  await press('Escape');
  document.removeEventListener('keydown', elsewhere, true);
  expect(elsewhere).not.toHaveBeenCalled();

  await click('Save');
  const chosen = {
    ...defaultShortcuts,
    addZoom: { key: 'x', alt: true },
    splitClip: { key: 'k', ctrl: true, shift: true },
  };
  expect(saved).toEqual([chosen]);
  expect(text()).toContain('Keyboard shortcuts saved');
  expect(findButton('Save')).toBeUndefined();
});

test('keys of another action change places only when the user wants it', async () => {
  const askForSpace = async () => {
    await click('Add Keyframe: F');
    await press(' ');
    expect(text()).toContain('Already used by Play / Pause');
  };
  await askForSpace();
  await press('Escape');
  expect(text()).not.toContain('Already used');
  await askForSpace();
  await click('Swap');
  expect(findButton('Add Keyframe: Space')).toBeDefined();
  expect(findButton('Play / Pause: F')).toBeDefined();

  await click('Add Keyframe: Space');
  await press('Backspace');
  expect(text()).toContain('reserved for "Delete Selected (alt)"');
  await click('Reset to defaults');
  expect(findButton('Add Keyframe: F')).toBeDefined();
  await click('Cancel');
  expect(saved).toEqual([]);
  await click('Customize');
  expect(findButton('Add Zoom: ⌥ + X')).toBeDefined();
});

test('a dialog whose keys can’t be saved says so, and stays open when that notice is pressed', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  saveReply = { success: false, error: 'disk' };
  await click('Save');
  expect(text()).toContain('Keyboard shortcuts could not be saved');
  expect(findButton('Save')).toBeDefined();
  const pressOn = (selector: string) =>
    act(async () => {
      const target = document.querySelector(selector)!;
      target.dispatchEvent(new MouseEvent('pointerdown', { bubbles: true }));
      target.dispatchEvent(new MouseEvent('click', { bubbles: true }));
    });
  await pressOn('[data-sonner-toaster]');
  expect(findButton('Save')).toBeDefined();
  await pressOn('body');
  expect(findButton('Save')).toBeUndefined();
});
