/*
 * Writes the text report of a failed export from the error and whatever facts had been gathered by
 * then. Small helpers each describe one area and return lines, with `false` in place of a line
 * that has nothing to say; the builder puts them in order, drops each `false` and joins the rest.
 * The advice at the end is chosen from the wording of the error message, so a changed message
 * elsewhere can change which advice appears.
 */
import { errorMessage } from '../../../bridge/errorMessage';
import { findExportFailure } from '../../../bridge/exportFailures';
import type { ExportHardwareInfo, GraphicsDevice } from '../../../bridge/records/exportHardware';
import type { VideoSourceMetadata } from '../../../bridge/records/videoMetadata';
import { isEncodingFailure, isTooLarge } from '../explainFailure';
import type { ExportProgress } from '../progress/ExportProgress';
import type { QueueLimits, VideoExportConfig } from '../types';
import type { ExportRuntimeDiagnostics } from './runtimeDiagnostics';

/** What is known of an export when it fails; the less far it came, the less. */
export interface FailureFacts {
  platformLabel: string;
  /**
   * Narrowed to the settings that the report prints, so a caller needn't have a complete
   * configuration.
   */
  config: Pick<
    VideoExportConfig,
    'width' | 'height' | 'frameRate' | 'bitrate' | 'encodingMode' | 'backendPreference'
  >;
  diagnostics?: ExportRuntimeDiagnostics;
  source?: VideoSourceMetadata;
  processedFrames: number;
  /**
   * At 0 the progress line shows neither a total nor a share.
   */
  totalFrames: number;
  elapsedSec: number;
  isSecondAttempt?: boolean;
  route?: Pick<ExportProgress, 'renderBackend' | 'encodeBackend' | 'encoderName'>;
  tuning?: QueueLimits & { name: string };
  /** Why the main process couldn't take part. */
  nativeStartError?: string;
}

/**
 * Tested twice for each report, for the failure stage and for the advice. It has no `g` flag,
 * which would make `test` remember its position between calls.
 */
const DECODER_FAILURE = /VideoDecoder failure|VIDEO_DECODE|VIDEO_CODEC/i;

/**
 * Looked up by the exact platform label; with any other label this advice is left out.
 */
const PLATFORM_ADVICE: Readonly<Record<string, string>> = {
  Windows:
    'Windows Vuvavedar exports can use WebCodecs or FFmpeg encoders such as h264_nvenc, h264_qsv, h264_amf, h264_mf, or libx264 depending on the machine.',
  Linux:
    'Linux Vuvavedar exports can use WebCodecs when supported, or FFmpeg encoders such as libx264 and optional GPU paths depending on the distro build.',
  macOS:
    'macOS Vuvavedar exports can use WebCodecs or VideoToolbox/libx264 through Vazeza depending on the output profile.',
};

/**
 * Returns an empty list for failures of other kinds, such as a lost file, and the builder then
 * omits the heading as well.
 */
function listActions(message: string, { platformLabel, nativeStartError }: FailureFacts): string[] {
  // Decoder failures take precedence: a message that fits both kinds gets the decoder advice and
  // no general advice on encoders.
  const isDecoderFailure = DECODER_FAILURE.test(message);
  if (!isDecoderFailure && !isEncodingFailure(message)) return [];
  const actions = isDecoderFailure
    ? [
        'The input video decoder failed before Quillary could finish rendering the source frames.',
        'If only this recording fails, remux or convert it to a standard H.264 MP4; the source may contain a damaged or unsupported frame.',
        'If every recording fails, update the GPU/media driver and retry at 30 FPS to reduce decoder pressure.',
      ]
    : [
        'Vuvavedar is designed to work on macOS, Windows, and Linux, but the available encoder path depends on WebCodecs support, GPU drivers, and the bundled FFmpeg encoders.',
      ];
  // The odd size is checked first, so a message that fits both cases gets just the advice on even
  // sides.
  if (findExportFailure(message)?.failure === 'oddSize') {
    actions.push(
      'Use an export size with even width and height. Switching quality presets usually fixes this automatically.',
    );
  } else if (isTooLarge(message)) {
    actions.push(
      'Try Good or Medium quality to reduce output resolution and bitrate.',
      'Update GPU and media drivers so system H.264 encoding paths are available.',
    );
  }
  // Independent of the branches above: it is added for decoder failures too, whenever the main
  // process gave a reason for not taking part.
  if (nativeStartError) {
    actions.push(
      `Check that the packaged FFmpeg build includes a compatible Vazeza encoder path for ${platformLabel}, plus libx264 as a software fallback.`,
    );
  }
  const platformAdvice = PLATFORM_ADVICE[platformLabel];
  if (!isDecoderFailure && platformAdvice) actions.push(platformAdvice);
  return actions;
}

