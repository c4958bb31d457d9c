import { execFileSync } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { type Dialogs, standInForDialogs } from './tools/dialogs';
import { makeTake } from './tools/makeTake';
import { openForFile } from './tools/openForFile';
import { eventually, Program } from './tools/program';

let folder: string;
let dialogs: Dialogs;
let program: Program;
let editor: Page;

openForFile(
  async () => {
    folder = await mkdtemp(join(tmpdir(), 'quillary-editor-'));
    const recording = join(folder, 'take.mp4');
    // Browsers can't start at most of the key pictures that such a film lists.
    const pictures = 'open-gop=1:keyint=60:bframes=3:b-adapt=0:ref=4';
    // The length of 12 is what the tests read as 0:12 and use as the limit for skipping.
    makeTake(recording, 12, '-preset', 'veryfast', '-x264-params', pictures);
    dialogs = await standInForDialogs();
    program = await Program.start({
      ...dialogs.env,
      QUILLARY_DEV_OPEN_RECORDING_INPUT: recording,
    });
    editor = await program.openPage('editor');
  },
  async () => {
    // With unsaved changes the program asks before it closes, so the answer is laid ready before
    // it is stopped. The optional calls let the clean-up run when the set-up failed before there
    // were dialogs or a program.
    await dialogs?.answerNext('Discard & Close');
    await program?.stop();
    await dialogs?.remove();
    await rm(folder, { recursive: true, force: true });
  },
  { isStory: true },
);

/**
 * Playwright compares a string as a whole here, but ignores exact for a regular expression, so a
 * pattern can find the button for renaming whatever the project is called.
 */
const button = (name: string | RegExp) => editor.getByRole('button', { name, exact: true });
/**
 * Gives the seconds of the first time in the text and drops the minutes: 0:07 becomes 7, but 1:07
 * would too. That is enough for a film of 12 seconds. Without a time the result is NaN, which
 * fails each comparison, so a waiting test keeps trying.
 */
const playhead = async () => {
  const text = await editor.locator('[data-editor-playback]').innerText();
  return Number(text.match(/\d+:(\d+)/)?.[1]);
};
/**
 * Splitting gives one part more than there are questions, so no question counts as 1. The number
 * is fit only for comparing before and after.
 */
const countQuestions = async () => (await dialogs.asked()).split('You have unsaved changes').length;
/**
 * Counting doesn't wait for the mark to appear or go, so callers poll this with eventually.
 */
const isUnsaved = async () => (await editor.locator('[data-unsaved]').count()) > 0;
const projectName = (name: string) => button(`Rename project: ${name}.quillary`);
const chooseShape = async (from: string, to: string) => {
  await button(from).click();
  await editor.getByRole('menuitem', { name: to, exact: true }).click();
};

test('a recording opens, plays and is skipped through', async () => {
  await button('Play').waitFor();
  await editor.locator('[data-editor-playback]').getByText('0:12').waitFor();
  await editor.keyboard.press('Space');
  await eventually('the playhead to move', async () => (await playhead()) >= 1);
  await editor.keyboard.press('Space');
  // The film must have stopped before the playhead is read, or playing on could pass for a skip.
  await button('Play').waitFor();

  const before = await playhead();
  await button('Skip Forward').click();
  // A skip is 5 seconds but ends with the film: from 2 the playhead must reach 7, from 9 it must
  // reach 12.
  const isThere = async () => (await playhead()) >= Math.min(12, before + 5);
  await eventually('the skip', isThere);
  // The browser may notice only now that it can't start there.
  await sleep(500);
  expect(await isThere()).toBe(true);
});

