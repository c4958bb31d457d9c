/*
 * Records small films with ffmpeg whose pictures tell their own number by brightness, has the page
 * decode them, and checks which picture is shown at which moment. The expected frames follow from
 * source times at 30 frames a second, so a wrong seek, a lost frame or a repeated one shows up as
 * a wrong number. One page and one folder serve all tests. After each test, also after cancels and
 * failures, the page must have no frame left open and none closed twice.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { openPageModule, type PageModule } from '../tools/pageModule';
import { turnVideo } from '../tools/turnVideo';

let folder: string;
let browser: PageModule<typeof import('./decoding.page')>;

/** 4 s at 30 frames a second with a key frame each second; the brightness numbers the frames. */
const brightnessOf = (frame: number) => 16 + frame;

/**
 * Frame 0 has brightness 16 and the last, frame 119, has 135, which stays within the range of
 * video levels. Grey colour planes leave brightness as the one thing that changes.
 */
const NUMBERED = "color=s=64x64:r=30:d=4,geq=lum='16+N':cb=128:cr=128";

function record(name: string, ...options: string[]): string {
  return recordPicture(NUMBERED, name, ...options);
}

/**
 * Later options win, so a test can replace the key frame distance or the quality. There is no -y
 * here: ffmpeg does not overwrite a file unasked, so every recording needs a name of its own.
 */
function recordPicture(picture: string, name: string, ...options: string[]): string {
  const path = join(folder, name);
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', 'sine=440:d=4'],
    ...['-c:v', 'libx264', '-crf', '4', '-g', '30', '-pix_fmt', 'yuv420p', ...options, path],
  ]);
  return browser.mediaUrl(path);
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillary-decoding-'));
  browser = await openPageModule('tests/pages/decoding.page.ts');
});
afterAll(async () => {
  // The page may be missing if opening it failed; the folder is still removed then.
  await browser?.close();
  await rm(folder, { recursive: true, force: true });
});
afterEach(async () => {
  expect(await browser.call.readLedger()).toEqual({ open: 0, closedTwice: 0 });
});

const trim = (startMs: number, endMs: number) => ({ id: `trim-${startMs}`, startMs, endMs });

