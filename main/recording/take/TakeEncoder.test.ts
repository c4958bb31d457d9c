/*
 * Feeds frames of noise to the encoder with a real FFmpeg and keeps the pictures that come back
 * with their times. The pictures are then turned into a plain H.264 stream, in which ffprobe
 * counts what can really be decoded. That shows whether they still form one stream after the
 * quality has changed or the FFmpeg process was replaced.
 */
import { execFileSync } from 'node:child_process';
import { randomFillSync } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { mkdtemp, open, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { STORED_FRAMES_START } from '../../../bridge/records/nativeExport';
import { listTree } from '../../../tests/tools/processes';
import type { EncodedPicture } from './FlvReader';
import { TakeEncoder } from './TakeEncoder';

const size = { width: 320, height: 240 };
const frameBytes = 1.5 * size.width * size.height;
const frameCount = 8;

const startCode = Buffer.of(0, 0, 0, 1);

/** A stream that decoders can read by itself. */
function* toStream(pictures: readonly EncodedPicture[]) {
  // Only the first picture's decoder data goes into the stream, so all later pictures have to be
  // decodable with it.
  const decoder = Buffer.from(pictures[0]!.decoder!);
  // The record holds the length of the sequence parameters at byte 6 and the parameters from byte
  // 8. A count and a two-byte length follow before the picture parameters, hence the 3: with a
  // length of 24 they begin at 35. This reads one set of each.
  const sequenceLength = decoder.readUInt16BE(6);
  yield startCode;
  yield decoder.subarray(8, 8 + sequenceLength);
  yield startCode;
  yield decoder.subarray(8 + sequenceLength + 3);
  for (const { data } of pictures) {
    const units = Buffer.from(data);
    for (let at = 0; at < units.length; ) {
      // Each unit has its length in four bytes before it, which the start code replaces.
      const end = at + 4 + units.readUInt32BE(at);
      yield startCode;
      yield units.subarray(at + 4, end);
      at = end;
    }
  }
}

/** Encodes frames of noise, one a millisecond by the take's clock. */
async function openTake(bitrate: number, ffmpeg = 'ffmpeg') {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-take-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'frames');
  await writeFile(
    path,
    randomFillSync(Buffer.alloc(STORED_FRAMES_START + frameCount * frameBytes)),
  );
  const file = await open(path);
  onTestFinished(() => file.close());
  const pictures: EncodedPicture[] = [];
  const timesMs: number[] = [];
  const options = { ...size, bitrate, hasSound: false, file: path };
  const encoder = await TakeEncoder.open(ffmpeg, file, options, (timeMs, picture) => {
    timesMs.push(timeMs);
    pictures.push(picture);
  });
  async function encode(fromMs: number, toMs: number) {
    for (let timeMs = fromMs; timeMs < toMs; timeMs += 1) {
      // Eight stored frames are used in turn, so the frame at 9 ms is the one in place 1.
      await encoder.encode([{ place: timeMs % frameCount, timeMs }]);
    }
  }
  /** As a decoder counts them. */
  async function countPictures(): Promise<number> {
    const stream = join(folder, 'take.h264');
    await writeFile(stream, Buffer.concat([...toStream(pictures)]));
    const count = execFileSync('ffprobe', [
      ...['-v', 'error', '-count_frames', '-show_entries', 'stream=nb_read_frames'],
      ...['-of', 'csv=p=0', stream],
    ]);
    return Number(count);
  }
  return { encoder, pictures, timesMs, encode, countPictures };
}

test('a take of nothing but noise becomes coarser, and can still be decoded as one', async () => {
  const { encoder, pictures, timesMs, encode, countPictures } = await openTake(1_000_000);
  // Pictures arrive later than their frames, so there must be at least one before this is asked.
  const isCoarser = () => pictures.at(-1)!.data.length < pictures[0]!.data.length / 2;
  let count = 0;
  // At a thousand frames a second, 1 Mbit/s leaves 125 bytes for each, far too few for noise. The
  // loop stops as soon as the pictures have shrunk, or after 3000 frames; count is then the number
  // of frames encoded.
  for (; count < 3000 && !(pictures.length > 0 && isCoarser()); count += 10) {
    await encode(count, count + 10);
  }
  await encoder.finish();
  await encoder.close();

  expect(isCoarser()).toBe(true);
  expect(pictures[0]!.isKeyFrame).toBe(true);
  expect(timesMs).toEqual(Array.from({ length: count }, (_, timeMs) => timeMs));
  expect(await countPictures()).toBe(count);
});

test('no take is opened where x264 does not work', async () => {
  // The command 'false' merely exits with an error, like an FFmpeg that can't encode.
  await expect(openTake(1e9, 'false')).rejects.toThrow();
});

test('a take goes on when its x264 is ended from outside', async () => {
  const { encoder, timesMs, encode, countPictures } = await openTake(1e9);
  await encode(0, 30);
  // Wait for a picture first, so that the process is killed in the middle of its work.
  await vi.waitFor(() => expect(timesMs.length).toBeGreaterThan(0));
  // Linux keeps a process's name here, with a line break at its end.
  const isFfmpeg = (pid: number) => readFileSync(`/proc/${pid}/comm`, 'utf8') === 'ffmpeg\n';
  process.kill(listTree(process.pid).find(isFfmpeg)!, 'SIGKILL');
  await encode(30, 60);
  await encoder.finish();
  await encoder.close();

  expect(timesMs.at(-1)).toBe(59);
  // Pictures that were under way when the process died may be missing, so the count need not be
  // 60. The last frame must have arrived, and the times must still be in order.
  expect(timesMs.length).toBeGreaterThan(30);
  expect(timesMs).toEqual(timesMs.toSorted((a, b) => a - b));
  expect(await countPictures()).toBe(timesMs.length);
});
