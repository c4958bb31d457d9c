/*
 * Makes sure that the recording is in a form that graphics cards can decode. It probes the file
 * first and hands back the same path when nothing has to change. Otherwise FFmpeg encodes a copy
 * without sound at a constant frame rate, and the copy is probed in turn before its path is
 * returned.
 */
import { extname } from 'node:path';
import type { NativeStaticLayoutRequest } from '../../../../bridge/records/staticLayoutExport';
import {
  describeFfmpegFailure,
  type FfmpegRun,
  runFfmpegProcess,
} from '../../../ffmpeg/ffmpegProcess';
import { inputArgs } from '../../../ffmpeg/inputArgs';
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
  // The root makes the bitrate grow more slowly than the pixels: 1920x1080 at 30 frames gives 1
  // and thus 24 Mbit/s, 3840x2160 at 30 gives 2 and thus 48 Mbit/s.
  const detail = Math.sqrt((width * height * Math.round(frameRate)) / fullHdPixelsPerSecond);
  const wanted = Math.max(Math.round(1.2 * bitrate), Math.round(fullHdBitrate * detail));
  return Math.min(highestBitrate, wanted);
}

async function checkProxy(ffmpegPath: string, proxyPath: string, wantedSec: number) {
  const { codec, duration } = await probeVideoMetadataWithFfmpeg(ffmpegPath, proxyPath);
  // Three percent of the length, but from 0.5 to 2 seconds: 10 s allows 0.5, 40 s allows 1.2 and
  // 100 s allows 2. Only a copy that is too short fails, not one that is longer.
  const toleranceSec = Math.min(2, Math.max(0.5, 0.03 * wantedSec));
  const issues: string[] = [];
  if (!isH264CodecName(codec)) issues.push(`proxy codec is not H.264/AVC: ${codec}`);
  if (duration + toleranceSec < wantedSec) {
    const [found, wanted] = [duration, wantedSec].map((seconds) => seconds.toFixed(3));
    issues.push(`proxy duration ${found}s shorter than expected ${wanted}s`);
  }
  if (issues.length > 0) throw new Error(`Native source proxy is invalid: ${issues.join('; ')}`);
}

/**
 * The recording as graphics cards can decode it: upright H.264 with square pixels in MP4, encoded anew
 * where it isn't.
 */
export async function prepareSourceProxy(
  ffmpegPath: string,
  request: NativeStaticLayoutRequest,
  proxyPath: string,
  run: FfmpegRun,
): Promise<{ inputPath: string; elapsedMs: number }> {
  const { inputPath, frameRate } = request;
  const source = await probeVideoMetadataWithFfmpeg(ffmpegPath, inputPath);
  const isReadable = ['.mp4', '.m4v', '.mov'].includes(extname(inputPath).toLowerCase());
  if (isReadable && isH264CodecName(source.codec) && !source.needsReshaping) {
    // Zero tells the caller that nothing was encoded, and it then leaves this time out of its
    // metrics.
    return { inputPath, elapsedMs: 0 };
  }

  const rate = Math.max(1, Math.round(frameRate));
  const bitrate = chooseProxyBitrate(request, source);
  // The format yuv420p halves the colour planes both ways, so odd lengths lose a pixel: 1367
  // becomes 1366.
  const [width, height] = [source.width, source.height].map((length) => length - (length % 2));
  // `start_time=0` makes the frames begin at time zero even if the first picture comes later, so
  // the copy keeps the recording's timing. `setpts` then counts from the first frame.
  const filter = [
    `fps=fps=${rate}:start_time=0`,
    `scale=${width}:${height},setsar=1,format=yuv420p,setpts=PTS-STARTPTS`,
  ].join();
  const result = await runFfmpegProcess(
    ffmpegPath,
    [
      // The film counts by the times in the recording's own file.
      ...['-y', '-hide_banner', '-loglevel', 'error', '-copyts', ...inputArgs(inputPath)],
      ...['-map', '0:v:0', '-an'],
      ...['-vf', filter, '-c:v', 'libx264', '-preset', 'veryfast', '-tune', 'zerolatency'],
      ...['-g', `${2 * rate}`, '-b:v', `${bitrate}`, '-maxrate', `${Math.round(1.25 * bitrate)}`],
      ...['-bufsize', `${2 * bitrate}`, '-movflags', '+faststart', proxyPath],
    ],
    Math.max(5 * 60 * 1000, 2000 * source.duration),
    run,
  );
  if (!result.success) throw new Error(describeFfmpegFailure(result));
  await checkProxy(ffmpegPath, proxyPath, source.duration);
  return { inputPath: proxyPath, elapsedMs: result.elapsedMs };
}
