/*
 * Exports films through the IPC handlers, mostly with the real FFmpeg, and checks their sound,
 * their pictures, the replies and the temporary files that remain. The shared recording has
 * another tone in each second, so the tones of a film tell which part of the recording is heard
 * when. A test begins with start, which registers the handlers in a new context and gives a page
 * with helpers that send its requests. Where FFmpeg has to break, wait or be found as a process, a
 * shell script takes its place.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import {
  type AudioMuxOptions,
  type NativeVideoExportStartOptions,
  STORED_FRAMES_START,
} from '../../bridge/records/nativeExport';
import { findBeeps } from '../../tests/tools/beeps';
import { decodeSound } from '../../tests/tools/measureSound';
import { probeVideoStreamStats } from '../ffmpeg/probeVideo';
import { createTestContext } from '../testContext';
import { registerNativeExportIpc } from './registerNativeExportIpc';
import { listen, makeH264Stream, makeRecording, toneOfSecond } from './testing';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

const folder = mkdtempSync(join(tmpdir(), 'quillary-film-'));
const recording = join(folder, 'recording.webm');
/**
 * Four seconds at 30 frames a second; the first test counts 120 frames.
 */
const stream = makeH264Stream(4);
const soundFile = join(folder, 'recording.m4a');
const mp3File = join(folder, 'mp3.mp4');
/** Its clock begins at 0.15 s. */
const lateRecording = join(folder, 'late.webm');
const silentFilm = join(folder, 'silent.mp4');

// The order matters: the late recording and the sound file are made from the recording, and the
// MP3 from the sound file.
beforeAll(() => {
  makeRecording(recording, 5);
  // A bare H.264 stream carries no usable times, so the rate in front of the input gives its
  // frames theirs. The pictures themselves are copied.
  const copy = ['-f', 'h264', '-r', '30', '-i', 'pipe:0', '-c', 'copy', silentFilm];
  execFileSync('ffmpeg', ['-v', 'fatal', ...copy], { input: stream });
  const later = ['-c', 'copy', '-output_ts_offset', '0.15', lateRecording];
  execFileSync('ffmpeg', ['-v', 'error', '-i', recording, ...later]);
  // Fills the time before the first sound with silence, so that 0 in this file is 0 in the
  // recording too.
  const fromStart = ['-vn', '-af', 'aresample=async=1:first_pts=0', soundFile];
  execFileSync('ffmpeg', ['-v', 'error', '-i', recording, ...fromStart]);
  execFileSync('ffmpeg', ['-v', 'error', '-i', soundFile, '-c:a', 'libmp3lame', mp3File]);
});
afterAll(() => rmSync(folder, { recursive: true }));
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockReturnValue();
});

const film = { width: 320, height: 240, frameRate: 30, inputMode: 'h264-stream' } as const;
/**
 * The recording lasts 5 s and the film 4 s, so the last second of the sound has to be left out.
 */
const wholeSound: AudioMuxOptions = {
  audioMode: 'copy-source',
  audioSourcePath: recording,
  outputDurationSec: 4,
};

/**
 * Tests pass their own resolver to use another program, to count how often it's asked for, or to
 * act at the moment when it is. ffprobe stays the real one.
 */
async function start(resolveFfmpegPath: () => string | Promise<string> = () => 'ffmpeg') {
  const context = createTestContext();
  const programs = { resolveFfmpegPath, resolveFfprobePath: () => 'ffprobe' };
  registerNativeExportIpc(context, programs);
  // A sound source has to be approved before it may be read. silentFilm isn't in this list, and
  // the test of refused sounds relies on that.
  for (const path of [recording, soundFile, mp3File, lateRecording]) {
    await context.approvedMedia.approveMediaPathWithRealpath(path);
  }
  const page = context.page();
  let requestId = 0;

  // A refused start doesn't fail here. Tests that expect a refusal send the request themselves and
  // look at the reply.
  const open = async (options: NativeVideoExportStartOptions = film) => {
    const { sessionId = '' } = await page.request('native-video-export-start', options);
    return sessionId;
  };
  // The ids count on from 1 over all sessions of one start, so results can be matched to writes. A
  // tell has no reply; the outcome comes as a message that results() collects.
  const write = (sessionId: string, ...frameDataList: Uint8Array[]) => {
    requestId++;
    const request = { sessionId, requestId, frameDataList };
    page.tell('native-video-export-write-frames-async', request);
  };
  const results = () => page.received('native-video-export-write-frame-result').flat();
  const finish = (sessionId: string, audio?: AudioMuxOptions) =>
    page.request('native-video-export-finish', sessionId, audio);
  // Goes the whole way of a page: open, one write at position 0, close. The path that comes back
  // is therefore a managed temp, which the mux and discard handlers accept.
  const openStream = async (data: Uint8Array, extension: string) => {
    const { streamId = '', tempPath = '' } = await page.request('export-stream-open', {
      extension,
    });
    await page.request('export-stream-write', streamId, 0, data);
    await page.request('export-stream-close', streamId);
    return tempPath;
  };
  // Folders count as entries beside the files in them, so the expected lengths are not numbers of
  // films.
  const leftovers = () => readdirSync(context.directories.lastingTemp, { recursive: true });
  return { ...context, page, open, write, results, finish, openStream, leftovers };
}

