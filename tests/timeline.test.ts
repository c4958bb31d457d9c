/*
 * Works the editor's timeline with mouse and keys, and judges by the places and texts of blocks,
 * the time the preview plays and the length of the export. The tests share one `editor` page with
 * a recording of ten seconds, so what one changes is there for the next; those that zoom or
 * enlarge the page turn that back at their end. `pointAt` translates a time into a place on the
 * screen, and `click`, `drag` and `playheadAt` build on it.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { makeTake } from './tools/makeTake';
import { openForFile } from './tools/openForFile';
import { eventually, Program } from './tools/program';
import { runUnattendedExport } from './tools/unattendedExport';

let folder: string;
let program: Program;
let editor: Page;

openForFile(
  async () => {
    folder = await mkdtemp(join(tmpdir(), 'quillary-timeline-'));
    const recording = join(folder, 'take.mp4');
    // The ten seconds are also the divisor in `pointAt` and the end of the last clip in the
    // expectations; change them together.
    makeTake(recording, 10);
    program = await Program.start({ QUILLARY_DEV_OPEN_RECORDING_INPUT: recording });
    editor = await program.openPage('editor');
  },
  async () => {
    // `program` is unset if the start failed, and the folder must still go. The program stops
    // first, as its recording lies in that folder.
    await program?.stop();
    await rm(folder, { recursive: true, force: true });
  },
);

const blocks = (kind: string) => editor.locator(`[data-variant=${kind}]`);

/** A point over a row or the ruler at a time of the recording. */
async function pointAt(seconds: number, part: string) {
  // The time gives x, measured on the clip row, and `part` gives the height. With a row from x =
  // 100 that is 1000 wide, 3 seconds lie at 100 + 1000 × 3 / 10 = 400. This holds while the row
  // spans the whole recording.
  const { x, y, width, height } = (await editor.locator(part).boundingBox())!;
  const row = (await editor.locator('[data-row=row-clip]').boundingBox())!;
  expect(x <= row.x && row.width <= width).toBe(true);
  return [row.x + (row.width * seconds) / 10, y + height / 2] as const;
}

const click = async (seconds: number, part = '[data-ruler]') =>
  editor.mouse.click(...(await pointAt(seconds, part)));

async function drag(part: string, from: number, to: number) {
  await editor.mouse.move(...(await pointAt(from, part)));
  await editor.mouse.down();
  // Moves in five steps, so the page sees the pointer travel and not jump.
  await editor.mouse.move(...(await pointAt(to, part)), { steps: 5 });
  await editor.mouse.up();
}

const playheadAt = (seconds: number) =>
  eventually('the playhead', async () => {
    const { x, width } = (await editor.locator('[data-playhead]').boundingBox())!;
    // Compares the middle of the playhead with the wanted place and allows less than two pixels
    // for rounding.
    return Math.abs(x + width / 2 - (await pointAt(seconds, '[data-ruler]'))[0]) < 2;
  });

/** The times that blocks tell, as "2.0s – 4.0s". */
const timesOf = async (kind: string) =>
  Promise.all(
    (await blocks(kind).all()).map(async (block) => (await block.innerText()).split('\n')[1]),
  );

/** Of the recording, while it plays. */
const readTime = () =>
  editor.evaluate(() => {
    // While no video plays the answer is 0, which lies outside the range that the test of the cut
    // forbids.
    const videos = [...document.querySelectorAll('video')];
    return videos.find((video) => !video.paused)?.currentTime ?? 0;
  });