test('an annotation that is pressed in the picture goes with the Delete key, and no other', async () => {
  const annotations = editor.locator('[data-annotation]');
  const selected = () => editor.locator('[data-variant=annotation][data-selected]').innerText();
  for (const name of ['One', 'Two']) {
    await editor.keyboard.press('a');
    await editor.keyboard.type(name);
    await editor.keyboard.press('Escape');
    // Only the first annotation is dragged away. The box below is asked of a locator that must
    // match one element, which no longer holds once the second is there.
    if (name === 'Two') continue;
    const { x, y } = (await annotations.boundingBox())!;
    await editor.mouse.move(x + 20, y + 20);
    await editor.mouse.down();
    await editor.mouse.move(x - 250, y - 200, { steps: 3 });
    await editor.mouse.up();
    // The mouse takes hold 20 inside the corner and lets go 250 to the left of it, so the
    // annotation moves by 20 + 250 = 270.
    expect((await annotations.boundingBox())!.x).toBeCloseTo(x - 270, 0);
  }
  // It is selected, so that the frame to move it by lies over it.
  const second = annotations.nth(1);
  await second.click({ force: true });
  expect(await selected()).toContain('Two');
  await second.dblclick({ force: true });
  await editor.keyboard.type('New');
  await editor.keyboard.press('Escape');
  expect(await selected()).toContain('New');
  // The number is both the index of the annotation to delete and the count that must remain:
  // pressing index 1 of two leaves 1, then pressing index 0 leaves 0.
  for (const left of [1, 0]) {
    // The button that was pressed has the focus, and the key is meant for the annotation.
    await annotations.nth(left).click({ force: true });
    await button('Toggle bold').click();
    await editor.keyboard.press('Delete');
    await eventually('the annotation to go', async () => (await annotations.count()) === left);
  }
});

test('Escape takes back a drag of the crop, and closes the dialog only after it', async () => {
  await button('Crop Video').click();
  const edge = editor.getByRole('dialog').getByRole('slider', { name: 'Top' });
  const cropped = () => edge.getAttribute('aria-valuetext');
  await edge.hover();
  await editor.mouse.down();
  await editor.mouse.move(640, 300, { steps: 3 });
  await eventually('the crop', async () => (await cropped()) !== '0%');
  await editor.keyboard.press('Escape');
  // The mouse button is still down, so a drag that Escape had not ended would crop again with this
  // move.
  await editor.mouse.move(640, 350, { steps: 3 });
  await editor.mouse.up();
  expect(await cropped()).toBe('0%');
  await editor.keyboard.press('Escape');
  await edge.waitFor({ state: 'detached' });
});

test('a long dialog scrolls in a low window, and its buttons stay', async () => {
  const page = await program.connect('editor');
  // A scale factor of 0 keeps the screen's own, so only the size of the window changes.
  const lowWindow = { width: 1024, height: 560, deviceScaleFactor: 0, mobile: false };
  await page.send('Emulation.setDeviceMetricsOverride', lowWindow);
  await button('Settings').click();
  await button('Customize').click();
  await button('Customize').last().click();
  const save = editor.getByRole('dialog').getByRole('button', { name: 'Save' });
  await eventually('the button in the window', async () => {
    const { y, height } = (await save.boundingBox())!;
    // The lower edge of the button must lie above 560, the height of the low window.
    return y + height < lowWindow.height;
  });
  await save.click();
  await save.waitFor({ state: 'detached' });
  await editor.keyboard.press('Escape');
  await editor.getByRole('dialog').waitFor({ state: 'detached' });
  // The later tests use the same window, so it gets its size back.
  await page.send('Emulation.clearDeviceMetricsOverride');
  page.close();
});

test('the window with an unsaved change stays when its question is dismissed', async () => {
  // This makes the project unsaved, and the 1:1 shape stays for the tests that follow.
  await chooseShape('16:9', '1:1');
  await eventually('the mark of unsaved changes', isUnsaved);
  await dialogs.answerNext('Cancel');
  // This asks the window manager to close the window politely, as its close button would, so the
  // program can still ask its question.
  execFileSync('wmctrl', ['-c', 'Quillary Editor']);
  await eventually('the question', async () =>
    (await dialogs.asked()).includes('You have unsaved changes'),
  );
  await button('1:1').waitFor();
});