/** FFmpeg, whose process can be found by the number in a file. */
function createFindableFfmpeg() {
  const [path, pidFile] = [join(folder, 'ffmpeg'), join(folder, 'pid')];
  // Another one's number may still be in it.
  rmSync(pidFile, { force: true });
  // The shell writes its own process number and exec then puts FFmpeg in its place under the same
  // number. Without exec, a kill would hit the shell and leave FFmpeg running.
  writeFileSync(path, `#!/bin/sh\necho $$ > '${pidFile}'\nexec ffmpeg "$@"\n`, { mode: 0o755 });
  // Read anew at each call, as FFmpeg starts later. Until the script has run there is no file and
  // this throws, which vi.waitFor takes as a reason to try again.
  const pid = () => Number(readFileSync(pidFile, 'utf8'));
  return {
    path,
    kill: () => process.kill(pid(), 'SIGKILL'),
    // Linux shows a process as a folder in /proc until it has ended and its parent has collected
    // it.
    isRunning: () => existsSync(`/proc/${pid()}`),
  };
}

/** `[from ms, second of the recording]`; null for silence. */
function expectSound(path: string, ...expected: [fromMs: number, second: number | null][]) {
  // Comparing the whole list also finds a stretch too many or too few. Silence is listed with 0
  // Hz.
  const { tones } = listen(path);
  expect(tones.map(({ hz }) => hz)).toEqual(
    expected.map(([, second]) => (second === null ? 0 : toneOfSecond(second))),
  );
  // The lists are equally long by now, so every tone has its expected start. [1000, 1] accepts a
  // start of 976 or 1024 ms, but not one of 1025.
  for (const [i, { fromMs }] of tones.entries()) {
    expect(Math.abs(fromMs - expected[i]![0])).toBeLessThan(25);
  }
}

test('video that a page sends in pieces becomes a film with the sound of its recording', async () => {
  const { open, write, results, finish, leftovers } = await start();
  const sessionId = await open();
  // The bounds can be fractions, but subarray cuts off both in the same way, so neighbours meet
  // without a gap or an overlap. The cuts pay no heed to where a frame ends.
  const pieces = Array.from({ length: 40 }, (_, i) =>
    stream.subarray((i * stream.length) / 40, ((i + 1) * stream.length) / 40),
  );
  // Four pieces go into one write, which makes ten writes with the ids 1 to 10.
  for (let i = 0; i < pieces.length; i += 4) write(sessionId, ...pieces.slice(i, i + 4));
  // Asked for without waiting for the results of the writes. The finish must still take in what
  // was sent before it.
  const reply = await finish(sessionId, wholeSound);
  expect(reply).toMatchObject({ success: true, encoderName: 'h264-stream-copy' });
  expect(results()).toEqual(
    Array.from({ length: 10 }, (_, i) => ({ sessionId, requestId: i + 1, success: true })),
  );
  // Hides the outer film: here it's the path of the finished file.
  const film = reply.tempPath!;
  expect(await probeVideoStreamStats('ffprobe', film)).toEqual({
    durationSec: 4,
    frameCount: 120,
    frameRate: 30,
  });
  // The recording's own sound starts about 50 ms late, and that silence has to stay or the sound
  // would run ahead of the picture.
  expectSound(film, [0, null], [50, 0], [1000, 1], [2000, 2], [3000, 3]);
  expect(leftovers()).toHaveLength(2);
});

/**
 * Makes pieces of 200 ms. At speed 0.5 one of them fills 400 ms of film, so the five used below
 * turn the second from 1000 to 2000 into the first 2000 ms.
 */
const speeds = (speed: number, ...starts: number[]) =>
  starts.map((startMs) => ({ startMs, endMs: startMs + 200, speed }));

