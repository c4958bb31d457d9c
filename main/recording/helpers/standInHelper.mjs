#!/usr/bin/env node
// Stands in for the capture helpers of macOS and Windows in tests: it understands the same argument
// and the same commands, and says the same. Its film flashes white every other 400 ms by the clock,
// and its sounds are heard while it is white. STAND_IN names what goes wrong, STAND_IN_LOG a file
// for all that it is told.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { appendFileSync } from 'node:fs';
import { argv, env, exit, stdin, stdout } from 'node:process';
import { createInterface } from 'node:readline';

const config = JSON.parse(argv[2]);
const mishap = env.STAND_IN ?? '';
const frameRate = 30;
const sampleRate = 48_000;
const size = { width: 64, height: 36 };

const note = (line) => env.STAND_IN_LOG && appendFileSync(env.STAND_IN_LOG, `${line}\n`);
const say = (line) => stdout.write(`${line}\n`);
const isWhite = (time) => Math.floor(time / 400) % 2 === 1;

/** The stretches that are recorded, without the pauses. */
const parts = [];

/** By the clock, when each of so many pictures or samples a second was taken. */
function* takenAt(rate) {
  let ahead = 0;
  for (const { from, to } of parts) {
    let time = from + ahead;
    for (; time < to; time += 1000 / rate) yield time;
    ahead = time - to;
  }
}

async function encode(input, data, output) {
  const ffmpeg = spawn('ffmpeg', ['-v', 'error', '-y', ...input, '-i', '-', ...output], {
    stdio: ['pipe', 'ignore', 'inherit'],
  });
  ffmpeg.stdin.end(data);
  await once(ffmpeg, 'close');
}

function writeFilm(path) {
  const { width, height } = size;
  const frames = Array.from(takenAt(frameRate), (time) =>
    Buffer.alloc(width * height, isWhite(time) ? 255 : 0),
  );
  const input = ['-f', 'rawvideo', '-pix_fmt', 'gray', '-s', `${width}x${height}`];
  const output = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', path];
  return encode([...input, '-r', frameRate], Buffer.concat(frames), output);
}

function writeSound(path, hertz) {
  const samples = Int16Array.from(takenAt(sampleRate), (time) =>
    isWhite(time) ? 12_000 * Math.sin((2 * Math.PI * hertz * time) / 1000) : 0,
  );
  return encode(['-f', 's16le', '-ar', sampleRate, '-ac', 1], Buffer.from(samples.buffer), [path]);
}

async function finish() {
  const film = mishap === 'other-path' ? `${config.outputPath}.moved.mp4` : config.outputPath;
  const system = config.systemAudioOutputPath ?? config.audioOutputPath;
  const microphone = config.microphoneOutputPath ?? config.micOutputPath;
  await Promise.all([
    writeFilm(film),
    system && writeSound(system, 440),
    microphone && writeSound(microphone, 880),
  ]);
  if (mishap === 'fails') {
    say('The display has gone to sleep');
    exit(3);
  }
  say(`Recording stopped. Output path: ${film}`);
  exit(0);
}

const record = () => parts.push({ from: Date.now(), to: Infinity });

const commands = {
  pause() {
    parts.at(-1).to = Date.now();
    say('Recording paused');
  },
  resume() {
    record();
    say('Recording resumed');
  },
  stop() {
    if (mishap === 'hangs') return;
    const last = parts.at(-1);
    last.to = Math.min(last.to, Date.now());
    setTimeout(finish, mishap === 'slow-to-stop' ? 1000 : 0);
  },
};

note(argv[2]);
if (mishap === 'no-permission') {
  say('SCREEN_RECORDING_PERMISSION_DENIED');
  exit(1);
}
if (mishap === 'no-microphone') say('MICROPHONE_CAPTURE_UNAVAILABLE');
if (mishap !== 'never-starts') {
  record();
  say('Recording started');
}
if (mishap === 'window-gone') {
  setTimeout(() => {
    say('WINDOW_UNAVAILABLE');
    commands.stop();
  }, 500);
}
createInterface({ input: stdin })
  .on('line', (command) => {
    note(command);
    commands[command]?.();
  })
  // The program that gave the commands has ended.
  .on('close', () => exit(1));
