/**
 * What an edit of two hours costs in the real program, beside one of two minutes with as many blocks a
 * minute: 300 clips, 200 zooms, 100 annotations and 2,000 captions. Only the ratios can be compared
 * between machines. Both edits are made first, which takes a minute; a folder given as an argument
 * keeps them for the next time.
 */
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { cpus, tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { startDesktop } from '../../tests/tools/desktop';
import { listTree, memoryMegabytes } from '../../tests/tools/processes';
import { Program } from '../../tests/tools/program';
import type { RemotePage } from '../../tests/tools/RemotePage';
import { makeEdit } from './makeEdit';

/** Each edit is opened so often; the best of its figures count. */
const ROUNDS = 2;
const PLAY_MS = 5000;
const SCRUB_MS = 4000;
/**
 * Events sent for each kind of pointer movement; their cost is averaged.
 */
const MOVES = 60;
const WAVEFORM_PATIENCE_MS = 120_000;

/** What is measured, and what the long edit has to keep to. */
const FIGURES = {
  picture: { name: 'First picture, ms', longest: 2 },
  timeline: { name: 'Timeline, ms', longest: 2 },
  waveform: { name: 'Whole waveform, ms' },
  early: { name: 'Playing meanwhile, fps', fewest: 0.7 },
  playing: { name: 'Playing, fps', fewest: 0.7 },
  playedPictures: { name: '… pictures of the recording' },
  scrubbing: { name: 'Scrubbing, fps', fewest: 0.7 },
  scrubbedPictures: { name: '… pictures of the recording' },
  moving: { name: 'Moving the pointer, ms', most: 8 },
  zoom: { name: 'Dragging a zoom, ms', most: 8 },
  clip: { name: 'Dragging a clip, ms', most: 8 },
  wheel: { name: 'Zooming with the wheel, ms' },
  memory: { name: 'Memory, MB', most: 1200 },
  slow: { name: 'On 2 slow cores, fps', least: 10 },
  slowPictures: { name: '… pictures of the recording', least: 10 },
  slowLater: { name: 'With the waveform, fps', least: 20 },
  slowLaterPictures: { name: '… pictures of the recording', least: 10 },
} satisfies Record<string, Figure>;

interface Figure {
  /**
   * Also decides in takeBest whether the highest or the lowest value is kept.
   */
  name: string;
  /** Against the short edit. */
  longest?: number;
  /**
   * The least that the long edit's figure may be as a share of the short one's: with 0.7, 60 fps
   * in the short edit ask for 42 in the long one.
   */
  fewest?: number;
  /**
   * An upper limit for the long edit's own figure, whatever the short one shows.
   */
  most?: number;
  /**
   * A lower limit for the long edit's own figure, in the unit that its name gives.
   */
  least?: number;
}

/**
 * Takes its keys from FIGURES, so a figure added there has to be delivered by one of the two
 * measuring functions before the types fit.
 */
type Measurement = Record<keyof typeof FIGURES, number>;
/**
 * The part that measureSlowly delivers, from a separate start of the program; measure delivers the
 * rest.
 */
type Slow = Pick<Measurement, 'slow' | 'slowPictures' | 'slowLater' | 'slowLaterPictures'>;

/** Settles once both are there, with the milliseconds after the page began to load. */
const whenOpened = `new Promise((resolve) => {
  const times = {};
  const look = () => {
    const video = document.querySelector('video');
    if (video?.readyState >= 2 && video.style.opacity === '1') times.picture ??= performance.now();
    if (document.querySelector('[data-variant=clip]')) times.timeline ??= performance.now();
    if (times.picture && times.timeline) resolve(times);
    else requestAnimationFrame(look);
  };
  look();
})`;

/** Counts what the page draws, and which pictures of the recording it shows, until it is asked. */
const startCounting = `(() => {
  const startedAt = performance.now();
  const pictures = new Set();
  const watched = new WeakSet();
  let frames = 0;
  let isDone = false;
  const watch = (video, index) => {
    if (watched.has(video)) return;
    watched.add(video);
    const note = (_, { mediaTime }) => {
      pictures.add(index + ' ' + mediaTime);
      if (!isDone) video.requestVideoFrameCallback(note);
    };
    video.requestVideoFrameCallback(note);
  };
  // While the playhead is dragged, pictures come from a decoder and not from an element.
  const { putImageData } = CanvasRenderingContext2D.prototype;
  CanvasRenderingContext2D.prototype.putImageData = function (...args) {
    pictures.add('decoded ' + performance.now());
    return putImageData.apply(this, args);
  };
  const count = () => {
    frames++;
    // A second element takes over where the film jumps.
    document.querySelectorAll('video').forEach(watch);
    if (!isDone) requestAnimationFrame(count);
  };
  requestAnimationFrame(count);
  globalThis.endCounting = () => {
    isDone = true;
    CanvasRenderingContext2D.prototype.putImageData = putImageData;
    const seconds = (performance.now() - startedAt) / 1000;
    return [frames / seconds, pictures.size / seconds];
  };
})()`;

/** Answers how many frames were drawn and how many pictures shown in a second. */
async function countWhile(editor: RemotePage, act: () => Promise<unknown>) {
  // Counting has to be set up before the action. endCounting then stops it, puts the page's
  // putImageData back and so leaves the page ready for the next count.
  await editor.evaluate(startCounting);
  await act();
  return editor.evaluate<[number, number]>('endCounting()');
}

/**
 * Sends both halves of a key press with the code and number that a real keyboard would give: Space
 * and 32, or Escape and 27.
 */
async function press(editor: RemotePage, key: ' ' | 'Escape') {
  const windowsVirtualKeyCode = key === ' ' ? 32 : 27;
  const code = key === ' ' ? 'Space' : key;
  for (const type of ['keyDown', 'keyUp']) {
    await editor.send('Input.dispatchKeyEvent', { type, key, code, windowsVirtualKeyCode });
  }
}

type MouseEventType = 'mouseMoved' | 'mousePressed' | 'mouseReleased';

/**
 * A move says that the left button is down only if isHeld is set; without that, the page would see
 * a drag as mere hovering.
 */
const mouse = (editor: RemotePage, type: MouseEventType, x: number, y: number, isHeld = false) =>
  editor.send('Input.dispatchMouseEvent', {
    ...{ type, x, y, clickCount: 1 },
    ...(type !== 'mouseMoved' || isHeld ? { button: 'left', buttons: 1 } : {}),
  });

/** Where the middle one of all matching elements is. */
const findPlace = (editor: RemotePage, selector: string) =>
  editor.evaluate<{ x: number; y: number; width: number; height: number }>(`(() => {
    const all = document.querySelectorAll('${selector}');
    return all[Math.floor(all.length / 2)].getBoundingClientRect().toJSON();
  })()`);

/**
 * The same key starts and stops the film, so the timeline needs the focus and the film has to
 * stand still beforehand.
 */
async function play(editor: RemotePage) {
  await press(editor, ' ');
  await sleep(PLAY_MS);
  await press(editor, ' ');
}

async function scrub(editor: RemotePage) {
  const { x, y, width, height } = await findPlace(editor, '[data-ruler]');
  // Turns a share of the ruler into a point at half its height: on a ruler 1,000 pixels wide that
  // begins at 50, a share of 0.5 lies at 550.
  const go = (type: MouseEventType, share: number) =>
    mouse(editor, type, x + share * width, y + height / 2, true);
  await go('mousePressed', 0.2);
  const startedAt = Date.now();
  // The position follows the clock and not the number of steps: after 2,000 of 4,000 ms the share
  // is 0.5. A slow page gets fewer and longer moves, but the drag takes equally long.
  for (let ms = 0; ms < SCRUB_MS; ms = Date.now() - startedAt) {
    await go('mouseMoved', 0.2 + (0.6 * ms) / SCRUB_MS);
    await sleep(16);
  }
  await go('mouseReleased', 0.8);
}

/** What the page itself computes for each move, without the drawing. */
async function createCostMeter(editor: RemotePage) {
  await editor.send('Performance.enable');
  // Adds up the time spent in scripts, layout and styles. The browser reports running totals in
  // seconds, so only the difference of two readings says something about the moves.
  const readMs = async () => {
    const { metrics } = await editor.send<{ metrics: { name: string; value: number }[] }>(
      'Performance.getMetrics',
    );
    return metrics
      .filter(({ name }) => /^(Script|Layout|RecalcStyle)Duration$/.test(name))
      .reduce((sum, { value }) => sum + 1000 * value, 0);
  };
  return async (act: (index: number) => Promise<unknown>) => {
    // Lets work that is left from the step before run out, so that it isn't charged to these
    // moves.
    await sleep(500);
    const before = await readMs();
    for (let index = 0; index < MOVES; index++) {
      await act(index);
      // Waits for an animation frame after each move, so that the page handles them one by one
      // instead of merging several into one.
      await editor.evaluate('new Promise((resolve) => requestAnimationFrame(() => resolve()))');
    }
    // With 60 moves, 480 ms of work come to 8 ms a move.
    return ((await readMs()) - before) / MOVES;
  };
}

async function measurePointer(editor: RemotePage) {
  const costOf = await createCostMeter(editor);
  const row = await findPlace(editor, '[data-row=row-clip]');
  const middle = row.y + row.height / 2;
  // Moves along the clip row in steps of 10 pixels, from 100 to 690 pixels after its start, with
  // no button held.
  const moving = await costOf((index) =>
    mouse(editor, 'mouseMoved', row.x + 100 + 10 * index, middle),
  );
  // Takes hold of the middle block of its kind, where a long edit has as many neighbours on either
  // side.
  const drag = async (variant: 'zoom' | 'clip') => {
    const { x, y, width, height } = await findPlace(editor, `[data-variant=${variant}]`);
    const go = (type: MouseEventType, px: number) =>
      mouse(editor, type, x + width / 2 + px, y + height / 2, true);
    // Moves there before pressing, so that the page has seen the pointer over the block, and both
    // stay outside the measured cost.
    await go('mouseMoved', 0);
    await go('mousePressed', 0);
    const ms = await costOf((index) => go('mouseMoved', 5 * index));
    // Sent while the button is still down: after the release, there would be no drag left for it
    // to interrupt.
    await press(editor, 'Escape');
    await go('mouseReleased', 5 * MOVES);
    return ms;
  };
  // One after the other, as both drags use the same mouse.
  const [zoom, clip] = [await drag('zoom'), await drag('clip')];
  // Modifier 2 is the Ctrl key. Four steps go one way and four go back, so the deltas of every
  // eight cancel out and the zoom doesn't run to one end.
  const wheel = await costOf((index) =>
    editor.send('Input.dispatchMouseEvent', {
      ...{ type: 'mouseWheel', x: row.x + row.width / 2, y: middle, modifiers: 2 },
      ...{ deltaX: 0, deltaY: index % 8 < 4 ? -20 : 20 },
    }),
  );
  return { moving, zoom, clip, wheel };
}

/** Opens a project, and answers when its film and its timeline were there. */
async function openProject(program: Program, project: string) {
  // The path is quoted by JSON.stringify because it becomes part of a script. The void keeps the
  // call from waiting for the switch to the editor.
  await program.inPage(
    'hud-overlay',
    `quillaryBridge.openProjectFileAtPath(${JSON.stringify(project)})
      .then(() => void quillaryBridge.switchToEditor())`,
  );
  // Runs in the editor's page, whose clock starts when that page begins to load, so the opening of
  // the project file before that isn't included.
  return program.inPage<Record<'picture' | 'timeline', number>>('editor', whenOpened);
}

/** Unless the film plays, the playhead's time glimmers until the waveform is complete. */
async function waitForWaveform(editor: RemotePage) {
  // The loop sleeps before it looks for the first time, and it may be used only while the film
  // stands still. The limit turns a waveform that never completes into an error.
  const end = Date.now() + WAVEFORM_PATIENCE_MS;
  do {
    if (Date.now() > end) throw new Error('The waveform takes too long');
    await sleep(100);
  } while (await editor.evaluate(`!!document.querySelector('[data-playhead] .animate-glimmer')`));
}

async function measure(project: string): Promise<Omit<Measurement, keyof Slow>> {
  const program = await Program.start();
  let memory = 0;
  // Keeps the highest sum over the program's whole process tree, not the last one, as memory can
  // be given back before the end.
  const noteMemory = () => {
    memory = Math.max(memory, memoryMegabytes(listTree(Number(program.processes().at(-1)))));
  };
  const timer = setInterval(noteMemory, 1000);
  try {
    const opened = await openProject(program, project);
    const openedAt = Date.now();
    const editor = await program.connect('editor');
    // The space key that play sends goes to whatever has the focus.
    await editor.evaluate(`document.querySelector('[data-timeline]').focus()`);
    // The first play comes before the wait on purpose: it shows how smooth the film is while the
    // waveform is still being made. The rate of pictures is left out here.
    const [early] = await countWhile(editor, () => play(editor));
    await waitForWaveform(editor);
    // Includes the first play, so it can't fall much below the 5,000 ms that this takes.
    const waveform = Date.now() - openedAt;
    const [playing, playedPictures] = await countWhile(editor, () => play(editor));
    const [scrubbing, scrubbedPictures] = await countWhile(editor, () => scrub(editor));
    const costs = await measurePointer(editor);
    const counts = { early, playing, playedPictures, scrubbing, scrubbedPictures };
    return { ...opened, waveform, ...counts, ...costs, memory };
  } finally {
    // Stops the sampling first, so that it doesn't look for processes that are just being ended.
    clearInterval(timer);
    await program.stop();
  }
}

/** Also what this process starts runs only there. */
const runOnCores = (cores: string) =>
  execFileSync('taskset', ['--all-tasks', '--cpu-list', '--pid', cores, `${process.pid}`]);

/** The browser holds the page up, so that each of its steps takes so many times as long. */
const SLOWDOWN = 2.5;

/** As on an old laptop: drags the playhead as soon as there is one, and once the waveform is complete. */
async function measureSlowly(project: string): Promise<Slow> {
  // Has to come before the start, because the program inherits the cores of this process.
  runOnCores('0,1');
  const program = await Program.start();
  try {
    await openProject(program, project);
    const editor = await program.connect('editor');
    // Set only once the film and the timeline are there, so opening the project is slowed by the
    // two cores alone.
    await editor.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
    // No wait before this drag, so it competes with the waveform; the second one below has the
    // page to itself.
    const [slow, slowPictures] = await countWhile(editor, () => scrub(editor));
    await waitForWaveform(editor);
    const [slowLater, slowLaterPictures] = await countWhile(editor, () => scrub(editor));
    return { slow, slowPictures, slowLater, slowLaterPictures };
  } finally {
    await program.stop();
    // Gives this process all cores back, as in 0-7 on a machine with eight; otherwise the next
    // full measurement would run on two.
    runOnCores(`0-${cpus().length - 1}`);
  }
}

/** Takes the best figure of each kind, because other work of the machine only makes them worse. */
function takeBest(measurements: Measurement[]): Measurement {
  const best = Object.entries(FIGURES).map(([key, { name }]) => {
    const values = measurements.map((measurement) => measurement[key as keyof Measurement]);
    // The wording of the name decides: 55 and 58 fps give 58, while 290 and 310 ms give 290. A new
    // or renamed figure has to keep to these words.
    return [key, /fps|pictures|MB/.test(name) ? Math.max(...values) : Math.min(...values)];
  });
  return Object.fromEntries(best);
}

function report(short: Measurement, long: Measurement): boolean {
  console.log(
    `${' '.repeat(30)}${['2 min', '2 h', 'ratio'].map((text) => text.padStart(9)).join('')}`,
  );
  // The filter prints a line for each figure as it goes and keeps those that miss their goal.
  const misses = Object.entries(FIGURES).filter(([key, figure]: [string, Figure]) => {
    const [a, b] = [short[key as keyof Measurement], long[key as keyof Measurement]];
    // A limit that isn't given gets a value that can't be missed, so figures without goals are
    // only printed.
    const { name, longest = Infinity, fewest = 0, most = Infinity, least = 0 } = figure;
    // The first two limits look at the ratio and the others at the long edit alone: 400 ms against
    // 900 ms is a ratio of 2.25 and misses a longest of 2.
    const isMissed = b / a > longest || b / a < fewest || b > most || b < least;
    const numbers = [a.toFixed(1), b.toFixed(1), (b / a).toFixed(2)].map((text) =>
      text.padStart(9),
    );
    console.log(`${name.padEnd(30)}${numbers.join('')}${isMissed ? '  misses its goal' : ''}`);
    return isMissed;
  });
  return misses.length === 0;
}

const kept = process.argv[2];
const folder = kept ?? (await mkdtemp(join(tmpdir(), 'quillary-timeline-')));
const desktop = await startDesktop();
// Set before the first program is started, so that it opens on this desktop and not on the user's.
Object.assign(process.env, desktop.env);
let isGood = false;
try {
  const projects: string[] = [];
  for (const minutes of [2, 120]) {
    const place = join(folder, String(minutes));
    const project = join(place, 'edit.quillary');
    // An edit that is already there is used as it is, so a kept folder doesn't show later changes
    // to makeEdit until it is emptied.
    if (!existsSync(project)) {
      await mkdir(place, { recursive: true });
      await makeEdit(place, minutes);
    }
    projects.push(project);
  }
  const [short, long]: [Measurement[], Measurement[]] = [[], []];
  // Short and long take turns within each round, so that a busy spell of the machine is less
  // likely to hit only one of them.
  for (let round = 0; round < ROUNDS; round++) {
    for (const [project, measurements] of [
      [projects[0]!, short],
      [projects[1]!, long],
    ] as const) {
      // The full measurement ends its program before the slow one starts another; together they
      // fill all the keys of a Measurement.
      measurements.push({ ...(await measure(project)), ...(await measureSlowly(project)) });
    }
  }
  isGood = report(takeBest(short), takeBest(long));
} finally {
  await desktop.stop();
  // Removes only the folder made here, never one that was given as an argument.
  if (!kept) await rm(folder, { recursive: true, force: true });
}
// A missed goal ends with code 1, so that a calling script can notice it.
process.exit(isGood ? 0 : 1);