// A row holds options and the tones they should give. For the trim, 1000 to 2000 fills the first
// second of film, then 3500 to 5000 follows: the rest of second 3 from 1000 and second 4 from
// 1500. In the edited row, 2000 to 3000 at double speed fills film from 2000 to 2500, and second 4
// is reached at 3500. The late recording shifts its tones by 150 ms, so 50 becomes 200.
test.each<[string, AudioMuxOptions, ...[number, number | null][]]>([
  [
    'taken over as it is where the film can hold it',
    { audioMode: 'copy-source', audioSourcePath: soundFile, audioSourceCodec: 'mp4a.40.2' },
    [0, null],
    [50, 0],
    [1000, 1],
    [2000, 2],
    [3000, 3],
  ],
  [
    'cut where the film is',
    {
      audioMode: 'trim-source',
      trimSegments: [
        { startMs: 1000, endMs: 2000 },
        { startMs: 3500, endMs: 5000 },
      ],
    },
    [0, 1],
    [1000, 3],
    [1500, 4],
  ],
  [
    'as slow and as fast as the film, also after many changes',
    {
      audioMode: 'edited-track',
      editedTrackStrategy: 'filtergraph-fast-path',
      audioSourceSampleRate: 48_000,
      editedTrackSegments: [
        ...speeds(0.5, 1000, 1200, 1400, 1600, 1800),
        { startMs: 2000, endMs: 3000, speed: 2 },
        { startMs: 3000, endMs: 4500, speed: 1 },
      ],
    },
    // A first piece with another speed begins with a moment of silence.
    [18, 1],
    [2000, 2],
    [2500, 3],
    [3500, 4],
  ],
  [
    'on the clock of its picture, which can begin later than at 0',
    { audioMode: 'copy-source', audioSourcePath: lateRecording },
    [0, null],
    [200, 0],
    [1150, 1],
    [2150, 2],
    [3150, 3],
  ],
  [
    'cut on that clock, also where there is none yet',
    {
      audioMode: 'trim-source',
      audioSourcePath: lateRecording,
      trimSegments: [
        { startMs: 0, endMs: 1000 },
        { startMs: 1000, endMs: 2000 },
        { startMs: 2150, endMs: 4150 },
      ],
    },
    [0, null],
    [200, 0],
    [1150, 1],
    [2000, 2],
    [3000, 3],
  ],
])('the sound of a recording is %s', async (_, audio, ...sound) => {
  const { page, openStream } = await start();
  const film = await openStream(readFileSync(silentFilm), 'mp4');
  // The row comes last, so its own source replaces the recording where it names one.
  const options = { audioSourcePath: recording, outputDurationSec: 4, ...audio };
  const { tempPath } = await page.request('mux-exported-video-audio-from-path', film, options);
  expectSound(tempPath!, ...sound);
});

// The source beeps at each half second. Taken over, the beeps stay at 500, 1000 and 1500. Cut from
// 1250 on, those at 1500, 2000 and 2500 move to 250, 750 and 1250.
test.each<[string, AudioMuxOptions, number[]]>([
  ['taken over', { audioMode: 'copy-source' }, [500, 1000, 1500]],
  [
    'cut',
    { audioMode: 'trim-source', trimSegments: [{ startMs: 1250, endMs: 3000 }] },
    [250, 750, 1250],
  ],
])('sound whose file begins before 0 stays in time when it is %s', async (_, audio, beeps) => {
  const beeping = join(folder, 'beeping.webm');
  // A 1000 Hz tone that sounds for the first 0.1 s of every 0.5 s.
  const wave = "aevalsrc='0.8*sin(2*PI*1000*t)*lt(mod(t,0.5),0.1)':s=48000:d=5";
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', wave, beeping]);
  const { page, openStream, approvedMedia } = await start();
  await approvedMedia.approveMediaPathWithRealpath(beeping);
  const film = await openStream(readFileSync(silentFilm), 'mp4');
  // 1.7 s ends after the beep at 1500 is over and before the cut sound would beep again at 1750.
  const options = { ...audio, audioSourcePath: beeping, outputDurationSec: 1.7 };
  const { tempPath } = await page.request('mux-exported-video-audio-from-path', film, options);
  // Leaves out the beep at the very start, which the uncut sound has and the expected lists don't
  // name.
  const heard = findBeeps(decodeSound(tempPath!), 0.1).filter((ms) => ms > 100);
  // A precision of -0.6 allows 10^0.6 / 2, about 2 ms to either side.
  expect(heard).toEqual(beeps.map((ms) => expect.closeTo(ms, -0.6)));
});

test('a sound that names another file brings nothing of that into the film', async () => {
  const { page, openStream, approvedMedia } = await start();
  const film = await openStream(readFileSync(silentFilm), 'mp4');
  const gift = join(folder, 'gift.mic.wav');
  // An ID3 header of 10 bytes announces 10 more, so the tag ends at byte 20 and the script begins
  // right behind it.
  const tag = 'ID3\x04\0\0\0\0\0\x0a'.padEnd(20, '\0');
  // The script names the recording beside it, a file that exists and has sound. The error expected
  // below therefore has to come from refusing the script, not from a missing file.
  writeFileSync(gift, `${tag}ffconcat version 1.0\nfile recording.webm\n`);
  await approvedMedia.approveMediaPathWithRealpath(gift);
  const audio = { audioMode: 'copy-source', audioSourcePath: gift } as const;
  expect(await page.request('mux-exported-video-audio-from-path', film, audio)).toMatchObject({
    success: false,
    error: expect.stringContaining('The sound file “gift.mic.wav” can’t be read'),
  });
});