test('the list of projects stays under a question, and goes with a press on a clip', async () => {
  const list = editor.getByRole('dialog', { name: 'Projects' });
  await button('Open projects').click();
  // The first round dismisses the question itself with Escape. The second presses Save project,
  // waits for the question to go and dismisses what is open then. After both, the focus must be
  // back on a button in the list.
  for (const answer of [null, 'Save project']) {
    await list.getByRole('button', { name: 'Import' }).click();
    await button('Discard changes').waitFor();
    if (answer) {
      await button(answer).click();
      await button('Discard changes').waitFor({ state: 'detached' });
    }
    await editor.keyboard.press('Escape');
    await editor.locator('[data-modal]').first().waitFor({ state: 'detached' });
    await list.locator('button:focus').waitFor();
  }
  // The playhead may lie over the middle.
  await editor.locator('[data-variant=clip]').click({ position: { x: 40, y: 10 } });
  await list.waitFor({ state: 'detached' });
});

test('a signal to end asks about an unsaved change again when the first was refused', async () => {
  const pid = Number(program.processes().at(-1));
  for (const _ of ['first', 'second']) {
    // Earlier questions stay in the count, so each round compares with the number just before its
    // own signal.
    const before = await countQuestions();
    process.kill(pid, 'SIGTERM');
    await eventually('the question', async () => (await countQuestions()) > before);
    // A signal that comes before the answer ends the program.
    await sleep(500);
  }
  await button('1:1').waitFor();
});

test('the edit is saved under a name, renamed and opened again', async () => {
  const field = editor.getByLabel('Project name');
  await button(/^Rename project/).click();
  await editor.keyboard.type('First');
  await editor.keyboard.press('Control+s');
  await editor.getByRole('dialog').waitFor();
  await editor.keyboard.press('Enter');
  await projectName('First').waitFor();
  await eventually('the end of the mark', async () => !(await isUnsaved()));

  await button(/^Rename project/).click();
  // Common file systems allow 255 bytes for a file name, so 300 letters make the saving fail.
  await field.fill('x'.repeat(300));
  await field.press('Enter');
  await editor.getByText('Failed to save project file').waitFor();
  // The name that was refused is selected, to be typed anew.
  await eventually('the selected name', () =>
    field.evaluate((input: HTMLInputElement) => input.selectionStart !== input.selectionEnd),
  );
  await editor.keyboard.type('Sec');
  // The shortcut comes in the middle of the name. If saving took the focus or ended the renaming,
  // the last three letters would be lost and the name would not be Second.
  await editor.keyboard.press('Control+s');
  await editor.keyboard.type('ond');
  await editor.keyboard.press('Enter');
  await projectName('Second').waitFor();
  await editor.locator('[aria-label^="Rename project"]:focus').waitFor();

  await button('Open projects').click();
  await button(/Second/)
    .last()
    .click();
  await editor.getByText('Project loaded from').waitFor();
  await button('1:1').waitFor();
});

test('all that is typed into a new annotation stays there, whatever else goes on', async () => {
  const typed = () => editor.getByRole('textbox', { name: 'Text Content' }).inputValue();
  await button('Crop Video').click();
  await editor.getByRole('dialog').waitFor();
  await editor.keyboard.press('Escape');
  // The dialog is still closing, and had the focus.
  await editor.keyboard.type('aHello lake');
  await editor.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await typed()).toBe('Hello lake');
  await editor.keyboard.press('Escape');
  await editor.keyboard.press('Delete');

  await editor.keyboard.press('Space');
  await button('Pause').waitFor();
  // On a busy machine the film plays on before the key is heard.
  const busy = editor.evaluate(() => {
    // The loop holds the page's thread for 1.5 seconds. The promise is awaited only after the keys
    // are sent, so they meet a page that can't answer yet.
    const endMs = performance.now() + 1500;
    while (performance.now() < endMs);
  });
  // Held for longer than a moment, the key that adds the annotation would also write into it.
  for (const _ of ['press', 'repeat', 'repeat']) await editor.keyboard.down('a');
  await editor.keyboard.up('a');
  await busy;
  await editor.keyboard.type('a ', { delay: 120 });
  // At once, since the browser begins a new step for undoing when a notice goes.
  await editor.keyboard.type('big');
  await editor.keyboard.press('Control+z');
  // One step back takes all of big, and leaves the letter and the space typed before it.
  expect(await typed()).toBe('a ');
  await editor.keyboard.type('zoo', { delay: 120 });
  // Saving must leave the focus in the text, or the words typed next would be taken as shortcuts.
  await editor.keyboard.press('Control+s');
  await editor.keyboard.type(' can cost', { delay: 120 });
  expect(await typed()).toBe('a zoo can cost');
  // The dialog is still closing when it is opened again.
  for (const isDismissed of [true, false]) {
    await editor.keyboard.press('Control+Shift+s');
    // A dialog that is closing is still in the page, so the state is needed to tell that it has
    // opened again.
    await editor.locator('[data-modal][data-state=open]').waitFor();
    if (isDismissed) await editor.keyboard.press('Escape');
  }
  await editor.keyboard.type('Zoo');
  await editor.keyboard.press('Enter');
  await projectName('Zoo').waitFor();
  await eventually('the text to go on', async () => {
    // Until the copy is saved, this would add a zoom behind the dialog.
    await editor.keyboard.type('z');
    // A z that is swallowed leaves the text as it was, and the next try types another. The first
    // that arrives ends the waiting, with exactly one z at the end.
    return (await typed()) === 'a zoo can costz';
  });
  await editor.keyboard.press('Escape');
  await editor.keyboard.press('Delete');
});

