/*
 * Lets a page make a film over IPC: open it, add parts, finish it and close it. An opened film is
 * kept under a random id, which the page sends with each later request. Finishing leaves the film
 * in the map, so the page still has to close it. The same `close` is also handed to the page's
 * belongings, together with the window that asked.
 */
import { randomUUID } from 'node:crypto';
import type { FilmEncoderOptions } from '../../../bridge/records/filmEncoder';
import type { ShellWindow } from '../../../shell';
import type { MainContext } from '../../context';
import type { FfmpegPrograms } from '../../ffmpeg/ffmpegPrograms';
import { answerErrors } from '../../ground/answerErrors';
import { createPageBelongings } from '../../ground/pageBelongings';
import type { RecordingStore } from '../recordingStore';
import { Film } from './Film';

/** They come from a page and end up in a command line. */
function checkOptions({ width, height, bitrate, file }: FilmEncoderOptions) {
  // Halving tests for evenness: 1080 gives 540 and passes, 1081 gives 540.5 and fails. A yuv420p
  // frame takes 1.5 bytes for each pixel, with colour planes of half the width and height.
  const areSidesEven = [width, height].every((side) => Number.isSafeInteger(side / 2) && side > 0);
  // Written as a negation so that NaN and undefined are refused too, which `bitrate <= 0` would
  // let through.
  if (!areSidesEven || !(bitrate > 0) || typeof file !== 'string' || file === '') {
    throw new Error('A film needs even sides, a bit rate and a file');
  }
}

/** Films that pages record, with x264. */
export function registerFilmEncoderIpc(
  { ipc, shell }: Pick<MainContext, 'ipc' | 'shell'>,
  { resolveFfmpegPath }: Pick<FfmpegPrograms, 'resolveFfmpegPath'>,
  { storeRecording }: Pick<RecordingStore, 'storeRecording'>,
): void {
  const films = new Map<string, Film>();
  const belongings = createPageBelongings();

  async function open(sender: ShellWindow, options: FilmEncoderOptions): Promise<Film> {
    checkOptions(options);
    const ffmpegPath = await resolveFfmpegPath();
    const frames = await shell.app.openPageFile(options.file);
    if (!frames) throw new Error('The files of pages can’t be read');
    return Film.open(ffmpegPath, frames, options, (fileName, data) =>
      storeRecording(sender, data, fileName, { state: 'recording' }),
    ).catch(async (error) => {
      // Without a film there is no `close` to release the page's file, so it is released here
      // before the error goes on.
      await frames.close();
      throw error;
    });
  }

  function find(encoderId: string): Film {
    const film = films.get(encoderId);
    if (!film) throw new Error('The film has ended');
    return film;
  }

  async function close(encoderId: string): Promise<void> {
    const film = films.get(encoderId);
    // Forgotten before the wait: a second close finds nothing to do, and a request that comes
    // meanwhile hears that the film has ended.
    films.delete(encoderId);
    belongings.remove(encoderId);
    await film?.close();
  }

  ipc.handle(
    'film-encoder-open',
    answerErrors(async (sender, options) => {
      const film = await open(sender, options);
      const encoderId = randomUUID();
      films.set(encoderId, film);
      belongings.add(sender, encoderId, close);
      return { success: true, encoderId };
    }),
  );
  ipc.handle(
    'film-encoder-add',
    answerErrors(async (_, encoderId, fileName, part) => {
      await find(encoderId).add(fileName, part);
      return { success: true };
    }),
  );
  ipc.handle(
    'film-encoder-finish',
    answerErrors(async (_, encoderId, durationMs) => ({
      success: true,
      hasData: await find(encoderId).finish(durationMs),
    })),
  );
  ipc.handle(
    'film-encoder-close',
    answerErrors(async (_, encoderId) => {
      await close(encoderId);
      return { success: true };
    }),
  );
}
