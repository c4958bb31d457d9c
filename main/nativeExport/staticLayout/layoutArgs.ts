import type { EncodingMode } from '../../../bridge/records/nativeExport';
import type { NativeStaticLayoutRequest } from '../../../bridge/records/staticLayoutExport';
import { bt709Args, ffmpegBitrateArgs } from '../encoderArgs';
import { buildTimeMap } from './timeMap';

const nvencPresets: Record<EncodingMode, string> = { fast: 'ull', balanced: 'll', quality: 'hq' };

const libx264Presets: Record<EncodingMode, [preset: string, crf: string]> = {
  fast: ['superfast', '20'],
  balanced: ['veryfast', '18'],
  quality: ['fast', '16'],
};

function chooseEncoding(encoder: string, { bitrate, encodingMode }: NativeStaticLayoutRequest) {
  if (encoder === 'libx264') {
    const [preset, crf] = libx264Presets[encodingMode] ?? libx264Presets.balanced;
    // A still screen needs far less than the bit rate, which is only a limit here.
    const [, , ...limits] = ffmpegBitrateArgs(bitrate);
    return ['-preset', preset, '-crf', crf, ...limits];
  }
  if (encoder !== 'h264_nvenc') return ffmpegBitrateArgs(bitrate);
  const tune = nvencPresets[encodingMode] ?? nvencPresets.balanced;
  return [
    ...['-preset', 'p1', '-tune', tune, '-rc', 'vbr', '-multipass', 'disabled'],
    ...['-rc-lookahead', '0', '-surfaces', '32', ...ffmpegBitrateArgs(bitrate)],
  ];
}

const toVideoColors = 'out_color_matrix=bt709:out_range=tv';

/** The video lies below a picture of everything around it, which is open where the video is seen. */
function buildGraph(request: NativeStaticLayoutRequest): string {
  const { width, height, frameRate, contentWidth, contentHeight, offsetX, offsetY } = request;
  const { sourceCrop: crop } = request;
  const film = [
    `setpts=${buildTimeMap(request.timelineSegments, frameRate).replaceAll(',', '\\,')}`,
    `fps=${frameRate}:start_time=0`,
    // A recording of a still screen may have its last frame long before its end.
    'tpad=stop=-1:stop_mode=clone',
    ...(crop ? [`crop=${crop.width}:${crop.height}:${crop.x}:${crop.y}`] : []),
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

/**
 * Skips what comes before the film, up to the key frame from which its first picture is decoded. That
 * picture may be older than the film's start, so nothing is dropped, and all times stay as they are.
 */
function skipToFilm({ timelineSegments }: NativeStaticLayoutRequest): string[] {
  const startMs = Math.min(...timelineSegments.map(({ sourceStartMs }) => sourceStartMs));
  return startMs > 0
    ? ['-copyts', '-start_at_zero', '-noaccurate_seek', '-ss', (startMs / 1000).toFixed(3)]
    : [];
}

/** Renders the whole picture of a film; its sound is added afterwards. */
export function buildStaticLayoutArgs(
  request: NativeStaticLayoutRequest,
  encoder: string,
  outputPath: string,
): string[] {
  const { inputPath, assumedColorSpace, surroundingsPath, frameRate } = request;
  return [
    ...['-y', '-hide_banner', '-loglevel', 'error'],
    ...['-stats_period', '0.5', '-progress', 'pipe:1', '-nostats'],
    ...(encoder === 'h264_nvenc' ? ['-hwaccel', 'cuda'] : []),
    ...['-colorspace', assumedColorSpace, ...skipToFilm(request), '-i', inputPath],
    ...(surroundingsPath ? ['-i', surroundingsPath] : []),
    ...['-filter_complex', buildGraph(request), '-map', '[out]', '-an'],
    ...['-frames:v', `${countFrames(request)}`, '-r', `${frameRate}`],
    ...['-c:v', encoder, ...chooseEncoding(encoder, request), '-pix_fmt', 'yuv420p'],
    ...[...bt709Args, '-movflags', '+faststart', outputPath],
  ];
}
