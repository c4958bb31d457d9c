/*
 * Encodes noise, which hardly compresses, at a low bitrate and checks that later pictures shrink.
 * The encoder's pictures are then rewritten as a plain H.264 stream and decoded by ffprobe. Only
 * the first picture's decoder settings go into that stream, so the count shows that they hold for
 * the whole film. Needs ffmpeg and ffprobe on the path.
 */
import { execFileSync } from 'node:child_process';
import { randomFillSync } from 'node:crypto';
import { mkdtemp, open, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { EncodedPicture } from '../../../bridge/records/filmEncoder';
import { STORED_FRAMES_START } from '../../../bridge/records/nativeExport';
import { FilmEncoder } from './FilmEncoder';

const size = { width: 320, height: 240 };
const frameBytes = 1.5 * size.width * size.height;
const frameCount = 8;

const startCode = Buffer.of(0, 0, 0, 1);

/** A stream that decoders can read by itself. */
function* toStream(pictures: readonly EncodedPicture[]) {
  const decoder = Buffer.from(pictures[0]!.decoder!);
  // The settings hold the sequence parameters' length at byte 6 and their data from byte 8. The
  // three bytes skipped after them are the count and length of the picture parameters.
  const sequenceLength = decoder.readUInt16BE(6);
  yield startCode;
  yield decoder.subarray(8, 8 + sequenceLength);
  yield startCode;
  yield decoder.subarray(8 + sequenceLength + 3);
  for (const { data } of pictures) {
    const units = Buffer.from(data);
    // Each unit has a four-byte length in front, which a start code replaces: a length of 10 at 0
    // yields bytes 4 to 13, and the next unit begins at 14.
    for (let at = 0; at < units.length; ) {
      const end = at + 4 + units.readUInt32BE(at);
      yield startCode;
      yield units.subarray(at + 4, end);
      at = end;
    }
  }
}

test('a film of nothing but noise becomes coarser, and can still be decoded as one', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-film-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'frames');
  await writeFile(
    path,
    randomFillSync(Buffer.alloc(STORED_FRAMES_START + frameCount * frameBytes)),
  );
  const options = { ...size, bitrate: 1_000_000, file: path };
  const encoder = await FilmEncoder.open('ffmpeg', await open(path), options);
  const pictures: EncodedPicture[] = [];
  // Sixty calls with two frames each make 120, going round the eight stored frames: 0 and 1, up to
  // 6 and 7, then 0 and 1 again.
  for (let count = 0; count < 120; count += 2) {
    pictures.push(...(await encoder.encode([count % frameCount, (count + 1) % frameCount])));
  }
  pictures.push(...(await encoder.finish()));
  await encoder.close();

  expect(pictures).toHaveLength(120);
  expect(pictures[0]!.isKeyFrame).toBe(true);
  expect(pictures.at(-1)!.data.length).toBeLessThan(pictures[0]!.data.length / 2);
  const stream = join(folder, 'film.h264');
  await writeFile(stream, Buffer.concat([...toStream(pictures)]));
  const count = execFileSync('ffprobe', [
    ...['-v', 'error', '-count_frames', '-show_entries', 'stream=nb_read_frames', '-of', 'csv=p=0'],
    stream,
  ]);
  expect(Number(count)).toBe(120);
});
