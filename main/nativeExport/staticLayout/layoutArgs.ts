import type { EncodingMode } from '../../../bridge/records/nativeExport';
import type { NativeStaticLayoutRequest } from '../../../bridge/records/staticLayoutExport';
import { inputArgs } from '../../ffmpeg/inputArgs';
import { bt709Args, buildX264Args, ffmpegBitrateArgs } from '../encoderArgs';
import { buildPictureMap } from './pictureMap';

const nvencPresets: Record<EncodingMode, string> = { fast: 'ull', balanced: 'll', quality: 'hq' };

function chooseEncoding(encoder: string, request: NativeStaticLayoutRequest) {
  const { bitrate, encodingMode } = request;
  // The page's frames are encoded in the same way.
  if (encoder === 'libx264') return buildX264Args(request);
  if (encoder !== 'h264_nvenc') return ffmpegBitrateArgs(bitrate);
  const tune = nvencPresets[encodingMode] ?? nvencPresets.balanced;
  return [
    ...['-preset', 'p1', '-tune', tune, '-rc', 'vbr', '-multipass', 'disabled'],
    ...['-rc-lookahead', '0', '-surfaces', '32', ...ffmpegBitrateArgs(bitrate)],
  ];
}

const toVideoColors = 'out_color_matrix=bt709:out_range=tv';

/** Frames of the film; the first has the number 0. */
export interface FrameRange {
  start: number;
  end: number;
}

/** In parts of the decoded picture, whose pixels needn't be square. */
function cropFilter({ sourceCrop: crop, ...source }: NativeStaticLayoutRequest): string[] {
  if (!crop) return [];
  const [across, down] = [`iw/${source.sourceWidth}`, `ih/${source.sourceHeight}`];
  const size = `w=${crop.width}*${across}:h=${crop.height}*${down}`;
  // Otherwise it would begin at the next even pixel, which is seen where the crop is enlarged.
  return [`crop=${size}:x=${crop.x}*${across}:y=${crop.y}*${down}:exact=1`];
}

/** The video lies below a picture of everything around it, which is open where the video is seen. */
function buildGraph(request: NativeStaticLayoutRequest, range: FrameRange): string {
  const { width, height, frameRate, contentWidth, contentHeight, offsetX, offsetY } = request;
  const pictureMap = buildPictureMap(request.pictureRuns, { frameRate, ...range });
  const film = [
    `setpts=${pictureMap.replaceAll(',', '\\,')}`,
    `fps=${frameRate}:start_time=0`,
    // A recording of a still screen may have its last frame long before its end.
    'tpad=stop=-1:stop_mode=clone',
    ...cropFilter(request),
    // So the page reads them, too. FFmpeg would take untagged colours for others, and change them.
    'setparams=colorspace=bt709',
    `scale=${contentWidth}:${contentHeight}:flags=bicubic:${toVideoColors}`,
    'setsar=1,format=yuv420p',
    `pad=${width}:${height}:${offsetX}:${offsetY}`,
  ].join();
  if (!request.surroundingsPath) return `[0:v]${film}[out]`;
  const surroundings = `scale=${toVideoColors},format=yuva420p`;
  return `[0:v]${film}[film];[1:v]${surroundings}[around];[film][around]overlay=format=yuv420[out]`;
}

export const countFrames = ({ durationSec, frameRate }: NativeStaticLayoutRequest) =>
  Math.max(1, Math.ceil(durationSec * frameRate - 0.001));

/** Where nothing is gained by skipping what comes before. */
const shortSec = 1;

/**
 * Skips what comes before the frames, up to the key picture from which the first one is decoded. That
 * picture may be far older than its frame, so nothing more is dropped.
 */
function skipToStart({ pictureRuns }: NativeStaticLayoutRequest, { start }: FrameRange): string[] {
  const { originMs, stepMs, lastMs } =
    pictureRuns.findLast(({ firstFrame }) => firstFrame <= start) ?? pictureRuns[0]!;
  const latestSec = Math.min(lastMs, originMs + start * stepMs) / 1000;
  if (latestSec < shortSec) return [];
  return ['-seek_timestamp', '1', '-noaccurate_seek', '-ss', latestSec.toFixed(3)];
}

/** Renders the picture of a film, or a part of it; its sound is added afterwards. */
export function buildStaticLayoutArgs(
  request: NativeStaticLayoutRequest,
  { encoder, decodesOnCard }: { encoder: string; decodesOnCard: boolean },
  range: FrameRange,
  outputPath: string,
): string[] {
  const { inputPath, surroundingsPath, frameRate } = request;
  return [
    ...['-y', '-hide_banner', '-loglevel', 'error'],
    ...['-stats_period', '0.5', '-progress', 'pipe:1', '-nostats'],
    ...(decodesOnCard ? ['-hwaccel', 'cuda'] : []),
    // The page knows the pictures by the times that the file gives them.
    ...['-copyts', ...skipToStart(request, range), ...inputArgs(inputPath)],
    ...(surroundingsPath ? inputArgs(surroundingsPath) : []),
    ...['-filter_complex', buildGraph(request, range), '-map', '[out]', '-an'],
    ...['-frames:v', `${range.end - range.start}`, '-r', `${frameRate}`],
    ...['-c:v', encoder, ...chooseEncoding(encoder, request), '-pix_fmt', 'yuv420p'],
    ...[...bt709Args, '-movflags', '+faststart', outputPath],
  ];
}
