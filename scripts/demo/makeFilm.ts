import { spawn } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { startDesktop } from '../../tests/tools/desktop';
import { type Dialogs, standInForDialogs } from '../../tests/tools/dialogs';
import { eventually, Program, ProgramEnded } from '../../tests/tools/program';
import { choose, press, record } from '../../tests/tools/recorder';

export { ProgramEnded };

import { openScene } from './playScene';

async function recordScene(program: Program, screenWidth: number): Promise<void> {
  const bar = await program.openPage('hud-overlay');
  await choose(bar, 'Countdown delay', 'No delay');
  await choose(bar, 'Enable microphone', 'Microphone');
  const scene = await openScene(screenWidth);
  // A real room is never quite silent. A microphone that sends nothing would be opened anew, and the
  // first words be lost.
  const silence = spawn('pacat', ['--device=room', '--latency-msec=50', '/dev/zero']);
  try {
    await record(bar);
    await scene.play('room');
    await press(bar, 'Stop');
  } finally {
    silence.kill();
    await scene.close();
  }
}

/** Through the export menu, as a user does it. */
async function exportFilm(editor: Page, dialogs: Dialogs, format: 'MP4' | 'GIF', path: string) {
  await dialogs.answerNext(path);
  await editor.getByRole('button', { name: 'Export', exact: true }).click();
  if (format === 'GIF') await editor.getByRole('radio', { name: 'GIF' }).click();
  const name = format === 'GIF' ? 'Export GIF' : 'Export Video';
  await editor.getByRole('button', { name, exact: true }).click();
  const failure = editor.getByText('Export issue');
  const done = editor.locator('[aria-live=polite]').getByText(`Exported successfully to ${path}`);
  await done.or(failure).first().waitFor({ timeout: 300_000 });
  if (await failure.isVisible()) throw new Error(await failure.locator('../..').innerText());
}

/**
 * The real program records a short scene on a virtual screen and takes the zooms that it suggests.
 * What comes then is done in its editor.
 */
async function openFilm(
  [width, height]: [number, number],
  work: (editor: Page, dialogs: Dialogs) => Promise<void>,
): Promise<void> {
  const desktop = await startDesktop(`${width}x${height}`);
  Object.assign(process.env, desktop.env);
  const dialogs = await standInForDialogs();
  const program = await Program.start(dialogs.env);
  try {
    await recordScene(program, width);
    const editor = await eventually('the editor', () => program.openPage('editor'), 60_000);
    await editor.locator('[data-variant=zoom]').first().waitFor({ timeout: 60_000 });
    await editor.getByRole('radio', { name: 'Ventura', exact: true }).click();
    for (let step = 0; step < 3; step++) {
      await editor.getByRole('slider', { name: 'Radius' }).press('PageUp');
    }
    await work(editor, dialogs);
  } finally {
    await dialogs.answerNext('Discard & Close');
    await program.stop();
    await dialogs.remove();
    await desktop.stop();
  }
}

/** Makes the film, and a picture of the editor with it if there is a place for one. */
export async function makeFilm(film: string, picture?: string): Promise<void> {
  await openFilm([1920, 1080], async (editor, dialogs) => {
    if (picture) {
      await editor.keyboard.press('Control+s');
      await editor.getByLabel('Project name').fill('Postcard');
      await editor.keyboard.press('Enter');
      // The postcard is ready, and the camera has come to rest.
      await editor.locator('[data-timeline]').press('End');
      await editor.locator('[data-timeline]').press('Shift+ArrowLeft');
      await sleep(5000);
      // The sliders were set with keys, and the focus would show.
      await editor.evaluate('document.activeElement.blur()');
      await sleep(500);
      await editor.screenshot({ path: picture });
    }
    console.log('Exporting it …');
    await exportFilm(editor, dialogs, 'MP4', film);
  });
}

/** From a smaller screen, so that the GIF is small enough for a page on the web. */
export async function makeGif(gif: string): Promise<void> {
  await openFilm([800, 450], (editor, dialogs) => exportFilm(editor, dialogs, 'GIF', gif));
}