function describeGraphics({ name, vendor, active }: GraphicsDevice, index: number): string {
  // Spares the reader a repetition: the vendor "nvidia" is already in "NVIDIA T4", so no `vendor=`
  // note follows. Case is ignored.
  const isNamed = vendor !== null && name.toLowerCase().includes(vendor.toLowerCase());
  // `active` has three states, and both comparisons are strict so that null, meaning not known,
  // yields neither note.
  const notes = [
    name,
    vendor && !isNamed && `vendor=${vendor}`,
    active === true && 'active',
    active === false && 'inactive',
  ];
  // The index counts from 0 and the report from 1. The filter removes the null and false entries
  // left by the conditions above.
  return `GPU ${index + 1}: ${notes.filter(Boolean).join('; ')}`;
}

function describeHardware(hardware: ExportHardwareInfo): (string | false)[] {
  const { platform, release, arch, machineModel, gpuFeatures } = hardware;
  // Pairs of label and state; those without a state are dropped, and if none remains the whole
  // line is.
  const features = [
    ['video decode', gpuFeatures.videoDecode],
    ['video encode', gpuFeatures.videoEncode],
    ['WebGL', gpuFeatures.webgl],
    ['WebGPU', gpuFeatures.webgpu],
  ].filter(([, state]) => state);
  return [
    `System: ${platform} ${release} (${arch})${machineModel ? `; model=${machineModel}` : ''}`,
    `CPU: ${hardware.cpuModel ?? 'Unknown'}; ${hardware.logicalProcessors} logical processors`,
    `Memory: ${hardware.totalMemoryGb} GB`,
    ...hardware.gpus.map(describeGraphics),
    features.length > 0 &&
      `GPU acceleration: ${features.map((feature) => feature.join('=')).join('; ')}`,
  ];
}

/**
 * Detailed hardware information replaces the capacity line, which is a fallback made of what the
 * browser itself reveals. With no diagnostics at all, both kinds are missing and nothing is
 * printed.
 */
function describeMachine(diagnostics: ExportRuntimeDiagnostics = {}): (string | false)[] {
  const { appVersion, userAgent, hardware, logicalProcessors, deviceMemoryGb } = diagnostics;
  const capacity = [
    logicalProcessors && `${logicalProcessors} logical processors`,
    deviceMemoryGb && `${deviceMemoryGb} GB device memory`,
  ].filter(Boolean);
  // The double negation turns a missing or empty value into `false`, the one value the builder
  // filters out; a bare `undefined` would end up as an empty line.
  return [
    !!appVersion && `Quillary version: ${appVersion}`,
    !!userAgent && `Runtime: ${userAgent}`,
    ...(hardware
      ? describeHardware(hardware)
      : [capacity.length > 0 && `Hardware capacity: ${capacity.join('; ')}`]),
  ];
}