describe('a recording is decoded into the frames of the output', () => {
  test('one for each moment, with the picture of that moment', async () => {
    const { metadata, duration, frames } = await browser.call.decode(record('plain.mp4'), {
      frameRate: 30,
    });
    expect(metadata).toMatchObject({
      width: 64,
      height: 64,
      duration: 4,
      mediaStartTime: 0,
      frameRate: 30,
      hasAudio: true,
      audioCodec: 'mp4a.40.2',
      audioSampleRate: 44_100,
    });
    expect(duration).toBe(4);
    expect(frames).toHaveLength(120);
    for (const [index, frame] of frames.entries()) {
      expect(frame.outputMs).toBeCloseTo((index * 1000) / 30, 3);
      expect(frame.sourceMs).toBeCloseTo((index * 1000) / 30, 3);
      // Neighbouring frames differ by 1, and compression may shift the value a little. The exact
      // times are checked by the two lines above.
      expect(Math.abs(frame.brightness - brightnessOf(index))).toBeLessThan(2);
    }
  });

  test('without what was cut, at the speeds of the edit', async () => {
    const { duration, frames } = await browser.call.decode(record('cut.mp4'), {
      frameRate: 30,
      trimRegions: [trim(500, 1500), trim(1200, 2500), trim(3500, 4000)],
      speedRegions: [{ id: 'speed-1', startMs: 3000, endMs: 4000, speed: 2 }],
    });
    // 0 to 0.5 s, 2.5 to 3 s, and 3 to 3.5 s in half the time.
    expect(duration).toBe(1.25);
    // The first two cuts overlap and act as one from 0.5 to 2.5 s. The 1.25 s left make 37.5
    // frames, and the started one counts.
    expect(frames).toHaveLength(38);
    const shownAt = (index: number) => Math.round((frames[index]!.shownMs * 30) / 1000);
    // Frame 15 is at 0.5 s of the output, where the source jumps to 2.5 s, its frame 75. Frame 31
    // is one step into the fast part, so the source moves by two, from 90 to 92. Frame 37 is 7
    // steps in: 90 + 14 = 104.
    expect([0, 14, 15, 29, 30, 31, 37].map(shownAt)).toEqual([0, 14, 75, 89, 90, 92, 104]);
    for (const { shownMs, brightness } of frames) {
      const frame = Math.round((shownMs * 30) / 1000);
      expect(Math.abs(brightness - brightnessOf(frame))).toBeLessThan(2);
    }
  });

  test('in the order of the clips, some of it twice', async () => {
    const clip = (startMs: number, endMs: number, sourceStartMs: number) => ({
      id: `clip-${startMs}`,
      startMs,
      endMs,
      sourceStartMs,
      speed: 1,
    });
    // With 120 frames and a key frame distance of 300, there is no regular key frame after the
    // first. Going back from the clip at 3 s to the one at 0.5 s therefore means decoding from the
    // beginning.
    const { duration, frames } = await browser.call.decode(record('moved.mp4', '-g', '300'), {
      frameRate: 30,
      clipRegions: [clip(0, 1000, 3000), clip(1000, 2000, 500), clip(2000, 3000, 1000)],
    });
    expect(duration).toBe(3);
    const shown = frames.map(({ shownMs }) => Math.round((shownMs * 30) / 1000));
    const secondFrom = (frame: number) => Array.from({ length: 30 }, (_, index) => frame + index);
    // The second clip shows frames 15 to 44 and the third 30 to 59, so 30 to 44 appear twice.
    expect(shown).toEqual([...secondFrom(90), ...secondFrom(15), ...secondFrom(30)]);
  });

  test('as many as the sound is long, however many cuts there are', async () => {
    // Each of the 20 kept stretches is 3.5 frames long.
    const trimRegions = Array.from({ length: 20 }, (_, i) => trim(200 * i + 140, 200 * (i + 1)));
    const { duration, frames } = await browser.call.decode(record('cuts.mp4'), {
      frameRate: 25,
      trimRegions,
    });
    expect(duration).toBeCloseTo(2.8);
    expect(frames).toHaveLength(70);
  });

  // Those of the encoder also say when earlier pictures are to be forgotten.
  test.each([
    ['camera.mp4', '2', 'open-gop=1:b-pyramid=none:ref=3'],
    ['encoder.mp4', '3', 'open-gop=1:b-adapt=0:ref=4'],
    ['encoder.mkv', '3', 'open-gop=1:b-adapt=0:ref=4'],
    // Only the file calls them key pictures.
    ['unmarked.mp4', '3', 'open-gop=1:b-adapt=0:ref=4', '-bsf:v', 'filter_units=remove_types=6'],
  ])('also behind a cut, when pictures look beyond the key pictures, as in %s', async (...film) => {
    // The rows differ in length, so the extra ffmpeg options are gathered in a rest element.
    const [name, between, params, ...more] = film as [string, string, string, ...string[]];
    // Brightness climbs by 8 a frame and starts again after 16. The dark grid lines miss the byte
    // that readBrightness takes: column 8 of the middle row lies between them.
    const grid = 'if(lt(mod(X+40,80),4)+lt(mod(Y+45,90),4),30,60+8*mod(N,16))';
    const picture = `color=s=640x360:r=30:d=4,format=yuv420p,geq=lum='${grid}':cb='90+5*floor(N/16)':cr=128`;
    const options = ['-preset', 'veryfast', '-qp', '6', '-g', '45', '-bf', between];
    const source = recordPicture(picture, name, ...options, '-x264-params', params, ...more);
    // Keeps 0 to 0.3 s and 3.2 to 4 s, 33 frames in all. The second part starts at frame 96, while
    // the key frame distance of 45 puts a key picture at 90, so decoding has to start before the
    // cut.
    const edit = { frameRate: 30, trimRegions: [trim(300, 3200)] };
    const { frames } = await browser.call.decode(source, edit);
    // The sound of some ends later than the picture.
    expect(frames.length).toBeGreaterThanOrEqual(33);
    for (const { shownMs, brightness } of frames) {
      const number = Math.round((shownMs * 30) / 1000);
      // A neighbouring frame would be off by 8, so a limit of 4 tells them apart.
      expect(Math.abs(brightness - (60 + 8 * (number % 16)))).toBeLessThan(4);
    }
  });

  test('at the times that the editor shows, when the file starts late', async () => {
    const { frames } = await browser.call.decode(record('late.mkv', '-output_ts_offset', '2'), {
      frameRate: 30,
    });
    // Two seconds of waiting and 4 s of film make 180 frames. The first picture, at 2000 ms, fills
    // frames 0 to 59 and is also the right one for frame 60.
    expect(frames).toHaveLength(180);
    expect(frames.slice(0, 61).every(({ shownMs }) => shownMs === 2000)).toBe(true);
    expect(frames[90]!.shownMs).toBe(3000);
  });
});

test('a recording without new frames keeps its last one, and shows nothing too early', async () => {
  const changes = [0, 400, 1400];
  const recording = await browser.call.recordStillScreen(changes, 2500);
  const whole = await browser.call.decode(recording, { frameRate: 30 });
  // The same picture is delivered for many output frames, with its own timestamp each time; the
  // set leaves one entry per real change.
  const starts = [...new Set(whole.frames.map(({ shownMs }) => shownMs))];
  expect(starts).toHaveLength(3);
  expect(whole.duration).toBeGreaterThan(2.3);
  // The small amount taken off keeps a rounding error from adding a frame: 75.0000001 should give
  // 75, not 76.
  expect(whole.frames).toHaveLength(Math.ceil(whole.duration * 30 - 0.001));
  for (const { shownMs, sourceMs } of whole.frames) {
    // Before the first picture there is nothing else to show, so the first is allowed there. From
    // then on a picture may be at most 50 ms early.
    expect(shownMs).toBeLessThanOrEqual(Math.max(starts[0]!, sourceMs + 50));
  }

  // Nothing happens in 0.8 to 1.1 s: what was on the screen before the cut still is.
  const [, second] = starts;
  const still = await browser.call.decode(recording, {
    frameRate: 30,
    trimRegions: [trim(0, 800), trim(1100, 9000)],
  });
  // The 300 ms that are kept make 9 frames. All show the change made at 400 ms, which lies inside
  // the first cut, so the decoder has to carry it across.
  expect(still.frames.map(({ shownMs }) => shownMs)).toEqual(Array(9).fill(second));
});