/** What is heard of a sound that FFmpeg makes, from a place of it on and at a speed. */
async function playAtSpeed(wave: string, startMs: number, speed: number): Promise<Float32Array> {
  // Compressed as recordings are, so that FFmpeg can begin to read only at some places.
  const sound = join(folder, `speed-${startMs}-${speed}.flac`);
  const input = ['-f', 'lavfi', '-i', `aevalsrc='${wave}':s=48000:d=9`];
  execFileSync('ffmpeg', ['-v', 'error', ...input, sound]);
  const { page, openStream, approvedMedia } = await start();
  await approvedMedia.approveMediaPathWithRealpath(sound);
  const film = await openStream(readFileSync(silentFilm), 'mp4');
  // The film lasts 4 s, so 4000 * speed ms of sound are needed to fill it. From 1000 at speed 0.5
  // that's the stretch from 1000 to 3000.
  const { tempPath } = await page.request('mux-exported-video-audio-from-path', film, {
    audioMode: 'edited-track',
    editedTrackStrategy: 'filtergraph-fast-path',
    audioSourcePath: sound,
    audioSourceSampleRate: 48_000,
    editedTrackSegments: [{ startMs, endMs: startMs + 4000 * speed, speed }],
    outputDurationSec: 4,
  });
  return decodeSound(tempPath!);
}

test.each([0.5, 0.75])('knocks are heard when they are seen at speed %d', async (speed) => {
  // The gap between knocks shrinks with the speed: 0.3 s in the source at 0.5 becomes 0.6 s in the
  // film. Each knock starts loud and fades within hundredths of a second, which gives it a clear
  // beginning.
  const knock = `0.8*sin(2*PI*1000*t)*exp(-100*mod(t,${0.6 * speed}))`;
  // In 4 s there are seven knocks, from 0 to 3600 ms. The one at 0 is dropped, as it has nothing
  // before it to begin from.
  const heard = findBeeps(await playAtSpeed(knock, 0, speed), 0.25).slice(1);
  expect(heard).toHaveLength(6);
  // Positive where a knock is heard too early: the first one left should be at 600 ms, the next at
  // 1200. After sorting, index 3 of the six is a middle value, so a single stray knock doesn't
  // decide.
  const earliness = heard.map((ms, index) => 600 * (index + 1) - ms).sort((a, b) => a - b);
  expect(Math.abs(earliness[3]!)).toBeLessThan(13);
});

test('nothing from before a cut is heard where a slow clip begins', async () => {
  // The tone stops at 1 s, just where the clip begins. Whatever is louder than 0.01 must come from
  // before the cut.
  const heard = await playAtSpeed('0.8*sin(2*PI*1000*t)*lt(t,1)', 1000, 0.5);
  expect(heard.every((sample) => Math.abs(sample) < 0.01)).toBe(true);
});

test('an FFmpeg that is killed fails what is written and the film, with the reason', async () => {
  const ffmpeg = createFindableFfmpeg();
  const { open, write, results, finish, leftovers } = await start(() => ffmpeg.path);
  const sessionId = await open();
  // This small write succeeds while FFmpeg lives. It accounts for the undefined at the head of the
  // errors below.
  write(sessionId, stream.subarray(0, 1000));
  await vi.waitFor(() => expect(results()).toHaveLength(1));
  await vi.waitFor(() => expect(ffmpeg.isRunning()).toBe(true));
  ffmpeg.kill();
  // The next writes must come after the end of the process, or they could still succeed.
  await vi.waitFor(() => expect(ffmpeg.isRunning()).toBe(false));
  for (let i = 0; i < 3; i++) write(sessionId, stream);
  const reason = 'FFmpeg exited with code unknown (signal SIGKILL)';
  // The reason of the dead process reaches the finish as well as the writes; the finish puts
  // “Error: ” in front.
  expect(await finish(sessionId)).toEqual({ success: false, error: `Error: ${reason}` });
  expect(results().map(({ error }) => error)).toEqual([undefined, reason, reason, reason]);
  expect(leftovers()).toEqual([]);
});

test('a full disk is called that', async () => {
  const program = join(folder, 'full-disk');
  const complaint = 'av_interleaved_write_frame(): No space left on device';
  // The script ignores its input and just complains and exits. The advice below can therefore only
  // stem from what it printed.
  writeFileSync(program, `#!/bin/sh\necho '${complaint}' >&2\nexit 228\n`, { mode: 0o755 });
  const { open, write, results, finish } = await start(() => program);
  const sessionId = await open();
  for (let i = 0; i < 100; i++) write(sessionId, stream);
  const advice = 'The disk is full. Free some space and try again.';
  expect(await finish(sessionId)).toEqual({ success: false, error: `Error: ${advice}` });
  // A late write has to give the same advice and not merely say that its pipe is closed.
  expect(results().at(-1)).toMatchObject({ success: false, error: advice });
});