test('a caption is typed on where it was when the project was saved, and not lost when it is closed', async () => {
  // The text to wait for has no space at its end, although one was typed.
  const typeAndSave = async (text: string, saved: string) => {
    await editor.keyboard.type(text);
    await editor.keyboard.press('Control+s');
    await editor.locator('[data-variant=caption]').getByText(saved).waitFor();
  };
  // The first round leaves an empty caption with Escape, which must remove it. The second stops
  // with the field focused, ready for the typing below.
  for (const isWanted of [false, true]) {
    await button('Captions').click();
    await button('Add caption').click();
    await editor.locator('textarea:focus').waitFor();
    if (isWanted) continue;
    await editor.keyboard.press('Escape');
    await editor.locator('[data-variant=caption]').waitFor({ state: 'detached' });
  }
  await typeAndSave('you ', 'you');
  await editor.keyboard.type('can');
  await editor.keyboard.press('Enter');
  const caption = editor.locator('[data-caption]');
  await caption.click();
  // The space at the end must outlast the saving: if the field were trimmed, the next words would
  // give "zoomand cut".
  await typeAndSave(' zoom ', 'you can zoom');
  await editor.keyboard.type('and cut');
  await editor.keyboard.press('Enter');
  await caption.getByText('you can zoom and cut').waitFor();

  // The browser would go on undoing in the field before.
  const isNameFocused = await button(/^Rename project/).evaluate(async (name: HTMLElement) => {
    name.click();
    // Keys come before the next picture when the machine is busy.
    await Promise.resolve();
    return document.activeElement instanceof HTMLInputElement;
  });
  expect(isNameFocused).toBe(true);
  await editor.keyboard.type('x');
  // One letter was typed but three steps are undone. Those left over must neither leave the name's
  // field nor reach the caption, which is checked after Escape.
  for (let step = 0; step < 3; step++) await editor.keyboard.press('Control+z');
  await editor.locator('input[aria-label]:focus').waitFor();
  await editor.keyboard.press('Escape');
  await caption.getByText('you can zoom and cut').waitFor();

  // The mark must be gone first, so that the question below can come only from the word typed
  // after it, which is still in the open field.
  await eventually('the end of the mark', async () => !(await isUnsaved()));
  await caption.click();
  await editor.keyboard.type(' now');
  const before = await countQuestions();
  await dialogs.answerNext('Cancel');
  await editor.keyboard.press('Control+q');
  await eventually('the question', async () => (await countQuestions()) > before);
  await editor.keyboard.press('Escape');
});

test('the export menu tells how large each video becomes', async () => {
  await button('Export').click();
  // The equal sides come from the 1:1 shape of the project that the tests before have left open.
  await editor.getByText('360 x 360').waitFor();
  await editor.getByRole('radio', { name: 'GIF' }).click();
  await button('Export GIF').waitFor();
});
