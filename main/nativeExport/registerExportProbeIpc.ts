import { errorMessage } from '../../bridge/errorMessage';
import type { MainContext } from '../context';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { probeVideoMetadataWithFfmpeg } from '../ffmpeg/probeVideo';
import { detectNativeExportCapabilities } from './exportCapabilities';
import { collectExportHardwareInfo } from './exportHardware';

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
      const message = errorMessage(error);
      return { success: false as const, error: message };
    }
  }

  ipc.handle('probe-native-video-metadata', (_, path) =>
    answer('probe-native-video-metadata', async () => {
      if (typeof path !== 'string' || path.trim() === '') {
        throw new Error('Native metadata probe requires a file path');
      }
      const realPath = await approvedMedia.resolveApprovedMediaFile(path);
      if (realPath === null) {
        throw new Error('Native metadata probe is not an approved readable media file');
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
