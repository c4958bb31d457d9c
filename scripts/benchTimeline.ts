/**
 * How much scripting the timeline of a recording of 2 hours with 500 blocks needs while the pointer
 * moves. Dragging has a limit; and playback may redraw nothing but the playhead.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openPageModule } from '../tests/pageModule';

const LIMIT_MS = 8;
const MOVES = 60;
const SECONDS = 7200;

const list = <Item>(length: number, create: (index: number, startMs: number) => Item): Item[] =>
  Array.from({ length }, (_, index) => create(index, (index * 1000 * SECONDS) / length));

const edit = {
  clipRegions: list(100, (index, startMs) => ({
    id: `clip-${index}`,
    startMs,
    endMs: startMs + 70_000,
  })),
  zoomRegions: list(200, (index, startMs) => ({
    id: `zoom-${index}`,
    startMs,
    endMs: startMs + 25_000,
  })),
  annotationRegions: list(100, (index, startMs) => ({
    id: `annotation-${index}`,
    startMs,
    endMs: startMs + 40_000,
    type: 'text',
    content: 'Note',
  })),
  autoCaptions: list(100, (index, startMs) => ({
    id: `caption-${index}`,
    startMs,
    endMs: startMs + 40_000,
    text: 'What is said here',
  })),
};

const folder = await mkdtemp(join(tmpdir(), 'quillary-timeline-'));
const sound = join(folder, 'take.wav');
const noise = `anoisesrc=r=8000:d=${SECONDS}`;
execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', noise, sound]);
const module = await openPageModule<typeof import('./benchTimeline.page')>(
  'scripts/benchTimeline.page.tsx',
);
const { page, call } = module;
let isSlow = false;

try {
  await page.setViewportSize({ width: 1920, height: 400 });
  await call.show(edit, SECONDS, module.mediaUrl(sound));
  await page.locator('[data-row^=row-source-audio] canvas').first().waitFor();
  // The playhead's time glimmers until the waveform is complete.
  await page.locator('[data-playhead] .animate-glimmer').first().waitFor({ state: 'detached' });
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Performance.enable');
  const readScriptMs = async () => {
    const { metrics } = await devTools.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'ScriptDuration')!.value;
  };
  const nextFrame = () => page.evaluate(() => new Promise(requestAnimationFrame));
  const measure = async (what: string, act: (index: number) => Promise<void>) => {
    await nextFrame();
    const before = await readScriptMs();
    for (let index = 0; index < MOVES; index++) {
      await act(index);
      await nextFrame();
    }
    const ms = ((await readScriptMs()) - before) / MOVES;
    console.log(`${what.padEnd(24)} ${ms.toFixed(2).padStart(6)} ms`);
    return ms;
  };

  const drawn = await call.play(30);
  console.log(`Playing redraws: ${drawn.join(', ')}`);
  isSlow = drawn.join() !== 'playhead';

  console.log('Scripting for each move:');
  await page.mouse.move(100, 350);
  await measure('Moving over the rows', (index) => page.mouse.move(100 + 10 * index, 350));
  for (const [what, id] of [
    ['Dragging a zoom', 'zoom'],
    ['Dragging a clip', 'clip'],
  ] as const) {
    const block = page.locator(`[data-variant=${id}]`).nth(40);
    const { x, y, width, height } = (await block.boundingBox())!;
    await page.mouse.move(x + width / 2, y + height / 2);
    await page.mouse.down();
    const ms = await measure(what, (index) => page.mouse.move(x + 5 * index, y + height / 2));
    isSlow ||= ms > LIMIT_MS;
    await page.keyboard.press('Escape');
    await page.mouse.up();
  }
  await page.keyboard.down('Control');
  await measure('Zooming with the wheel', (index) => page.mouse.wheel(0, index % 8 < 4 ? -20 : 20));
  await page.keyboard.up('Control');
} finally {
  await module.close();
  await rm(folder, { recursive: true, force: true });
}
console.log(isSlow ? 'Too slow.' : `Dragging stays within ${LIMIT_MS} ms.`);
process.exit(isSlow ? 1 : 0);