test('a cancel ends FFmpeg and every write that waits', async () => {
  const ffmpeg = createFindableFfmpeg();
  const { page, open, write, results, finish, leftovers } = await start(() => ffmpeg.path);
  const sessionId = await open();
  await vi.waitFor(() => expect(ffmpeg.isRunning()).toBe(true));
  // 50 writes with the stream twice in each are far more than FFmpeg has taken when the cancel
  // comes, so the last ones still wait.
  for (let i = 0; i < 50; i++) write(sessionId, stream, stream);
  const cancelled = 'Native video export session was cancelled';
  // Not awaited, so that the cancel meets a finish that is under way.
  const finishing = finish(sessionId);
  const cancel = () => page.request('native-video-export-cancel', sessionId);
  // Two cancels at once both succeed, and so does the later one for a session that is already
  // gone. A page needn't know whether it was first.
  expect(await Promise.all([cancel(), cancel()])).toEqual([{ success: true }, { success: true }]);
  // Checked without waiting: the reply to a cancel promises that the process and its files are
  // gone.
  expect(ffmpeg.isRunning()).toBe(false);
  expect(leftovers()).toEqual([]);
  expect(results()).toHaveLength(50);
  expect(results().at(-1)).toMatchObject({ success: false, error: cancelled });
  expect(await finishing).toEqual({ success: false, error: `Error: ${cancelled}` });
  expect(await cancel()).toEqual({ success: true });
  // The session no longer exists, yet the write still gets a result, so a page doesn't wait for
  // one in vain.
  write(sessionId, stream);
  await vi.waitFor(() =>
    expect(results().at(-1)).toMatchObject({ error: 'Invalid native export session' }),
  );
});

test('a quit ends FFmpeg and leaves nothing of what it was writing', async () => {
  const ffmpeg = createFindableFfmpeg();
  const { shell, open, write, leftovers } = await start(() => ffmpeg.path);
  write(await open(), stream);
  await vi.waitFor(() => expect(ffmpeg.isRunning()).toBe(true));
  shell.app.quit();
  // The quit itself returns at once; this promise settles when the cleanup is through.
  await shell.app.cleanup;
  expect(ffmpeg.isRunning()).toBe(false);
  expect(leftovers()).toEqual([]);
});

test.each(['cancels', 'closes its window'])(
  'a page that %s while the film gets its sound has no film',
  async (way) => {
    let onMux = () => {};
    let calls = 0;
    // FFmpeg is asked for once at the start and a second time for the sound. The second call is
    // the moment at which the page gives up.
    const { page, open, write, openStream, finish, leftovers } = await start(() => {
      if (++calls === 2) onMux();
      return 'ffmpeg';
    });
    const sessionId = await open();
    // Set only now, because the cancel needs the session id. The resolver looks the variable up at
    // each call and so finds the new function.
    onMux = () => {
      if (way === 'cancels') void page.request('native-video-export-cancel', sessionId);
      else page.window.close();
    };
    write(sessionId, stream);
    // One byte is no readable sound, but the cancel is what must be reported. The file also has to
    // be gone at the end.
    const editedAudioPath = await openStream(Uint8Array.of(1), 'wav');
    expect(await finish(sessionId, { ...wholeSound, editedAudioPath })).toEqual({
      success: false,
      error: 'Error: Native video export session was cancelled',
    });
    // Nobody awaits the cancel or the closing of the window, so the files may vanish a little
    // after the reply.
    await vi.waitFor(() => expect(leftovers()).toEqual([]));
  },
);

test('discarding a film that is getting its sound ends that', async () => {
  let onMux = () => {};
  const { page, openStream, leftovers } = await start(() => {
    onMux();
    return 'ffmpeg';
  });
  const film = await openStream(readFileSync(silentFilm), 'mp4');
  // Takes effect after the film is stored, so the discard comes when the mux asks for FFmpeg, with
  // the film in use.
  onMux = () => void page.request('discard-exported-temp', film);
  const reply = await page.request('mux-exported-video-audio-from-path', film, wholeSound);
  expect(reply).toEqual({ success: false, error: 'Error: Export cancelled' });
  expect(leftovers()).toEqual([]);
});

test('rendered sound is taken from the file that the page wrote, which goes', async () => {
  const { page, openStream, leftovers } = await start();
  const sound = join(folder, 'sound.wav');
  // -ss behind the input drops the first second, so second 1 of the recording is heard at 0.
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-i', recording, '-ss', '1', sound]);
  const editedAudioPath = await openStream(readFileSync(sound), 'wav');
  const mix = {
    audioMode: 'edited-track',
    editedTrackStrategy: 'offline-render-fallback',
  } as const;
  const film = readFileSync(silentFilm);
  const mux = (audio: AudioMuxOptions) => page.request('mux-exported-video-audio', film, audio);
  const { tempPath } = await mux({ ...mix, editedAudioPath, outputDurationSec: 4 });
  expectSound(tempPath!, [0, 1], [1000, 2], [2000, 3], [3000, 4]);
  // One finished film accounts for two entries, and for four after the second. A sound file left
  // behind would raise the number.
  expect(leftovers()).toHaveLength(2);

  const written = await openStream(readFileSync(sound), 'wav');
  const encoded = await page.request('encode-exported-audio', written);
  // Encoding uses up the file that the page wrote and replies with a new temp, which the next mux
  // takes in turn.
  expect(existsSync(written)).toBe(false);
  const second = await mux({ ...mix, editedAudioPath: encoded.tempPath, outputDurationSec: 4 });
  expectSound(second.tempPath!, [0, 1], [1000, 2], [2000, 3], [3000, 4]);
  expect(leftovers()).toHaveLength(4);

  const refused = {
    success: false,
    error: 'Error: Edited audio data is missing for native export',
  };
  // This file lies outside the managed temps. Both requests refuse it, and they must not delete it
  // as they do with a page's own file.
  expect(await mux({ ...mix, editedAudioPath: sound })).toEqual(refused);
  expect(await page.request('encode-exported-audio', sound)).toEqual(refused);
  expect(existsSync(sound)).toBe(true);
  expect(leftovers()).toHaveLength(4);
});

