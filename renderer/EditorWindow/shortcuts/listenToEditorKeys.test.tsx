// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { Button } from '../../ui/Button';
import { Choice, ChoiceGroup } from '../../ui/ChoiceGroup';
import { Dialog } from '../../ui/Dialog';
import { DropdownMenu, MenuItem } from '../../ui/DropdownMenu';
import { Popover } from '../../ui/Popover';
import { Select } from '../../ui/Select';
import { SliderField } from '../../ui/SliderField';
import { Switch } from '../../ui/Switch';
import { TextArea, TextField } from '../../ui/TextField';
import type { TimelineControls } from '../document/windowParts';
import { listenToEditorKeys } from './listenToEditorKeys';
import { defaultShortcuts } from './shortcutTables';

/**
 * Also the first value of stop, so that afterEach can call it before any listen has run.
 */
const ignore = () => {};

/**
 * The places that OWNERS names, found later by label or text. Bare elements carry just the role or
 * attribute that the selectors in KEPT look for. The modal dialog stays closed unless isAsking,
 * since an open one keeps every key from the editor.
 */
function Page({ isAsking = false }) {
  return (
    <>
      <Button>button</Button>
      <Switch label="switch" checked onChange={ignore} />
      <ChoiceGroup label="speeds" value="1" onChange={ignore}>
        <Choice value="1">choice</Choice>
      </ChoiceGroup>
      <Select label="list" value="a" options={[{ value: 'a', label: 'a' }]} onChange={ignore} />
      <SliderField label="slider" value={1} onChange={ignore} />
      <input type="range" aria-label="volume" />
      <div role="slider" aria-label="grip" aria-valuenow={1} tabIndex={0} />
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: as the browser does it with what scrolls */}
      <section aria-label="scrolled" tabIndex={0} />
      <section data-timeline tabIndex={-1} aria-label="timeline">
        <div role="slider" aria-label="playhead" aria-valuenow={1} tabIndex={0} />
      </section>
      <div role="dialog" aria-label="panel" tabIndex={-1} />
      <div role="dialog" data-state="closed">
        <input aria-label="closing" />
      </div>
      <TextField aria-label="field" value="" onChange={ignore} />
      <TextArea aria-label="new text" data-awaits-text="" value="" onChange={ignore} />
      <Popover open trigger={<button type="button">opened</button>}>
        <button type="button">in popover</button>
      </Popover>
      <DropdownMenu open trigger={<button type="button">menu</button>}>
        <MenuItem onSelect={ignore}>entry</MenuItem>
      </DropdownMenu>
      <Dialog open={isAsking} onOpenChange={ignore} title="" footer={<Button>in dialog</Button>} />
    </>
  );
}

/**
 * The order makes the columns of OWNERS: undo, z, Space, ArrowRight; End, Delete, Ctrl+D, Ctrl+A;
 * Tab, Enter, Escape. Another key here needs another column there.
 */
const KEYS: readonly KeyboardEventInit[] = [
  { key: 'z', ctrlKey: true },
  { key: 'z' },
  { key: ' ' },
  { key: 'ArrowRight' },
  { key: 'End' },
  { key: 'Delete' },
  { key: 'd', ctrlKey: true },
  { key: 'a', ctrlKey: true },
  { key: 'Tab' },
  { key: 'Enter' },
  { key: 'Escape' },
];

/**
 * Who gets the keys above: the edit or the timeline (#), or what has the focus (-). First where the focus was
 * brought with the mouse, then with Tab.
 */
const OWNERS = `
nothing     #### #### ---   #### #### ---
button      #### #### ---   ##-- ---- ---
switch      #### #### ---   ##-- ---- ---
choice      #### #### ---   ##-- ---- ---
list        #### #### ---   #--- ---- ---
slider      ###- -### ---   ###- ---- ---
volume      ###- -### ---   ###- ---- ---
grip        ###- -### ---   ###- ---- ---
scrolled    #### #### ---   ###- ---- ---
timeline    #### #### #--   #### #### #--
playhead    #### #### #--   #### #### #--
field       ---- ---- ---   ---- ---- ---
new text    #--- ---- ---   #--- ---- ---
in popover  #--- ---- ---   #--- ---- ---
panel       #--- ---- ---   #--- ---- ---
closing     #### #### ---   #### #### ---
entry       #--- ---- ---   #--- ---- ---
menu bar    ---- ---- ---   ---- ---- ---`;

const done: string[] = [];
const root = createRoot(document.body.appendChild(document.createElement('div')));
let stop = ignore;

// jsdom has no ResizeObserver, and components that use one need it when they are mounted, so the
// globals come before the render.
beforeAll(async () => {
  Object.assign(globalThis, {
    IS_REACT_ACT_ENVIRONMENT: true,
    ResizeObserver: class {
      observe = ignore;
      unobserve = ignore;
      disconnect = ignore;
    },
  });
  await act(async () => root.render(<Page />));
  // Put beside the body, not into it, so that it matches ":root > div" and keeps all keys.
  const menuBar = document.documentElement.appendChild(document.createElement('div'));
  menuBar.ariaLabel = 'menu bar';
  // The tests send events outside act, where React would warn about state changes while this flag
  // is on.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });
});
// The listeners sit on the window, so those of one test would also act on the keys of the next.
afterEach(() => stop());

/**
 * Listens with the default keys and handlers that only note their name in done. The timeline has
 * just the parts that these keys reach, hence the cast.
 */
