/*
 * Serves a real sound file through a replaced `fetch` and halves it between two packet reads, so
 * that the second read meets a smaller size than the first.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ALL_FORMATS, EncodedPacketSink, Input } from 'mediabunny';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openServedFile } from './ServedFile';

test('a file that becomes shorter while it is read isn’t read on', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-served-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'sound.wav');
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=d=60', path]);
  let file = await readFile(path);
  vi.stubGlobal('fetch', async (_: string, { headers }: { headers: { Range: string } }) => {
    const [start = 0, end = 0] = headers.Range.match(/\d+/g)!.map(Number);
    // The end of a range is inclusive: `bytes=0-1048575` asks for 1048576 bytes.
    return new Response(file.subarray(start, end + 1), {
      status: start < file.length ? 206 : 416,
      headers: { 'Content-Range': `bytes */${file.length}` },
    });
  });

  const input = new Input({ formats: ALL_FORMATS, source: openServedFile('sound.wav') });
  const sink = new EncodedPacketSink((await input.getPrimaryAudioTrack())!);
  expect(await sink.getPacket(20)).toMatchObject({ timestamp: expect.closeTo(20, 0) });
  // The stub looks at `file` on each request, so this shortens what it serves. About 30 of 60
  // seconds remain, and second 50 lies past the end. `ServedFile` accepts status 416; the shrunken
  // size makes it throw.
  file = file.subarray(0, file.length / 2);
  await expect(sink.getPacket(50)).rejects.toThrow('moved or deleted');
});
