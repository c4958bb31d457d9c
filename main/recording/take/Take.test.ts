/*
 * Runs a take with the real FFmpeg, from raw frames in a file to the pieces that it appends. One
 * test joins the pieces and counts the packets with ffprobe; the other checks that pieces are
 * handed on even though earlier ones are never written.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, open, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { STORED_FRAMES_START } from '../../../bridge/records/nativeExport';
import type { RecordedSound } from '../../../bridge/records/takeEncoder';
import { Take } from './Take';

const size = { width: 64, height: 64 };

async function openTake(
  hasSound: boolean,
  append: (name: string, data: Uint8Array) => Promise<void>,
) {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-take-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const file = join(folder, 'frames');
  // Room for a single frame after the start. At 1.5 bytes a pixel it takes 6144 bytes, and every
  // picture reads it again from place 0.
  await writeFile(file, Buffer.alloc(STORED_FRAMES_START + 1.5 * size.width * size.height));
  const options = { ...size, bitrate: 1e6, hasSound, file };
  const take = await Take.open('ffmpeg', await open(file), options, append);
  const add = (timeMs: number, sounds: RecordedSound[] = []) =>
    take.add('recording-1.webm', { frames: [{ place: 0, timeMs }], sounds });
  return { folder, take, add };
}

test('a finished take has all that was recorded, to the last sound', async () => {
  const pieces: Uint8Array[] = [];
  const { folder, take, add } = await openTake(true, async (_, data) => {
    // As on a slow disk.
    await sleep(20);
    pieces.push(data);
  });
  // The 19 bytes of an Opus header, with version 1 and two channels; the rest stays zero.
  const head = new Uint8Array(19);
  head.set(Buffer.from('OpusHead\u0001\u0002'));
  const sound = (timeMs: number) => ({ timeMs, head, data: Uint8Array.of(0xfc, 0xff, 0xfe) });
  await add(0, [sound(0), sound(20)]);
  await add(40, [sound(40), sound(60), sound(80)]);
  // The last sound starts at 80 ms, so the take ends at 100. The file is complete only because
  // this waits for the slow appends.
  expect(await take.finish(100)).toBe(true);
  const path = join(folder, 'take.mkv');
  await writeFile(path, Buffer.concat(pieces));
  await take.close();
  const entries = ['-show_entries', 'packet=codec_type', '-of', 'csv=p=0', path];
  const packets = execFileSync('ffprobe', ['-v', 'error', ...entries]).toString();
  expect(packets.match(/video/g)).toHaveLength(2);
  expect(packets.match(/audio/g)).toHaveLength(5);
});

test('a take is handed on while the disk is slow, so that it outlives its window', async () => {
  // Never settles, like a disk that hangs. The second append must come regardless, and the test
  // can only close the take, as finishing would wait forever.
  const append = vi.fn(() => new Promise<void>(() => {}));
  const { take, add } = await openTake(false, append);
  await add(0);
  await expect.poll(() => append).toHaveBeenCalledOnce();
  await add(20);
  await expect.poll(() => append).toHaveBeenCalledTimes(2);
  await take.close();
});