test('what is cut away on the timeline is skipped by the preview and missing in the export', async () => {
  await blocks('clip').waitFor();
  for (const seconds of [3, 6]) {
    await click(seconds);
    // The cut falls where the playhead stands, so the key must wait until it has arrived.
    await playheadAt(seconds);
    await editor.keyboard.press('c');
  }
  // The drag that follows starts at 5.97, just left of the cut at 6, to take hold of the end of
  // the middle clip and not the start of the last.
  expect(await timesOf('clip')).toEqual(['0.0s – 3.0s', '3.0s – 6.0s', '6.0s – 10.0s']);

  // The middle clip is drawn together from its end; a zoom is added, and moved over the cut.
  await drag('[data-row=row-clip]', 5.97, 4);
  // A click on an empty place of this row adds a zoom; the drag after it carries the zoom from the
  // first clip to the last.
  await click(1, '[data-row=row-zoom]');
  await drag('[data-row=row-zoom]', 1.5, 6.5);
  expect(await timesOf('clip')).toEqual(['0.0s – 3.0s', '3.0s – 4.0s', '6.0s – 10.0s']);
  expect(await blocks('zoom').count()).toBe(1);

  // Two steps back: the move of the zoom, then its adding. The shortened clip came earlier and
  // must stay.
  await editor.keyboard.press('Control+z');
  await editor.keyboard.press('Control+z');
  await eventually('the zoom to go', async () => (await blocks('zoom').count()) === 0);
  expect(await timesOf('clip')).toEqual(['0.0s – 3.0s', '3.0s – 4.0s', '6.0s – 10.0s']);

  // Half a second before the gap, which runs from 4 to 6, so playback soon has to jump.
  await click(3.5);
  await editor.keyboard.press('Space');
  const seen: number[] = [];
  await eventually('playback behind the cut', async () => {
    seen.push(await readTime());
    return seen.at(-1)! > 6.5;
  });
  await editor.keyboard.press('Space');
  // Times inside the gap would mean that cut material was played. The bounds leave 0.15 seconds
  // after its start and 0.05 before its end for inexact stops and jumps.
  expect(seen.filter((time) => time > 4.15 && time < 5.95)).toEqual([]);

  await editor.keyboard.press('Control+s');
  const name = editor.getByLabel('Project name');
  await name.fill('Cut');
  await name.press('Enter');
  // The keys are the timeline's again.
  await editor.locator('[data-timeline]:focus').waitFor();
  const project = await eventually('the saved project', async () =>
    (await readdir(program.home, { recursive: true })).find((file) =>
      file.endsWith('Cut.quillary'),
    ),
  );
  const output = join(folder, 'cut.mp4');
  const { report } = await runUnattendedExport(join(folder, 'home'), {
    PROJECT: join(program.home, project),
    OUTPUT: output,
  });
  expect(report).toMatchObject({ success: true });
  const probe = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', output];
  // The clips that are left last 3 + 1 + 4 = 8 seconds; the precision of 1 allows a difference
  // below 0.05.
  expect(Number(execFileSync('ffprobe', probe, { encoding: 'utf8' }))).toBeCloseTo(8, 1);
});

test('what a click would add stays under the pointer while the wheel moves the timeline', async () => {
  const [x, y] = await pointAt(8, '[data-row=row-zoom]');
  await editor.mouse.move(x, y);
  const turn = async (key: string, px: number) => {
    await editor.keyboard.down(key);
    await editor.mouse.wheel(0, px);
    await editor.keyboard.up(key);
  };
  // Zooms in first, so that part of the timeline lies out of view and there is room to move.
  for (let step = 0; step < 4; step++) await turn('Control', -100);
  const timeAtStart = () => editor.locator('[data-ruler]').innerText();
  const before = await timeAtStart();
  await turn('Shift', -40);
  // The ruler's text changes with the part in view; measuring before that would check the old
  // place.
  await eventually('the move', async () => (await timeAtStart()) !== before);
  expect((await editor.locator('[data-ghost]').boundingBox())!.x).toBeCloseTo(x, 0);
  for (let step = 0; step < 6; step++) await turn('Control', 100);
});

test('the timeline follows the pointer also when the page is shown larger', async () => {
  for (let step = 0; step < 4; step++) await editor.keyboard.press('Control+=');
  // Waits until it stands still: everything takes its new place in the next few pictures.
  await editor.locator('[data-ruler]').hover();
  // Two times far apart: a wrong scale would miss by more the further right the click is.
  await click(2);
  await playheadAt(2);
  await click(8);
  await playheadAt(8);
  await editor.keyboard.press('Control+0');
});

test('each new row is seen as a whole, however high the timeline is', async () => {
  const isLastRowSeen = () =>
    editor.evaluate(() => {
      const area = document.querySelector('[data-timeline]')!.getBoundingClientRect();
      const row = [...document.querySelectorAll('[data-row]')].at(-1)!.getBoundingClientRect();
      // Half a pixel is left for rounding.
      return row.bottom <= area.bottom + 0.5;
    });
  const raiseEdge = async (px: number) => {
    const { x, y } = (await editor.getByRole('separator').boundingBox())!;
    await editor.mouse.move(x + 9, y + 4);
    await editor.mouse.down();
    // Heights on the screen count downwards, so a positive `px` lifts the edge and makes the
    // timeline higher.
    await editor.mouse.move(x + 9, y + 4 - px);
    await editor.mouse.up();
  };
  // Starts from a low timeline. The loop then lifts it by 20 before adding a row, which tries four
  // different heights.
  await raiseEdge(-200);
  for (let count = 1; count <= 4; count++) {
    await raiseEdge(20);
    await editor.getByRole('button', { name: 'Add Layer' }).click();
    await editor.getByRole('menuitem', { name: 'Annotation' }).click();
    await blocks('annotation')
      .nth(count - 1)
      .waitFor();
    await editor.keyboard.press('Escape');
    await eventually('the new row', isLastRowSeen, 2000);
  }
});