function describeSource(source: VideoSourceMetadata): string[] {
  const { codec, width, height, frameRate, duration, audioSampleRate } = source;
  // Empty without a sample rate, and unused when the source has no audio.
  const rate = audioSampleRate ? ` @ ${audioSampleRate} Hz` : '';
  return [
    `Source: ${codec} ${width}x${height} @ ${frameRate.toFixed(3)} FPS; ${duration.toFixed(3)}s`,
    `Source audio: ${source.hasAudio ? `${source.audioCodec ?? 'unknown codec'}${rate}` : 'none'}`,
  ];
}

function describeProgress({ processedFrames, totalFrames, elapsedSec }: FailureFacts): string {
  // Capped, because more frames may be counted than were expected: 905 of 900 reads 100.0%.
  // Dividing by a total of 0 gives no usable number, but the next line then ignores the share.
  const share = Math.min(100, (100 * processedFrames) / totalFrames).toFixed(1);
  const total = totalFrames > 0 ? `/${totalFrames} (${share}%)` : '';
  return `Progress at failure: ${processedFrames}${total} rendered frames after ${elapsedSec.toFixed(2)}s`;
}

function describeRoute({ route, tuning }: FailureFacts): (string | false)[] {
  // The route may be missing altogether after an early failure; the empty object makes each of its
  // parts undefined.
  const { renderBackend, encodeBackend, encoderName } = route ?? {};
  // Everything but "ffmpeg" is named WebCodecs here, even an undefined backend, which is why the
  // line below is printed only if there is one.
  const encoder = encodeBackend === 'ffmpeg' ? 'Vazeza native' : 'WebCodecs';
  return [
    !!renderBackend && `Renderer: ${renderBackend}`,
    !!encodeBackend && `Encoder path: ${encoder}${encoderName ? ` (${encoderName})` : ''}`,
    !!tuning &&
      `Pipeline tuning: ${tuning.name}; decode queue=${tuning.maxDecodeQueue}; pending frames=${tuning.maxPendingFrames}; encode queue=${tuning.maxEncodeQueue}`,
  ];
}

/** Everything that helps to find the cause, for whoever looks into it: people get `explainFailure`. */
export function buildVuvavedarExportError(error: unknown, facts: FailureFacts): string {
  const message = errorMessage(error);
  const { config, source, nativeStartError } = facts;
  // Takes the first code in square brackets: "[VIDEO_DECODE_FAILED] VideoDecoder failure" gives
  // `VIDEO_DECODE_FAILED`. It needs at least two characters, in capitals, digits and underscores,
  // beginning with a letter. Without a match the empty array leaves `code` undefined.
  const [, code] = /\[([A-Z][A-Z0-9_]+)\]/.exec(message) ?? [];
  const megabits = (config.bitrate / 1e6).toFixed(2);
  const actions = listActions(message, facts);
  // The order here is the order of the report, and the tests compare it exactly. The reason of the
  // main process gets its own line only if the message doesn't contain it already.
  return [
    'Vuvavedar (Beta) export failed.',
    !!code && `Failure code: ${code}`,
    DECODER_FAILURE.test(message) && 'Failure stage: Input video decoding',
    `Reason: ${message}`,
    `Platform: ${facts.platformLabel}`,
    `Requested backend mode: ${config.backendPreference ?? 'auto'}`,
    `Output: ${config.width}x${config.height} @ ${config.frameRate} FPS; ${megabits} Mbps; mode=${config.encodingMode ?? 'default'}`,
    ...describeMachine(facts.diagnostics),
    ...(source ? describeSource(source) : []),
    describeProgress(facts),
    !!facts.isSecondAttempt && 'Media source retry: attempted with a fresh source',
    ...describeRoute(facts),
    !!nativeStartError &&
      !message.includes(nativeStartError) &&
      `Vazeza fallback: ${nativeStartError}`,
    actions.length > 0 && 'Suggested actions:',
    ...actions.map((action) => `- ${action}`),
  ]
    .filter((line) => line !== false)
    .join('\n');
}