function listen({ isMac = false } = {}) {
  const note = (name: string) => () => void done.push(name);
  const timeline = { addZoom: note('zoom'), deleteSelected: note('delete'), focus: ignore };
  // Takes the arrows, End, Tab and Ctrl+A for the timeline and answers false to others, such as
  // Enter. push returns the new length, so a noted key gives true.
  const handleKey = ({ key }: KeyboardEvent) =>
    /^(Arrow|End|Tab|a)/.test(key) && done.push(key) > 0;
  stop = listenToEditorKeys({
    isMac,
    shortcuts: defaultShortcuts,
    history: { handleUndo: note('undo'), handleRedo: note('redo') },
    playback: { togglePlayPause: note('play') },
    findTimeline: () => ({ ...timeline, handleKey }) as unknown as TimelineControls,
  });
}

/**
 * A label goes before the text, and the first match in document order counts.
 */
function find(name: string): Element {
  if (name === 'nothing') return document.body;
  const elements = [...document.querySelectorAll('button, [role=menuitem], [aria-label]')];
  return elements.find((e) => (e.getAttribute('aria-label') ?? e.textContent) === name)!;
}

/** What the editor does with the key; undefined when it stays with what has the focus. */
function press(target: Element, init: KeyboardEventInit) {
  done.length = 0;
  const event = new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init });
  target.dispatchEvent(event);
  return done[0];
}

test('each key goes to what has the focus, to the timeline or to the edit', () => {
  listen();
  // First the mouse, then Tab: pointerdown clears cameWithTab, and a Tab press sets it even though
  // the body keeps that key.
  const ways = [
    () => document.body.dispatchEvent(new Event('pointerdown', { bubbles: true })),
    () => press(document.body, { key: 'Tab' }),
  ];
  const listOwners = (place: Element, come: () => unknown) =>
    KEYS.map((key) => {
      // Done again for each key, because the Tab in KEYS sets cameWithTab itself and could change
      // the answers for Enter and Escape after it.
      come();
      return press(place, key) ? '#' : '-';
    })
      .join('')
      .replace(/(.{4})(.{4})/, '$1 $2 ');
  // A name fills 12 characters with its spaces, so each line is rebuilt with its padding and the
  // table compares as one text. In the button row, Space gives # after the mouse and - after Tab.
  const found = OWNERS.trim()
    .split('\n')
    .map((line) => line.slice(0, 12))
    .map((name) => name + ways.map((come) => listOwners(find(name.trim()), come)).join('   '));
  expect(`\n${found.join('\n')}`).toBe(OWNERS);
});

// Undefined means that the editor did nothing: Ctrl+Y redoes only off macOS, and with Alt held
// Ctrl+Z is neither step.
test.each([
  [false, { key: 'z', ctrlKey: true }, 'undo'],
  [false, { key: 'Z', ctrlKey: true, shiftKey: true }, 'redo'],
  [false, { key: 'y', ctrlKey: true }, 'redo'],
  [true, { key: 'y', ctrlKey: true }, undefined],
  [true, { key: 'z', metaKey: true }, 'undo'],
  [false, { key: 'z', ctrlKey: true, altKey: true }, undefined],
])('on macOS: %s, %j means %s', (isMac, init, meaning) => {
  listen({ isMac });
  expect(press(document.body, init)).toBe(meaning);
});

test('undoing goes on past a field that has got the focus by itself, until something is typed', () => {
  listen();
  const field = find('new text');
  const undo = { key: 'z', ctrlKey: true };
  const type = (kind: string) => field.dispatchEvent(new Event(kind, { bubbles: true }));
  expect(press(field, undo)).toBe('undo');
  type('beforeinput');
  // beforeinput has set data-typed, so the row for text fields now applies, which keeps undo as
  // well.
  expect(press(field, undo)).toBeUndefined();
  // Saving takes the focus for a moment.
  type('focusin');
  expect(press(field, undo)).toBeUndefined();
  find('button').dispatchEvent(new Event('focusin', { bubbles: true }));
  expect(press(field, undo)).toBe('undo');
});

test('a held key runs its command once, and writes nothing into the field that has come up', () => {
  listen();
  const { body } = document;
  const hold = { key: 'z', repeat: true };
  expect([press(body, { key: 'z' }), press(body, hold)]).toEqual(['zoom', undefined]);
  // dispatchEvent gives false once preventDefault was called; true means that the browser would go
  // on to write or press.
  const isWritten = (name: string, init: KeyboardEventInit) =>
    find(name).dispatchEvent(
      new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init }),
    );
  // z went down on the body, so its repeat in the field is overdone. A fresh press in the field
  // itself may be held there.
  expect(isWritten('field', hold)).toBe(false);
  expect(isWritten('field', { key: 'z' }) && isWritten('field', hold)).toBe(true);
  // Enter presses a button again and again.
  for (const name of ['new text', 'button']) {
    isWritten(name, { key: 'Enter' });
    expect(isWritten(name, { key: 'Enter', repeat: true })).toBe(name === 'new text');
  }
});

test('nothing behind an open dialog takes a key, wherever the focus is', async () => {
  listen();
  // The dialog stays open afterwards and keeps all keys, so a test that follows would have to
  // render the page without it first.
  await act(async () => root.render(<Page isAsking />));
  const taken = ['in dialog', 'closing', 'timeline', 'nothing'].flatMap((name) =>
    KEYS.map((key) => press(find(name), key)).filter(Boolean),
  );
  expect(taken).toEqual([]);
});
