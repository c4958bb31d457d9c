import type {
  EncodingMode,
  NativeVideoExportStartOptions,
} from '../../bridge/records/nativeExport';
import { inputArgs } from '../ffmpeg/inputArgs';

const quietly = ['-y', '-hide_banner', '-loglevel', 'error'];

/** Puts encoded video into a file, as it is, with the first sound of another one. */
export function buildH264StreamCopyArgs(
  frameRate: number,
  outputPath: string,
  soundPath: string | null = null,
): string[] {
  // With two inputs, FFmpeg reads each in a thread of its own, and sleeps for 10 ms when one has
  // nothing yet.
  const inOneThread = ['-thread_queue_size', '0'];
  return [
    ...[...quietly, ...inOneThread, '-f', 'h264', '-r', String(frameRate), '-i', 'pipe:0'],
    ...(soundPath === null
      ? ['-an']
      : [...inOneThread, ...inputArgs(soundPath), '-map', '0:v:0', '-map', '1:a:0']),
    ...['-c', 'copy', '-movflags', '+faststart', outputPath],
  ];
}

export const bt709Args = [
  ...['-colorspace', 'bt709', '-color_primaries', 'bt709'],
  ...['-color_trc', 'bt709', '-color_range', 'tv'],
];

export function ffmpegBitrateArgs(bitrate: number): string[] {
  const average = Math.max(1_500_000, Math.round(bitrate));
  const highest = Math.round(average * 1.2);
  return ['-b:v', `${average}`, '-maxrate', `${highest}`, '-bufsize', `${2 * highest}`];
}

const libx264PresetArgs: Record<EncodingMode, string[]> = {
  fast: ['-preset', 'ultrafast', '-tune', 'zerolatency'],
  balanced: ['-preset', 'medium'],
  quality: ['-preset', 'slow'],
};

/**
 * What x264 makes of a page's frames: the less work, the more bits for the same picture. It looks ten
 * frames ahead instead of twenty, since each part of the video keeps those frames in memory.
 */
const partArgs: Record<EncodingMode, string[]> = {
  fast: ['-preset', 'superfast', '-crf', '26'],
  balanced: ['-preset', 'superfast', '-crf', '24'],
  quality: ['-preset', 'faster', '-crf', '19.5', '-rc-lookahead', '10'],
};

/**
 * x264 keeps text far sharper than the encoders of browsers do with the same bits. It takes what the
 * picture needs; the bit rate only ends what a long zoom would take beyond that.
 */
export const buildX264Args = ({
  frameRate,
  bitrate,
  encodingMode,
}: Pick<RawVideoOptions, 'frameRate' | 'bitrate' | 'encodingMode'>): string[] => [
  ...(partArgs[encodingMode] ?? partArgs.balanced),
  // Pictures that point to later ones, and a search for cuts, take a third of the time and hardly save
  // bits on screens.
  ...['-bf', '0', '-sc_threshold', '0'],
  ...['-maxrate', `${Math.round(bitrate)}`, '-bufsize', `${Math.round(2 * bitrate)}`],
  ...['-g', String(Math.max(1, Math.round(frameRate * 5)))],
];

/** A part of a video that other parts follow. More threads take more memory, which the page needs. */
export function buildPartEncodeArgs(options: RawVideoOptions, threads: number): string[] {
  const { width, height, frameRate } = options;
  return [
    ...[...quietly, '-f', 'rawvideo', '-pix_fmt', 'yuv420p', '-s:v', `${width}x${height}`],
    ...['-framerate', String(frameRate), ...bt709Args, '-i', 'pipe:0', '-an', '-c:v', 'libx264'],
    ...[...buildX264Args(options), '-threads', `${threads}`, ...bt709Args, '-f', 'h264', 'pipe:1'],
  ];
}

type RawVideoOptions = Required<
  Pick<NativeVideoExportStartOptions, 'width' | 'height' | 'frameRate' | 'bitrate' | 'encodingMode'>
>;

/** The frames come bottom row first, in the full range of a screen; the video is BT.709. */
export function buildRawVideoEncodeArgs(
  encoder: string,
  { width, height, frameRate, bitrate, encodingMode }: RawVideoOptions,
  outputPath: string,
): string[] {
  const toVideoColors = 'in_range=full:out_range=tv:out_color_matrix=bt709:sws_dither=bayer';
  return [
    ...[...quietly, '-f', 'rawvideo', '-pix_fmt', 'rgba', '-s:v', `${width}x${height}`],
    ...['-framerate', String(frameRate), '-i', 'pipe:0', '-vf', `vflip,scale=${toVideoColors}`],
    ...['-an', '-c:v', encoder, '-g', String(Math.max(1, Math.round(frameRate * 5)))],
    ...ffmpegBitrateArgs(bitrate),
    ...(encoder === 'libx264'
      ? (libx264PresetArgs[encodingMode] ?? libx264PresetArgs.balanced)
      : []),
    ...['-pix_fmt', 'yuv420p', ...bt709Args, '-movflags', '+faststart', outputPath],
  ];
}