test('a video that a browser recorded plays to its end, whatever length its beginning notes', async () => {
  record('streamed.mp4', '-bf', '0', '-movflags', 'frag_keyframe+empty_moov');
  const data = await readFile(join(folder, 'streamed.mp4'));
  // The length of each track follows its time scale.
  for (let at = data.indexOf('mdhd'); at !== -1; at = data.indexOf('mdhd', at + 4)) {
    // Counted from the letters "mdhd", the time scale is at 16 and the length at 20. A tenth of
    // the time scale is a length of 0.1 s, far from the real 4 s.
    data.writeUInt32BE(data.readUInt32BE(at + 16) / 10, at + 20);
  }
  const path = join(folder, 'recorded.mp4');
  await writeFile(path, data);
  const { duration, frames } = await browser.call.decode(browser.mediaUrl(path), { frameRate: 30 });
  expect(duration).toBeCloseTo(4, 1);
  expect(Math.abs(frames.at(-1)!.brightness - brightnessOf(119))).toBeLessThan(2);
});

test('a video that was filmed lying down is turned upright', async () => {
  // The left half is black and the right half white, so the direction of the turn can be seen as
  // well as the new size.
  const picture = "color=s=64x32:r=30:d=1,geq=lum='if(lt(X,32),16,235)':cb=128:cr=128";
  const lying = recordPicture(picture, 'lying.mp4');
  await turnVideo(join(folder, 'lying.mp4'), join(folder, 'turned.mp4'));
  expect(await browser.call.describeFirstFrame(lying)).toMatchObject({ width: 64, height: 32 });
  const turned = browser.mediaUrl(join(folder, 'turned.mp4'));
  const { width, height, top, bottom } = await browser.call.describeFirstFrame(turned);
  expect([width, height]).toEqual([32, 64]);
  // The page reads canvas colours, where video white of 235 becomes about 255 and video black of
  // 16 about 0. White on top means that the right side was turned upwards.
  expect(top).toBeGreaterThan(235);
  expect(bottom).toBeLessThan(20);
});

test('a cancelled decoding ends without a failure', async () => {
  const { frames } = await browser.call.decode(record('cancelled.mp4'), {
    frameRate: 30,
    cancelAfter: 5,
  });
  expect(frames).toHaveLength(5);
});

test('what cannot be decoded says why', async () => {
  // With faststart the index comes before the pictures. It survives when the second half is
  // spoiled, so the failure arises in the video decoder and not while the file is opened.
  record('whole.mp4', '-movflags', '+faststart');
  const whole = await readFile(join(folder, 'whole.mp4'));
  const spoil = async (name: string, data: Buffer) => {
    await writeFile(join(folder, name), data);
    return browser.call.decode(browser.mediaUrl(join(folder, name)), { frameRate: 30 });
  };
  await expect(spoil('text.mp4', Buffer.from('ID3, and then no video'))).rejects.toThrow(/format/i);
  // A copy, because the undamaged bytes are needed again for the shortened file.
  const noise = Buffer.from(whole);
  noise.fill(0x55, noise.length >> 1);
  await expect(spoil('noise.mp4', noise)).rejects.toThrow(
    /\[VIDEO_DECODE_\w+\] VideoDecoder failure: .*codec=avc1/,
  );
  await expect(spoil('short.mp4', whole.subarray(0, whole.length / 2))).rejects.toThrow();
});

describe('a video beside the recording', () => {
  test('gives the nearest frame for times that grow, and its last one from then on', async () => {
    const { shown, endsAt } = await browser.call.pickForward(record('sixty.mp4', '-r', '60'), [
      0,
      1 / 30,
      2 / 30,
      0.1 - 0.0005,
      3.99,
      7,
    ]);
    // A frame at 60 a second lasts 16.67 ms, so milliseconds times 0.06 give its number. The time
    // 99.5 ms is nearer to frame 6 at 100 ms than to frame 5 at 83.3 ms, and 7 s is past the end
    // and gets the last, 239.
    expect(shown.map((ms) => Math.round(ms! * 0.06))).toEqual([0, 2, 4, 6, 239, 239]);
    expect(endsAt).toBeCloseTo(4, 2);
    await expect(browser.call.pickForward(record('back.mp4'), [0.6, 0.5])).rejects.toThrow(
      'ForwardFrameSource only supports increasing timestamps',
    );
  });

  test('takes one request at a time, and answers nothing after a cancel', async () => {
    expect(await browser.call.disturbForwardSource(record('disturbed.mp4'))).toEqual({
      second: 'Concurrent getFrameAtTime() calls are not supported',
      answers: [null, null],
    });
  });
});
