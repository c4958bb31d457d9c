/*
 * Answers three requests from pages: a video's metadata, what native export can do here, and the
 * machine's hardware. The handlers hand their work to one wrapper, which turns a result into a
 * success record and a thrown error into a failure record. The class of that error decides whether
 * the page also gets a sentence meant for its user.
 */
import { constants } from 'node:fs';
import { access } from 'node:fs/promises';
import { resolve } from 'node:path';
import { errorMessage } from '../../bridge/errorMessage';
import type { MainContext } from '../context';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { DamagedVideoError, probeVideoMetadataWithFfmpeg } from '../ffmpeg/probeVideo';
import { exists, normalizeLocalPath } from '../ground/localPaths';
import { say } from '../texts/say';
import { detectNativeExportCapabilities } from './exportCapabilities';
import { collectExportHardwareInfo } from './exportHardware';

/** What users are told of a video that can't be read; null when the file itself isn't the trouble. */
function describeDamage(error: unknown): string | null {
  if (error instanceof DamagedVideoError) {
    return say('This video is damaged or incomplete. Open a complete copy of it.');
  }
  if (error instanceof MissingFileError) {
    return say(
      'This file can’t be found. If its name ends in a space or has unreadable characters, rename it.',
    );
  }
  return error instanceof NoMediaError ? say('This file is no video, or a damaged one.') : null;
}

/**
 * Both outcomes of access become a boolean, so a refusal here can't replace the error that the
 * caller is about to throw.
 */
const canRead = (path: string) =>
  access(path, constants.R_OK).then(
    () => true,
    () => false,
  );

/**
 * Kept apart from a plain Error because describeDamage picks its sentence by class; the error's
 * text stays technical.
 */
class NoMediaError extends Error {
  override readonly name = 'NoMediaError';
}

class MissingFileError extends Error {
  override readonly name = 'MissingFileError';
}

/** Channels that tell pages about videos and about the machine. */
export function registerExportProbeIpc(
  { ipc, shell, approvedMedia, lateFilms }: MainContext,
  { resolveFfmpegPath }: Pick<FfmpegPrograms, 'resolveFfmpegPath'>,
) {
  async function answer<Fields extends object>(name: string, work: () => Promise<Fields>) {
    try {
      return { success: true as const, ...(await work()) };
    } catch (error) {
      console.error(`[${name}] Failed:`, error);
      const message = describeDamage(error);
      // Spreading null adds nothing, so without a sentence for the user the message field is
      // absent rather than null.
      return { success: false as const, error: errorMessage(error), ...(message && { message }) };
    }
  }

  ipc.handle('probe-native-video-metadata', (_, path) =>
    answer('probe-native-video-metadata', async () => {
      const localPath = normalizeLocalPath(path);
      if (localPath === null) throw new Error('Native metadata probe requires a file path');
      const realPath = await approvedMedia.resolveApprovedMediaFile(localPath);
      if (realPath === null) {
        const reason = 'Native metadata probe is not an approved readable media file';
        // Of all other files a page doesn't even learn whether they are there.
        if (!approvedMedia.isApprovedMediaPath(resolve(localPath))) throw new Error(reason);
        // Reached with a path that is approved but didn't resolve to a readable media file. A
        // missing file and a readable one without media get their own classes. One that is there
        // but can't be read gets a plain Error, and so no sentence that calls it damaged.
        if (!(await exists(localPath))) throw new MissingFileError(reason);
        throw (await canRead(localPath)) ? new NoMediaError(reason) : new Error(reason);
      }
      const film = await lateFilms.beginAtFirstPicture(realPath);
      return { metadata: await probeVideoMetadataWithFfmpeg(await resolveFfmpegPath(), film) };
    }),
  );
  ipc.handle('get-native-export-capabilities', () =>
    answer('native-export-capabilities', async () => {
      const { platform, env, app } = shell;
      const search = { platform, env, app, workingFolder: process.cwd(), arch: process.arch };
      return { capabilities: await detectNativeExportCapabilities(search) };
    }),
  );
  ipc.handle('get-export-hardware-info', () =>
    answer('export-hardware-info', async () => ({
      hardware: await collectExportHardwareInfo(shell),
    })),
  );
}
