import { extname } from 'node:path';
import type { NativeStaticLayoutRequest } from '../../../../bridge/records/staticLayoutExport';
import {
  describeFfmpegFailure,
  type FfmpegRun,
  runFfmpegProcess,
} from '../../../ffmpeg/ffmpegProcess';
import { probeVideoMetadataWithFfmpeg } from '../../../ffmpeg/probeVideo';

const highestBitrate = 80_000_000;
const fullHdBitrate = 24_000_000;
const fullHdPixelsPerSecond = 1920 * 1080 * 30;

export const isH264CodecName = (codec: string) =>
  /\bh\.?264\b|avc1|avc3|mpeg-4 avc/i.test(codec.trim());

export function chooseProxyBitrate(
  { bitrate, frameRate }: Pick<NativeStaticLayoutRequest, 'bitrate' | 'frameRate'>,
  { width, height }: { width: number; height: number },
): number {
  const detail = Math.sqrt((width * height * Math.round(frameRate)) / fullHdPixelsPerSecond);
  const wanted = Math.max(Math.round(1.2 * bitrate), Math.round(fullHdBitrate * detail));
  return Math.min(highestBitrate, wanted);
}

/** The recording as graphics cards can decode it: H.264 in MP4, encoded anew where it isn't. */
export async function prepareSourceProxy(
  ffmpegPath: string,
  request: NativeStaticLayoutRequest,
  proxyPath: string,
  run: FfmpegRun,
): Promise<string> {
  const { inputPath, frameRate } = request;
  const source = await probeVideoMetadataWithFfmpeg(ffmpegPath, inputPath);
  const isReadable = ['.mp4', '.m4v', '.mov'].includes(extname(inputPath).toLowerCase());
  if (isReadable && isH264CodecName(source.codec)) return inputPath;

  const rate = Math.max(1, Math.round(frameRate));
  const bitrate = chooseProxyBitrate(request, source);
  const filter = [
    `fps=fps=${rate}:start_time=0`,
    'scale=trunc(iw/2)*2:trunc(ih/2)*2,setsar=1,format=yuv420p,setpts=PTS-STARTPTS',
  ].join();
  const result = await runFfmpegProcess(
    ffmpegPath,
    [
      ...['-y', '-hide_banner', '-loglevel', 'error', '-i', inputPath, '-map', '0:v:0', '-an'],
      ...['-vf', filter, '-c:v', 'libx264', '-preset', 'veryfast', '-tune', 'zerolatency'],
      ...['-g', `${2 * rate}`, '-b:v', `${bitrate}`, '-maxrate', `${Math.round(1.25 * bitrate)}`],
      ...['-bufsize', `${2 * bitrate}`, '-movflags', '+faststart', proxyPath],
    ],
    Math.max(5 * 60 * 1000, 2000 * source.duration),
    run,
  );
  if (!result.success) throw new Error(describeFfmpegFailure(result));
  return proxyPath;
}
