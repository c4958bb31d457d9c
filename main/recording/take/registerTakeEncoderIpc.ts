/*
 * Lets pages open, feed, finish and close takes over IPC, each under a random id. Opening checks
 * the options, finds FFmpeg and opens the page's file of frames before the take starts. The ids
 * lead to their takes through one map, and only closing removes them, so a finished take still has
 * to be closed.
 */
import { randomUUID } from 'node:crypto';
import type { TakeEncoderOptions } from '../../../bridge/records/takeEncoder';
import type { ShellWindow } from '../../../shell';
import type { MainContext } from '../../context';
import type { FfmpegPrograms } from '../../ffmpeg/ffmpegPrograms';
import { answerErrors } from '../../ground/answerErrors';
import { createPageBelongings } from '../../ground/pageBelongings';
import type { RecordingStore } from '../recordingStore';
import { Take } from './Take';

/** They come from a page and end up in a command line. */
function checkOptions({ width, height, bitrate, file }: TakeEncoderOptions) {
  // The frames are in yuv420p, where two by two pixels share their colour. A side of 1081 gives
  // 540.5 and is refused.
  const areSidesEven = [width, height].every((side) => Number.isSafeInteger(side / 2) && side > 0);
  // Written as a negation so that NaN and a missing bit rate fail as well.
  if (!areSidesEven || !(bitrate > 0) || typeof file !== 'string' || file === '') {
    throw new Error('A take needs even sides, a bit rate and a file');
  }
}

/** Takes that pages record, with x264. */
export function registerTakeEncoderIpc(
  { ipc, shell }: Pick<MainContext, 'ipc' | 'shell'>,
  { resolveFfmpegPath }: Pick<FfmpegPrograms, 'resolveFfmpegPath'>,
  { appendRecording }: Pick<RecordingStore, 'appendRecording'>,
): void {
  const takes = new Map<string, Take>();
  const belongings = createPageBelongings();

  async function open(sender: ShellWindow, options: TakeEncoderOptions): Promise<Take> {
    checkOptions(options);
    const ffmpegPath = await resolveFfmpegPath();
    // Opened only once FFmpeg is found, so that a failure there leaves no file open.
    const frames = await shell.app.openPageFile(options.file);
    if (!frames) throw new Error('The files of pages can’t be read');
    return Take.open(ffmpegPath, frames, options, (fileName, data) =>
      appendRecording(sender, data, fileName),
    ).catch(async (error) => {
      // Without a take, nobody else would close the file.
      await frames.close();
      throw error;
    });
  }

  function find(encoderId: string): Take {
    const take = takes.get(encoderId);
    if (!take) throw new Error('The take has ended');
    return take;
  }

  async function close(encoderId: string): Promise<void> {
    // The id is forgotten before the wait, so later calls are refused while the take still closes,
    // and a second close does nothing.
    const take = takes.get(encoderId);
    takes.delete(encoderId);
    belongings.remove(encoderId);
    await take?.close();
  }

  ipc.handle(
    'take-encoder-open',
    answerErrors(async (sender, options) => {
      const take = await open(sender, options);
      const encoderId = randomUUID();
      takes.set(encoderId, take);
      // The page's belongings get the same function that the page itself can ask for, and closing
      // takes the entry out again.
      belongings.add(sender, encoderId, close);
      return { success: true, encoderId };
    }),
  );
  ipc.handle(
    'take-encoder-add',
    answerErrors(async (_, encoderId, fileName, part) => {
      await find(encoderId).add(fileName, part);
      return { success: true };
    }),
  );
  ipc.handle(
    'take-encoder-finish',
    answerErrors(async (_, encoderId, durationMs) => ({
      success: true,
      hasData: await find(encoderId).finish(durationMs),
    })),
  );
  ipc.handle(
    'take-encoder-close',
    answerErrors(async (_, encoderId) => {
      await close(encoderId);
      return { success: true };
    }),
  );
}