const fast = { audioMode: 'edited-track', editedTrackStrategy: 'filtergraph-fast-path' } as const;
const piece = { startMs: 0, endMs: 1000, speed: 1 };

test.each<[string, AudioMuxOptions, string]>([
  ['a file that nobody opened', { audioSourcePath: silentFilm }, 'can’t be read'],
  ['a file that is gone', { audioSourcePath: '/gone.webm' }, '/gone.webm is missing'],
  ['no file', { audioSourcePath: null }, 'can’t be read'],
  ['endless sound', { outputDurationSec: Number.POSITIVE_INFINITY }, 'not a usable number'],
  [
    'cuts without an end',
    { audioMode: 'trim-source', trimSegments: [{ startMs: 0, endMs: Number.NaN }] },
    'incomplete',
  ],
  [
    'a speed beyond FFmpeg',
    { ...fast, audioSourceSampleRate: 48_000, editedTrackSegments: [{ ...piece, speed: 2.5 }] },
    'incomplete',
  ],
  ['an unknown rate', { ...fast, editedTrackSegments: [piece] }, 'incomplete'],
])('%s is refused as sound, and the film waits for another one', async (_, audio, reason) => {
  const { page, openStream, leftovers } = await start();
  const film = await openStream(readFileSync(silentFilm), 'mp4');
  // Alone, wholeSound would be accepted. The fields of a row replace its own, so the refusal is
  // due to what the row changes.
  const options = { ...wholeSound, ...audio };
  const reply = await page.request('mux-exported-video-audio-from-path', film, options);
  expect(reply).toMatchObject({ success: false, error: expect.stringContaining(reason) });
  // Uses the same film again: a refusal must not use it up, or the page would have nothing left to
  // add another sound to.
  expect(await page.request('mux-exported-video-audio-from-path', film, wholeSound)).toMatchObject({
    success: true,
  });
  expect(leftovers()).toHaveLength(2);
});

/**
 * Serves as the name under which the page's file is found and is also written at the beginning of
 * that file.
 */
const pageFile = 'what the page’s file begins with';
const storedFilm: NativeVideoExportStartOptions = {
  ...{ width: 64, height: 48, frameRate: 30, bitrate: 1_000_000 },
  inputMode: 'stored-frames',
  partsAtOnce: 2,
  trialFile: pageFile,
};

/** A file of a page with frames that become brighter. */
function storeFrames(count: number, path = join(folder, 'frames')): string {
  // 1.5 bytes per pixel: a full plane of brightness and two colour planes of a quarter each, 4608
  // bytes for 64 by 48.
  const bytes = 1.5 * 64 * 48;
  // 128 is the neutral value of the colour planes, so the frames are gray.
  const data = Buffer.alloc(STORED_FRAMES_START + count * bytes, 128);
  data.write(pageFile);
  for (let place = 0; place < count; place++) {
    const start = STORED_FRAMES_START + place * bytes;
    // Fills just the brightness plane of this frame: 40 for the first, 110 for the eighth.
    data.fill(40 + 10 * place, start, start + 64 * 48);
  }
  writeFileSync(path, data);
  return path;
}

test('parts of a film that a page stores are encoded in any order, in the colours of videos', async () => {
  const { page, shell, open, finish } = await start();
  shell.app.pageFiles.set(pageFile, storeFrames(8));
  const sessionId = await open(storedFilm);
  const encode = (part: number, places: number[], isPartDone = true) =>
    page.request('native-video-export-encode-stored-frames', sessionId, {
      ...{ part, places, isPartDone, file: pageFile },
    });
  // Sent together and out of order. Part 1 comes in two requests, of which the second completes
  // it, and part 0 comes last. The film must still follow the numbers of the parts.
  const replies = await Promise.all([
    encode(1, [4, 5], false),
    encode(2, [7]),
    encode(1, [6]),
    encode(0, [0, 1, 2, 3]),
  ]);
  expect(replies).toEqual(Array(4).fill({ success: true }));
  const { tempPath, encoderName } = await finish(sessionId);
  expect(encoderName).toBe('libx264');
  const read = (program: string, ...args: string[]) =>
    execFileSync(program, ['-v', 'error', ...args]);
  // Shrinks a frame to one pixel of gray, so the output has one byte per frame.
  const pixels = read(
    ...(['ffmpeg', '-i', tempPath!, '-vf', 'scale=1:1', '-pix_fmt', 'gray'] as const),
    ...['-f', 'rawvideo', '-'],
  );
  // Turns full-range gray back into the stored brightness and that into a place. Place 3 is stored
  // as 70 and read as about 63; 63 * 219 / 255 + 16 is about 70, and (70 - 40) / 10 gives 3.
  const toPlace = (gray: number) => Math.round(((gray * 219) / 255 + 16 - 40) / 10);
  expect([...pixels].map(toPlace)).toEqual([0, 1, 2, 3, 4, 5, 6, 7]);
  const entries = 'stream=color_range,color_space,color_transfer,color_primaries';
  const colors = read('ffprobe', '-show_entries', entries, '-of', 'csv=p=0', tempPath!);
  expect(`${colors}`.trim()).toBe('tv,bt709,bt709,bt709');
});

