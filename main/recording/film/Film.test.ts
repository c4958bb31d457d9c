/*
 * Holds back the first append, closes the film while later data is queued behind it, and then lets
 * the append end. The queued write must notice the closing and leave the file alone, because
 * others may finish it by then.
 */
import { mkdtemp, open, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { STORED_FRAMES_START } from '../../../bridge/records/nativeExport';
import { Film } from './Film';

test('a film that is closed while the disk is slow adds nothing to its file any more', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-film-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const file = join(folder, 'frames');
  const [width, height] = [64, 64];
  await writeFile(file, Buffer.alloc(STORED_FRAMES_START + 1.5 * width * height));
  let endWriting = () => {};
  const append = vi.fn(() => new Promise<void>((resolve) => (endWriting = resolve)));
  const options = { width, height, bitrate: 1e6, hasSound: false, file };
  const film = await Film.open('ffmpeg', await open(file), options, append);
  const addFrame = (timeMs: number) =>
    film.add('recording-1.webm', { frames: [{ place: 0, timeMs }], sounds: [] });
  await addFrame(0);
  await vi.waitFor(() => expect(append).toHaveBeenCalledOnce());
  await addFrame(20);
  const write = vi.spyOn(film as unknown as { write(): void }, 'write');
  // The timer has to fire after the second frame, so that its data can be taken and queued before
  // the film closes.
  await vi.waitFor(() => expect(write).toHaveBeenCalledTimes(2));
  await film.close();
  endWriting();
  // A timer runs only after the pending promise callbacks, so a queued append would have happened
  // by now.
  await new Promise((resolve) => setTimeout(resolve));
  expect(append).toHaveBeenCalledOnce();
});
