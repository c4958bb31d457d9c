import { randomUUID } from 'node:crypto';
import type { FilmEncoderOptions } from '../../../bridge/records/filmEncoder';
import type { MainContext } from '../../context';
import type { FfmpegPrograms } from '../../ffmpeg/ffmpegPrograms';
import { listFfmpegEncoders } from '../../ffmpeg/listFfmpegEncoders';
import { answerErrors } from '../../ground/answerErrors';
import { createPageBelongings } from '../../ground/pageBelongings';
import { FilmEncoder } from './FilmEncoder';

/** They come from a page and end up in a command line. */
function checkOptions({ width, height, bitrate, file }: FilmEncoderOptions) {
  const areSidesEven = [width, height].every((side) => Number.isSafeInteger(side / 2) && side > 0);
  if (!areSidesEven || !(bitrate > 0) || typeof file !== 'string' || file === '') {
    throw new Error('A film needs even sides, a bit rate and a file');
  }
}

/** Encoders for what pages record. */
export function registerFilmEncoderIpc(
  { ipc, shell }: Pick<MainContext, 'ipc' | 'shell'>,
  { resolveFfmpegPath }: Pick<FfmpegPrograms, 'resolveFfmpegPath'>,
): void {
  const encoders = new Map<string, FilmEncoder>();
  const belongings = createPageBelongings();
  /** The latest program that was found to have x264. */
  let knownPath = '';

  async function open(options: FilmEncoderOptions): Promise<FilmEncoder> {
    checkOptions(options);
    const ffmpegPath = await resolveFfmpegPath();
    if (ffmpegPath !== knownPath && !(await listFfmpegEncoders(ffmpegPath)).has('libx264')) {
      throw new Error('This FFmpeg was built without x264');
    }
    knownPath = ffmpegPath;
    const file = await shell.app.openPageFile(options.file);
    if (!file) throw new Error('The files of pages can’t be read');
    return FilmEncoder.open(ffmpegPath, file, options).catch(async (error) => {
      await file.close();
      throw error;
    });
  }

  function find(encoderId: string): FilmEncoder {
    const encoder = encoders.get(encoderId);
    if (!encoder) throw new Error('The film has ended');
    return encoder;
  }

  async function close(encoderId: string): Promise<void> {
    const encoder = encoders.get(encoderId);
    encoders.delete(encoderId);
    belongings.remove(encoderId);
    await encoder?.close();
  }

  ipc.handle(
    'film-encoder-open',
    answerErrors(async (sender, options) => {
      const encoder = await open(options);
      const encoderId = randomUUID();
      encoders.set(encoderId, encoder);
      belongings.add(sender, encoderId, close);
      return { success: true, encoderId };
    }),
  );
  ipc.handle(
    'film-encoder-encode',
    answerErrors(async (_, encoderId, places) => ({
      success: true,
      pictures: await find(encoderId).encode(places),
    })),
  );
  ipc.handle(
    'film-encoder-finish',
    answerErrors(async (_, encoderId) => ({
      success: true,
      pictures: await find(encoderId).finish(),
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