test('a film gets its sound while its frames are encoded', async () => {
  const { page, shell, open, finish, leftovers } = await start();
  shell.app.pageFiles.set(pageFile, storeFrames(1));
  const addSound = (sessionId: string, audio: AudioMuxOptions) =>
    page.request('native-video-export-add-sound', sessionId, audio);
  const encode = async (sessionId: string) => {
    // The same stored frame 120 times makes 4 s at 30 frames a second, as long as the sound.
    const places = Array(120).fill(0);
    await page.request('native-video-export-encode-stored-frames', sessionId, {
      ...{ part: 0, places, isPartDone: true, file: pageFile },
    });
    return (await finish(sessionId)).tempPath!;
  };

  const withSound = await open(storedFilm);
  // Awaited only after the film is finished, so the sound is prepared beside the encoding.
  const ready = addSound(withSound, wholeSound);
  const film = await encode(withSound);
  expect(await ready).toEqual({ success: true });
  expectSound(film, [0, null], [50, 0], [1000, 1], [2000, 2], [3000, 3]);
  expect(leftovers()).toHaveLength(2);

  const withMp3 = await open(storedFilm);
  const mp3 = { ...wholeSound, audioSourcePath: mp3File, audioSourceCodec: 'mp3' };
  expect(await addSound(withMp3, mp3)).toEqual({ success: true });
  const copied = await encode(withMp3);
  expectSound(copied, [0, null], [50, 0], [1000, 1], [2000, 2], [3000, 3]);

  const withoutSound = await open(storedFilm);
  const missing = { ...wholeSound, audioSourcePath: '/missing.mp4' };
  // A sound that fails is reported in its own reply. The session lives on and yields the film with
  // its 120 frames.
  expect(await addSound(withoutSound, missing)).toMatchObject({ success: false });
  expect(await probeVideoStreamStats('ffprobe', await encode(withoutSound))).toMatchObject({
    frameCount: 120,
  });
});

test('an encoder that breaks ends the film with its reason', async () => {
  const path = join(folder, 'ffmpeg-that-breaks');
  // Breaks only where the arguments mention rawvideo, and only after 9 bytes of input, so it fails
  // in the middle of its work. Other calls reach the real FFmpeg.
  const breaking =
    'case "$*" in *rawvideo*) head -c 9 > /dev/null; echo "It broke" >&2; exit 1;; esac';
  writeFileSync(path, `#!/bin/sh\n${breaking}\nexec ffmpeg "$@"\n`, { mode: 0o755 });
  const { page, shell, open, finish, leftovers } = await start(() => path);
  shell.app.pageFiles.set(pageFile, storeFrames(1));
  const sessionId = await open(storedFilm);
  // The reply isn't looked at, since the break may come before or after it. The finish has to name
  // the reason.
  await page.request('native-video-export-encode-stored-frames', sessionId, {
    ...{ part: 0, places: [0], isPartDone: false, file: pageFile },
  });
  const reply = await finish(sessionId);
  expect(reply).toMatchObject({ success: false, error: expect.stringContaining('It broke') });
  expect(leftovers()).toEqual([]);
});

test('a cancel closes the files of the page, also while frames wait for others', async () => {
  const path = join(folder, 'ffmpeg-that-waits');
  // Stands in for an encoder that starts but reads nothing, so frames that are sent to it get
  // stuck.
  const waiting = 'case "$*" in *rawvideo*) exec sleep 100;; esac';
  writeFileSync(path, `#!/bin/sh\n${waiting}\nexec ffmpeg "$@"\n`, { mode: 0o755 });
  const { page, shell, open } = await start(() => path);
  shell.app.pageFiles.set(pageFile, storeFrames(1));
  // Keeps the promises that openPageFile returns, through which the test gets at the opened files
  // later.
  const opened = vi.spyOn(shell.app, 'openPageFile');
  const sessionId = await open(storedFilm);
  const encode = () =>
    page.request('native-video-export-encode-stored-frames', sessionId, {
      ...{ part: 0, places: Array(120).fill(0), isPartDone: false, file: pageFile },
    });
  const replies = [encode(), encode()];
  // Both requests must have opened their file before the cancel, or there would be nothing to
  // close.
  await expect.poll(() => opened.mock.calls.length).toBe(2);
  await page.request('native-video-export-cancel', sessionId);
  expect(await Promise.all(replies)).toMatchObject([{ success: false }, { success: false }]);
  const files = await Promise.all(opened.mock.results.map(({ value }) => value));
  // Node sets the fd of a closed file handle to -1.
  expect(files.map((file) => file.fd)).toEqual([-1, -1]);
});

