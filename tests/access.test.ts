import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import axe from 'axe-core';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { makeTake } from './tools/makeTake';
import { openForFile } from './tools/openForFile';
import { eventually, Program } from './tools/program';

let folder: string;
let output: string;
let program: Program;
let editor: Page;

openForFile(
  async () => {
    folder = await mkdtemp(join(tmpdir(), 'quillary-access-'));
    const recording = join(folder, 'take.mp4');
    makeTake(recording, 3);
    output = join(folder, 'out.mp4');
    // Saves where it is told to, and discards what is unsaved.
    const dialog = `#!/bin/sh\ncase "$*" in *--save*) echo '${output}';; *) echo 'Discard & Close'; exit 1;; esac`;
    await writeFile(join(folder, 'zenity'), dialog, { mode: 0o755 });
    program = await Program.start({
      PATH: `${folder}:${process.env.PATH}`,
      QUILLARY_DEV_OPEN_RECORDING_INPUT: recording,
    });
    editor = await program.openPage('editor');
    await editor.locator('[data-variant=clip]').waitFor({ timeout: 30_000 });
  },
  async () => {
    await program?.stop();
    await rm(folder, { recursive: true, force: true });
  },
);

test('a film is captioned, cut and exported with the keyboard alone', async () => {
  const { keyboard } = editor;
  const focusedName = () =>
    editor.evaluate(() => {
      const { activeElement } = document;
      return activeElement?.getAttribute('aria-label') ?? activeElement?.textContent;
    });
  const goTo = async (name: string, key = 'Tab') => {
    for (let presses = 0; presses < 80; presses++) {
      await keyboard.press(key);
      if ((await focusedName()) === name) return;
    }
    throw new Error(`${name} can't be reached with ${key}`);
  };
  const told = editor.locator('[data-timeline] [role=status]');

  await goTo('Captions');
  await keyboard.press('Space');
  await goTo('Add caption');
  await keyboard.press('Enter');
  await editor.locator('textarea:focus').waitFor();
  await keyboard.type('Hello');
  await keyboard.press('Enter');

  await editor.locator('[data-timeline]:focus').waitFor();
  await keyboard.press('Shift+ArrowRight');
  await editor.locator('[data-playhead][aria-valuenow="1000"]').waitFor();
  await keyboard.press('c');
  await keyboard.press('ArrowUp');
  await told.getByText('Clip 1, 0.0s – 1.0s').waitFor();
  await keyboard.press('ArrowDown');
  await goTo('Delete Clip', 'Shift+Tab');
  await keyboard.press('Enter');
  await eventually(
    'the cut',
    async () => (await editor.getByRole('option', { name: /^Clip/ }).count()) === 1,
  );

  await goTo('Export');
  await keyboard.press('Enter');
  await goTo('Export Video');
  await keyboard.press('Enter');
  // The menu closes with its own report; this one stays, and is read out.
  const announced = editor.locator('[aria-live=polite]');
  await announced.getByText('Exported successfully').waitFor({ timeout: 90_000 });
  expect(existsSync(output)).toBe(true);
  const probe = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', output];
  expect(Number(execFileSync('ffprobe', probe, { encoding: 'utf8' }))).toBeCloseTo(1, 1);
});

/** What breaks the guidelines at level AA, in both themes. */
async function findFaults(page: Page, place: string): Promise<string[]> {
  const violations = await page.evaluate(async () => {
    const { axe: checker } = globalThis as unknown as { axe: typeof axe };
    // People who control the computer by voice say the text that stands on a button.
    checker.configure({ rules: [{ id: 'label-content-name-mismatch', selector: 'button' }] });
    const inThisTheme = await checker.run({
      resultTypes: ['violations'],
      runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'],
      rules: {
        'aria-dialog-name': { enabled: true },
        'label-content-name-mismatch': { enabled: true },
      },
    });
    document.documentElement.classList.toggle('dark');
    const inTheOther = await checker.run({
      resultTypes: ['violations'],
      runOnly: { type: 'rule', values: ['color-contrast'] },
    });
    return [...inThisTheme.violations, ...inTheOther.violations];
  });
  return violations.flatMap(({ nodes }) =>
    nodes.map(({ html, failureSummary }) => `${place}: ${html} ${failureSummary}`),
  );
}

/** Checks the page as it is, and with each of these buttons pressed. */
async function checkPage(page: Page, buttons: readonly (string | RegExp)[]) {
  // Colours that are still fading in would count as faults. What fades out goes at the end of its
  // animation, so that there must be one.
  await page.addStyleTag({
    content: `*, ::before, ::after {
      transition: none !important;
      animation-duration: 1ms !important;
      animation-delay: 0s !important;
    }`,
  });
  await page.evaluate(axe.source);
  const faults = await findFaults(page, 'at first');
  for (const name of buttons) {
    await page.getByRole('button', { name, exact: true }).first().press('Enter');
    faults.push(...(await findFaults(page, String(name))));
    await page.keyboard.press('Escape');
  }
  expect(faults).toEqual([]);
}

test('everything in the windows can be read, is named and can be reached', async () => {
  const panels = ['Scene', 'Cursor', 'Webcam', 'Captions', 'Settings'];
  const opened = ['Open projects', 'Open presets', 'Export', '16:9', 'Crop Video'];
  await checkPage(editor, [...panels, ...opened, 'Add Layer']);
  for (const key of ['ArrowDown', 'z', 'a']) {
    await editor.locator('[data-timeline]').press(key);
    expect(await findFaults(editor, key)).toEqual([]);
  }

  await program.inPage('editor', 'quillaryBridge.quillary.openHome()');
  const home = await program.openPage('home');
  await home.getByRole('button', { name: 'About' }).waitFor();
  await checkPage(home, [/About/]);

  await program.inPage('home', 'quillaryBridge.quillary.showRecorder()');
  const bar = await program.openPage('hud-overlay');
  await bar.getByRole('button', { name: 'Record' }).waitFor();
  await checkPage(bar, [
    'Screen',
    'Enable microphone',
    'Enable webcam overlay',
    /^Countdown/,
    'More',
  ]);
});
