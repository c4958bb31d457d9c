/*
 * Drives the home window's menu by key presses and reads the effect from its page. The setup opens
 * that window, adds a text field and presses Shift until the page hears a key, because the tests
 * below send theirs once and would wait in vain for a lost one. The second test closes the window,
 * so it has to stay last.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { openForFile } from './tools/openForFile';
import { desktopWindows, eventually, Program } from './tools/program';

let program: Program;
// Another test's dialog may still be there.
const findHome = () =>
  desktopWindows().find(({ hasFrame, title }) => hasFrame && title === 'Quillary');
const press = (...keys: string[]) => execFileSync('xdotool', ['key', '--delay', '40', ...keys]);
const inHome = <T>(code: string) => program.inPage<T>('home', code);

openForFile(
  async () => {
    program = await Program.start();
    // It takes the keys once it is there.
    await eventually('the launch bar', () => desktopWindows().some(({ isFocused }) => isFocused));
    await program.inPage('hud-overlay', 'quillaryBridge.quillary.openHome()');
    await eventually(
      'the home page',
      async () => findHome()?.isFocused && (await inHome(`document.readyState === 'complete'`)),
    );
    await inHome(`
    document.body.insertAdjacentHTML('beforeend', '<input id="field" value="some text">');
    field.focus();
    addEventListener('keydown', () => { globalThis.takesKeys = true; }, { once: true });
  `);
    // The browser drops those that come as soon as a window has appeared.
    await eventually('the first key', () => {
      press('Shift_L');
      return inHome('globalThis.takesKeys');
    });
  },
  () => program.stop(),
);

test('Alt shows the menu, and its items act on the text that had the cursor', async () => {
  // Edit, then its last item.
  press('Alt_L', 'Right', 'Return', 'Up', 'Return');
  // `some text` has nine characters, so a length of nine means that all of it is selected.
  await eventually('the selection', () =>
    inHome('field.selectionEnd - field.selectionStart === 9'),
  );
  // The letter replaces the selection, which shows that the field has the cursor back after the
  // menu closed.
  press('Alt_L', 'Escape', 'x');
  await eventually('the typed letter', () => inHome(`field.value === 'x'`));
});

test('the page comes before the menu’s keys', async () => {
  // Takes the first w and lets the second one through to the menu.
  await inHome(`
    addEventListener('keydown', (event) => {
      if (event.key === 'w' && !globalThis.hasTaken) {
        globalThis.hasTaken = true;
        event.preventDefault();
      }
    });
  `);
  press('ctrl+w');
  await eventually('the page', () => inHome('globalThis.hasTaken'));
  // Gives a window that closes by mistake the time to vanish.
  await inHome('new Promise((resolve) => setTimeout(resolve, 200))');
  expect(findHome()).toBeDefined();
  press('ctrl+w');
  await eventually('the end of the window', () => !findHome());
});