test('a page learns that it has to encode by itself, and FFmpeg is asked only once', async () => {
  const path = join(folder, 'ffmpeg-without-x264');
  // Notes each call in a log and lists an encoder other than x264, whatever it's asked.
  const answer = `#!/bin/sh\necho asked >> ${path}.log\necho " V....D mpeg4  MPEG-4"\n`;
  writeFileSync(path, answer, { mode: 0o755 });
  const { page, shell, leftovers } = await start(() => path);
  // The preparation may already ask FFmpeg. The two starts after it have to share its answer, as
  // the log shows with its single line.
  page.tell('native-video-export-prepare');
  const ask = () => page.request('native-video-export-start', storedFilm);
  expect(await ask()).toEqual({
    success: false,
    error: 'Error: The files of pages can’t be read',
  });
  // No frames are needed for the trial; the beginning of the file is enough.
  shell.app.pageFiles.set(pageFile, storeFrames(0));
  expect(await ask()).toEqual({
    success: false,
    error: 'Error: This FFmpeg was built without x264',
  });
  expect(readFileSync(`${path}.log`, 'utf8')).toBe('asked\n');
  expect(leftovers()).toEqual([]);
});

test('raw frames are encoded upright and in their colours, with the encoder that works', async () => {
  const resolveFfmpegPath = vi.fn(() => 'ffmpeg');
  const { page, open, finish } = await start(resolveFfmpegPath);
  const size = { width: 64, height: 48, frameRate: 10 };
  const frame = new Uint8Array(64 * 48 * 4);
  // Rows come from the bottom up: below green, above red.
  for (let i = 0; i < frame.length; i += 4)
    frame.set(i < frame.length / 2 ? [0, 200, 0, 255] : [200, 0, 0, 255], i);
  const sessionId = await open(size);
  // The middle frame is one byte short of 64 * 48 * 4 = 12288 and is refused without harm to its
  // neighbours.
  for (const [requestId, frameData] of [frame, frame.subarray(1), frame].entries()) {
    page.tell('native-video-export-write-frame-async', { sessionId, requestId, frameData });
  }
  const { tempPath, encoderName } = await finish(sessionId);
  expect(encoderName).toMatch(/^(libx264|h264_\w+)$/);
  // The refusal, id 1, arrives first: it needs no FFmpeg, whereas the result of frame 0 waits for
  // its write.
  expect(page.received('native-video-export-write-frame-result').flat()).toMatchObject([
    {
      requestId: 1,
      error: 'Native video export expected 12288 bytes per frame but received 12287',
    },
    { requestId: 0, success: true },
    { requestId: 2, success: true },
  ]);
  const decode = [
    '-i',
    tempPath!,
    '-vf',
    'scale=out_range=full',
    '-pix_fmt',
    'rgb24',
    '-f',
    'rawvideo',
    '-',
  ];
  const pixels = execFileSync('ffmpeg', ['-v', 'error', ...decode]);
  // Two frames with 3 bytes per pixel: the refused one left nothing in the film.
  expect(pixels).toHaveLength(2 * 64 * 48 * 3);
  const colorAt = (x: number, y: number) => [
    ...pixels.subarray((y * 64 + x) * 3, (y * 64 + x) * 3 + 3),
  ];
  // A precision of -1 allows a difference of less than 5, as encoding changes colours slightly.
  const near = (...color: number[]) => color.map((value) => expect.closeTo(value, -1));
  // Row 8 lies in the upper half and row 40 in the lower one. Red above green shows that the rows
  // were turned round.
  expect([colorAt(32, 8), colorAt(32, 40)]).toEqual([near(200, 0, 0), near(0, 200, 0)]);
});

test.each([
  [{ width: 321 }, 'even output dimensions'],
  [{ height: Number.NaN }, 'even output dimensions'],
  [{ frameRate: Number.POSITIVE_INFINITY }, 'frame rate'],
])('a film of %j is refused before anything is started', async (options, reason) => {
  const resolveFfmpegPath = vi.fn(() => 'ffmpeg');
  const { page } = await start(resolveFfmpegPath);
  expect(await page.request('native-video-export-start', { ...film, ...options })).toEqual({
    success: false,
    error: expect.stringContaining(reason),
  });
  // The options are checked before FFmpeg is even looked for, so a refusal leaves nothing to clean
  // up.
  expect(resolveFfmpegPath).not.toHaveBeenCalled();
});

test('an FFmpeg that can’t be started fails the start, so that the page goes another way', async () => {
  // There is no such file, so the process can't be spawned. That has to show in the reply to the
  // start, before the page sends frames.
  const { page, leftovers } = await start(() => join(folder, 'no-ffmpeg'));
  expect(await page.request('native-video-export-start', film)).toMatchObject({
    success: false,
    error: expect.stringContaining('ENOENT'),
  });
  expect(leftovers()).toEqual([]);
});
