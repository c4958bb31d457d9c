/**
 * What recording a moving screen costs, beside FFmpeg's own capture with the same codec. Give a
 * number of seconds to see whether a long recording needs more memory than a short one.
 */
import { execFileSync, spawn } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { startDesktop } from '../../tests/tools/desktop';
import { listTree, memoryMegabytes, processorSeconds } from '../../tests/tools/processes';
import { eventually, Program } from '../../tests/tools/program';
import { showMovingPicture } from './movingPicture';

/**
 * The first argument after the script's name, as in 600 for ten minutes; without one, each
 * recording is measured for 20 seconds.
 */
const seconds = Number(process.argv[2] ?? 20);
/**
 * Shared by the virtual desktop and by FFmpeg's grab area, so that both recorders take the same
 * number of pixels.
 */
const size = '1920x1080';
interface Measurement {
  /**
   * Processor seconds used in each second of recording: 1.5 means that one and a half cores were
   * busy on average.
   */
  processor: number;
  /** Every two seconds. */
  memory: number[];
}

/** Counts the X server's work, too, because it takes the pictures for the program that records. */
async function measure(root: number, server: number): Promise<Measurement> {
  // Lists the tree anew at each call, so processes that start during the recording are counted at
  // the end.
  const processor = () => processorSeconds([...listTree(root), server]);
  const before = processor();
  const memory: number[] = [];
  // The last sleep is cut to what remains of the time: 5 seconds give samples after about 2, 4 and
  // 5 seconds.
  for (const end = Date.now() + seconds * 1000; Date.now() < end; ) {
    await sleep(Math.min(2000, end - Date.now()));
    memory.push(memoryMegabytes(listTree(root)));
  }
  return { processor: (processor() - before) / seconds, memory };
}

function report(name: string, frameRate: number, file: string, { processor, memory }: Measurement) {
  // Reads one presentation time for each video packet, which needs no decoding of the pictures.
  const output = execFileSync('ffprobe', [
    ...['-v', 'error', '-select_streams', 'v', '-show_entries', 'packet=pts_time'],
    ...['-of', 'csv=p=0', file],
  ]);
  // parseFloat stops at the first character that isn't part of a number, so a trailing comma in a
  // CSV line does no harm.
  const times = output.toString().trim().split('\n').map(Number.parseFloat);
  const duration = times.at(-1)! - times[0]!;
  // Frames enclose one interval fewer than there are frames: 601 of them over 20 seconds make 30
  // fps.
  const rate = (times.length - 1) / duration;
  // At 30 fps, 20 seconds hold 600 intervals and so 601 frames; a file with 590 has lost 600 - 590
  // + 1 = 11. More frames than expected count as none lost.
  const lost = Math.max(0, Math.round(duration * frameRate) - times.length + 1);
  console.log(
    [
      name.padEnd(10),
      `${rate.toFixed(1)} fps`,
      `${lost} of ${Math.round(duration * frameRate)} frames lost`,
      `${processor.toFixed(2)} processor seconds a second`,
      `${Math.round(memory[0]!)} MB at first, ${Math.round(Math.max(...memory))} MB at most`,
    ].join('   '),
  );
}

async function recordWithProgram(frameRate: number, server: number) {
  const program = await Program.start();
  // The async wrapper lets the snippets use await and return inside the page.
  const inBar = <T>(code: string) => program.inPage<T>('hud-overlay', `(async () => {${code}})()`);
  // Answers whether the button was there, so that it can be looked for again until it has been
  // clicked. The label only has to begin with the name.
  const press = (name: string) =>
    eventually(name, () =>
      inBar(`const button = document.querySelector('[aria-label^="${name}"]');
        button?.click();
        return Boolean(button);`),
    );
  try {
    await eventually('the launch bar', () =>
      inBar(`return document.querySelector('[aria-label="Record"]') !== null`),
    );
    // Wraps the bridge's function so that the stream opens with the frame rate of this run: it is
    // spread in last and wins over the program's own choice.
    await inBar(`
      await quillaryBridge.setCountdownDelay(0);
      const open = quillaryBridge.openDesktopStream;
      quillaryBridge.openDesktopStream = (id, options) => open(id, { ...options, frameRate: ${frameRate} });
    `);
    await press('Countdown delay');
    await eventually('the choice', () =>
      inBar(`
      const choice = [...document.querySelectorAll('button, [role^=menuitem]')].find(({ textContent }) => textContent.includes('No delay'));
      choice?.click();
      return Boolean(choice);`),
    );
    await press('Record');
    await eventually('the recording', () =>
      inBar(`return document.querySelector('[aria-label="Stop"]') !== null`),
    );
    // Leaves the start of the recording out of the figures. FFmpeg gets the same second.
    await sleep(1000);
    const measurement = await measure(Number(program.processes().at(-1)), server);
    await press('Stop');
    const folder = join(program.home, '.config/Quillary/recordings');
    const name = await eventually('the file', () =>
      readdirSync(folder).find((file) => file.endsWith('.webm')),
    );
    report('Quillary', frameRate, join(folder, name), measurement);
  } finally {
    await program.stop();
  }
}

async function recordWithFfmpeg(frameRate: number, server: number, display: string) {
  const file = join(process.env.XDG_RUNTIME_DIR!, `${frameRate}.mkv`);
  const grab = [
    ...['-f', 'x11grab', '-framerate', String(frameRate)],
    ...['-video_size', size, '-i', display],
  ];
  const encode = [
    ...['-c:v', 'libx264', '-preset', 'ultrafast'],
    ...['-b:v', '30600k', '-pix_fmt', 'yuv420p'],
  ];
  // The input stays a pipe because FFmpeg is told to stop through it.
  const ffmpeg = spawn('ffmpeg', ['-v', 'error', ...grab, ...encode, '-y', file], {
    stdio: ['pipe', 'ignore', 'inherit'],
  });
  // Listens before the measurement begins, since an exit in the meantime would otherwise go
  // unnoticed and the await below would never end.
  const ended = new Promise((resolve) => ffmpeg.once('exit', resolve));
  await sleep(1000);
  const measurement = await measure(ffmpeg.pid!, server);
  // On q, FFmpeg finishes its file and quits. The exit has to be awaited before ffprobe reads that
  // file.
  ffmpeg.stdin.end('q');
  await ended;
  report('FFmpeg', frameRate, file, measurement);
}

const desktop = await startDesktop(size);
// Has to come before anything is started, because child processes inherit these variables, the
// display among them.
Object.assign(process.env, desktop.env);
/**
 * The kernel ends the name in comm with a line break, so the comparison includes it.
 */
const server = listTree(process.pid).find(
  (pid) => readFileSync(`/proc/${pid}/comm`, 'utf8') === 'Xvfb\n',
)!;
const hidePicture = await showMovingPicture(desktop.env.DISPLAY!);
try {
  for (const frameRate of [30, 60]) {
    console.log(`\n${size} at ${frameRate} frames a second, ${seconds} s`);
    await recordWithProgram(frameRate, server);
    await recordWithFfmpeg(frameRate, server, desktop.env.DISPLAY!);
  }
} finally {
  hidePicture();
  await desktop.stop();
}
