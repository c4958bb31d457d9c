/*
 * Turns one job into the command line of either graphics card program. Both builders read the same
 * request, layout and helper files, but the programs differ in option names, units and rounding,
 * so a change to one does not carry over to the other. Options for crop, zoom, timeline and cursor
 * are left out when the job has none.
 */
import type {
  GraphicsCardLayout,
  NativeStaticLayoutRequest,
} from '../../../../bridge/records/staticLayoutExport';
import { formatNumberArg, type HelperFiles } from './helperFiles';

/** All that a program is told of a video. */
export interface HelperJob {
  request: NativeStaticLayoutRequest;
  layout: GraphicsCardLayout;
  files: HelperFiles;
  outputPath: string;
}

/**
 * A name with its value. Switches without a value can't be written so, which is why they stand
 * between the toArgs calls.
 */
type Option = [name: string, value: string | number];

/**
 * Anything that is not a finite number counts as 0, so a broken shadow intensity means no shadow
 * instead of NaN on the command line.
 */
const clampUnit = (value: number) => (Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0);
const toArgs = (options: Option[]) => options.flatMap(([name, value]) => [name, String(value)]);

function listCropOptions({ sourceCrop: crop }: NativeStaticLayoutRequest): Option[] {
  if (!crop) return [];
  return [
    ['--source-crop-x', crop.x],
    ['--source-crop-y', crop.y],
    ['--source-crop-width', crop.width],
    ['--source-crop-height', crop.height],
  ];
}

/**
 * Without a path there is no such file, and the program is not told of a zoom or of cuts.
 */
function listMapOptions({ zoomCsv, timelineCsv }: HelperFiles): Option[] {
  const options: Option[] = [];
  if (zoomCsv) options.push(['--zoom-telemetry', zoomCsv]);
  if (timelineCsv) options.push(['--timeline-map', timelineCsv]);
  return options;
}

/** The main process adds the sound, which it can do for every edit. */
export function buildCudaCompositorArgs(
  { request, layout, files, outputPath }: HelperJob,
  workFolder: string,
  env: NodeJS.ProcessEnv,
): string[] {
  const { contentWidth, contentHeight, offsetX, offsetY } = request;
  const shadowPercent = Math.round(100 * clampUnit(layout.shadowIntensity));
  // The offset grows with the picture: 1080 × 0.012 = 12.96 gives 13 pixels. It is at least 1, and
  // the whole list is added only if the percentage is above 0.
  const shadow: Option[] = [
    ['--shadow-offset-y', Math.max(1, Math.round(request.height * 0.012))],
    ['--shadow-intensity-pct', shadowPercent],
  ];
  // Built in any case but added only when there is a cursor file, so the empty path for
  // --cursor-json never reaches the program.
  const cursor: Option[] = [
    ['--cursor-json', files.cursorJson ?? ''],
    ['--cursor-height', Math.round(Math.max(1, layout.cursor?.height ?? 0))],
    ['--cursor-style', 'external'],
    ['--cursor-atlas-png', files.atlasPng ?? ''],
    ['--cursor-atlas-metadata', files.atlasTsv ?? ''],
  ];
  // This program gets whole numbers for rate and bit rate: 29.97 becomes 30, and 8,000,000 bits
  // become 8 megabits. The lower bound of 1 keeps a small value from being rounded to 0.
  return [
    ...toArgs([
      ['--input', request.inputPath],
      ['--output', outputPath],
      ['--work-dir', workFolder],
      ['--width', request.width],
      ['--height', request.height],
      ['--fps', Math.max(1, Math.round(request.frameRate))],
      ['--bitrate-mbps', Math.max(1, Math.round(request.bitrate / 1_000_000))],
      ['--encoding-mode', request.encodingMode],
      ['--duration-sec', formatNumberArg(request.durationSec)],
    ]),
    '--stream-sync',
    ...toArgs([
      ['--prewarm-ms', env.QUILLARY_NVIDIA_CUDA_PREWARM_MS || '500'],
      ['--content-x', offsetX],
      ['--content-y', offsetY],
      ['--content-width', contentWidth],
      ['--content-height', contentHeight],
      ['--radius', Math.round(Math.max(0, layout.borderRadius))],
      // Black: the picture of the background covers it.
      ['--background-y', 16],
      ['--background-u', 128],
      ['--background-v', 128],
    ]),
    '--video-only',
    ...toArgs([['--background-image', layout.backgroundPath], ...listCropOptions(request)]),
    ...toArgs(shadowPercent > 0 ? shadow : []),
    ...toArgs(files.cursorJson ? cursor : []),
    ...toArgs(listMapOptions(files)),
    ...(env.QUILLARY_NVIDIA_CUDA_SAMPLE_GPU === '1' ? ['--sample-gpu'] : []),
  ];
}

/**
 * Unlike the compositor, this program takes frame rate and bit rate as they are, in bits per
 * second, and reads cursor and atlas data from CSV files.
 */
export function buildWindowsGpuExporterArgs({
  request,
  layout,
  files,
  outputPath,
}: HelperJob): string[] {
  const { width, height, contentWidth, contentHeight, offsetX, offsetY } = request;
  // A missing height counts as 0 and is raised to 1, so the size stays positive.
  const cursor: Option[] = [
    ['--cursor-telemetry', files.cursorCsv ?? ''],
    ['--cursor-size', formatNumberArg(Math.max(1, layout.cursor?.height ?? 0))],
    ['--cursor-atlas', files.atlasPng ?? ''],
    ['--cursor-atlas-metadata', files.atlasCsv ?? ''],
  ];
  // The shadow is a number from 0 to 64 here, not a percentage: 0.5 gives 32. Pictures of up to
  // 1920 × 1080 pixels in area get 12 surfaces and larger ones 8, as each surface then takes more
  // memory.
  return [
    ...toArgs([
      ['--input', request.inputPath],
      ['--output', outputPath],
      ['--width', width],
      ['--height', height],
      ['--fps', request.frameRate],
      ['--seconds', formatNumberArg(request.durationSec)],
      ['--bitrate', request.bitrate],
    ]),
    '--shader-composite',
    ...toArgs([
      ['--radius', formatNumberArg(Math.max(0, layout.borderRadius))],
      ['--shadow', Math.round(64 * clampUnit(layout.shadowIntensity))],
      ['--content-left', offsetX],
      ['--content-top', offsetY],
      ['--content-width', contentWidth],
      ['--content-height', contentHeight],
      ['--background-color', '#000000'],
      ['--surface-pool-size', width * height <= 1920 * 1080 ? 12 : 8],
      ['--background-image', layout.backgroundPath],
      ...listCropOptions(request),
      ...(files.cursorCsv ? cursor : []),
      ...listMapOptions(files),
    ]),
  ];
}
