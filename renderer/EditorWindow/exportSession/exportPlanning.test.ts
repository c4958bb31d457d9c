/*
 * Pins down what is decided before an export encodes its first frame: sizes, bitrate, encoder,
 * options and where zooms fall in the footage. Most tests feed plain values to a function and
 * compare the result with literal numbers, so a change in rounding shows up here. The tests of the
 * menu's dimensions and of the zoom use real editor stores. Encoders are replaced by small
 * functions, so nothing depends on the machine that runs the tests.
 */
import { expect, test, vi } from 'vitest';
import {
  buildH264EncoderCandidates,
  createEncoderSupport,
} from '../../export/encode/encoderSupport';
import { computeExportBitrate } from '../../export/exportBitrate';
import {
  calculateOutputDimensions,
  computeAspectTargetSize,
  computeQualityDimensions,
} from '../../export/exportSize';
import type { Size } from '../../export/types';
import type { ExportSettings } from '../../project/editFields';
import { GIF_SIZE_PRESETS } from '../../project/exportOptions';
import { DEFAULT_EDITOR_PREFERENCES } from '../document/editorPreferences';
import { createEditorStores } from '../document/editorStores';
import { createTimelineProjection } from '../document/timelineProjection';
import type { PreviewControls } from '../document/windowParts';
import { buildExportRenderConfig } from './buildExportRenderConfig';
import { createExportDimensions } from './exportDimensions';
import { parseSmokeExportConfig } from './smokeExportConfig';
import { chooseVideoOptions } from './videoChoices';

/**
 * Compares only the two sides, whatever else the object holds, and keeps failures readable.
 */
const asText = ({ width, height }: { width: number; height: number }) => `${width}x${height}`;

// Each row has the ratio, the recording and the expected size. For 1142x896 in 16:9 the height
// stays and the width becomes 896 × 16 / 9 = 1592.9, cut to the even 1592. For 1200x1300 the width
// would be 2311, so the result stops at 1920x1080.
test.each([
  ['9:16', [1920, 1080], '1080x1920'],
  ['1:1', [1920, 1080], '1080x1080'],
  ['4:3', [1920, 1080], '1440x1080'],
  ['16:9', [1080, 1920], '1920x1080'],
  ['16:9', [2560, 1080], '1920x1080'],
  ['9:16', [1280, 720], '720x1280'],
  ['9:16', [750, 1334], '750x1334'],
  // Windows.
  ['16:9', [1142, 896], '1592x896'],
  ['16:9', [400, 800], '1422x800'],
  ['16:9', [1200, 1300], '1920x1080'],
  ['native', [1920, 1080], '960x540'],
  ['native', [1367, 769], '682x384'],
] as const)('a video in %s of a %s recording is %s large', (ratio, [width, height], size) => {
  // The crop halves both sides, but only the native rows shrink with it: 1367x769 gives
  // 683.5x384.5, which becomes 682x384.
  const half = { x: 0, y: 0, width: 0.5, height: 0.5 };
  expect(asText(computeAspectTargetSize(width, height, ratio, half))).toBe(size);
});

test('a film in 16:9 has room for all pixels of a window that isn’t larger than Full HD', () => {
  // Sizes that lose pixels are collected, so that one failure lists them all instead of stopping
  // at the first.
  const cut: string[] = [];
  // In steps that also meet the sizes of small screens, which many windows have.
  for (let width = 200; width <= 1920; width += 8) {
    for (let height = 200; height <= 1080; height += 4) {
      const film = computeAspectTargetSize(width, height, '16:9');
      if (film.width < width || film.height < height) cut.push(`${width}x${height}`);
    }
  }
  expect(cut).toEqual([]);
});

test('qualities scale a video and sizes cap a GIF, both to even sides', () => {
  const qualities = ['medium', 'good', 'high', 'source'] as const;
  // The factors are 0.6, 0.75, 0.9 and 1, so 'medium' makes 1152x648 of 1920x1080.
  expect(qualities.map((quality) => asText(computeQualityDimensions(1920, 1080, quality)))).toEqual(
    ['1152x648', '1440x810', '1728x972', '1920x1080'],
  );
  // With 'medium' the height is capped at 720: 1080x1920 would be 405 wide and becomes 406. The
  // last two are within their presets and come back unchanged, odd sides included.
  const gifs = [
    [1366, 768, 'medium'],
    [1080, 1920, 'medium'],
    [1367, 769, 'large'],
    [4000, 3001, 'original'],
  ] as const;
  expect(
    gifs.map(([width, height, preset]) =>
      asText(calculateOutputDimensions(width, height, preset, GIF_SIZE_PRESETS)),
    ),
  ).toEqual(['1282x720', '406x720', '1367x769', '4000x3001']);
});

test.each([
  [1280, 720, 30, 'source', 'quality', 8_000_000],
  [1920, 1080, 30, 'source', 'balanced', 9_600_000],
  [1920, 1080, 60, 'high', 'quality', 11_313_708],
  [2560, 1440, 30, 'good', 'quality', 15_000_000],
  [3840, 2160, 24, 'source', 'fast', 22_500_000],
  [320, 180, 30, 'medium', 'fast', 2_500_000],
] as const)(
  'a video of %s x %s at %s FPS, quality %s, mode %s gets %s bit/s',
  (width, height, frameRate, quality, encodingMode, bitrate) => {
    // The comparison is exact, so the function has to return whole bits per second, as in
    // 11_313_708.
    expect(computeExportBitrate({ width, height, frameRate, quality, encodingMode })).toBe(bitrate);
  },
);

test('a video that is too large for the encoder becomes as large as it takes', async () => {
  // This encoder refuses hardware at any size and software above a width of 1920. The search
  // therefore has to fall back to software and shrink the video as well.
  const isSupported = vi.fn(
    async ({ width, hardwareAcceleration }: VideoEncoderConfig) =>
      width <= 1920 && hardwareAcceleration === 'prefer-software',
  );
  const support = createEncoderSupport(isSupported);
  const wanted = { width: 3840, height: 2160 };
  expect(await support.findSupportedDimensions(wanted, 30)).toEqual({
    width: 1920,
    height: 1080,
    capped: true,
    encoderPath: { codec: 'avc1.640033', hardwareAcceleration: 'prefer-software' },
  });
  const questions = isSupported.mock.calls.length;
  // An upper limit for the search, not an exact count, so the order of the questions may change as
  // long as there don't get more of them.
  expect(questions).toBeLessThanOrEqual(22);
  await support.findSupportedDimensions(wanted, 30);
  // The same question a second time is answered from memory, without asking the encoder again.
  expect(isSupported.mock.calls.length).toBe(questions);

  // When no size works at all, the promise rejects, and the message names the codec, the frame
  // rate and the size that was wanted.
  const without = createEncoderSupport(async () => false);
  await expect(without.findSupportedDimensions(wanted, 60)).rejects.toThrow(
    'Video encoding not supported on this system. Tried codec avc1.640033 at 60 FPS up to 3840x2160.',
  );
});

test('the menu shows sizes that the encoder takes, and asks it once while a crop is dragged', async () => {
  vi.useFakeTimers();
  try {
    const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
    // Only with the native ratio does a changed crop count as a drag, which delays the question to
    // the encoder.
    stores.ui.setState({ aspectRatio: 'native' });
    // Halving the size makes it visible whether the menu shows the wanted size or already the
    // encoder's answer.
    const findSupportedDimensions = vi.fn(async ({ width, height }: Size) => ({
      width: width / 2,
      height: height / 2,
      capped: true,
      encoderPath: null,
    }));
    const { dimensions, connect } = createExportDimensions(stores, { findSupportedDimensions });
    const shown = () => asText(dimensions.getState().mp4OutputDimensions.source);
    const disconnect = connect();
    const video = { videoWidth: 3840, videoHeight: 2160 } as HTMLVideoElement;
    // The video has to be in place before isPreviewReady changes, because that change makes the
    // dimensions read its size.
    stores.parts.videoPlaybackRef.current = { video } as PreviewControls;
    stores.ui.setState({ isPreviewReady: true });
    expect(shown()).toBe('3840x2160');
    // No time passes, but the pending promise settles, and the encoder's answer replaces the
    // wanted size.
    await vi.advanceTimersByTimeAsync(0);
    expect(shown()).toBe('1920x1080');

    // The steps are 100 ms apart and the pause lasts 200 ms, so each step cancels the question of
    // the one before. After the last step the menu shows the wanted 3840 × 0.5 = 1920 by 2160, and
    // 100 ms later the halved answer.
    for (const width of [0.9, 0.7, 0.5]) {
      stores.appearance.setState({ cropRegion: { x: 0, y: 0, width, height: 1 } });
      await vi.advanceTimersByTimeAsync(100);
    }
    expect(shown()).toBe('1920x2160');
    await vi.advanceTimersByTimeAsync(100);
    expect(shown()).toBe('960x1080');
    // One question for the opened recording and one for the final crop; the widths 0.9 and 0.7
    // were never asked about.
    expect(findSupportedDimensions).toHaveBeenCalledTimes(2);
    // A GIF has the shape of the preview, too.
    expect(asText(dimensions.getState().gifOutputDimensions)).toBe('640x720');
    disconnect();
  } finally {
    // Restored even when an expectation fails, or later tests would run on the fake clock.
    vi.useRealTimers();
  }
});

test('a larger video is called blurred only where the recording would have to be enlarged', () => {
  // The stores are filled before the dimensions are created, because the first values are worked
  // out at creation. Nothing connects, so the encoder is never asked.
  const isTooSmall = (aspectRatio: string, videoWidth: number, videoHeight: number) => {
    const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
    const video = { videoWidth, videoHeight } as HTMLVideoElement;
    stores.parts.videoPlaybackRef.current = { video } as PreviewControls;
    stores.ui.setState({ aspectRatio, isPreviewReady: true });
    const findSupportedDimensions = vi.fn();
    return createExportDimensions(stores, { findSupportedDimensions }).dimensions.getState()
      .isSmallRecording;
  };
  // Full HD needs 1080 / 720 = 1.5 times the size here, which would enlarge the recording. In 9:16
  // it is shrunk to a width of 720 first, by about 0.56, and 0.56 × 1.5 stays below 1. With 1440
  // lines nothing is missing.
  expect(isTooSmall('native', 1280, 720)).toBe(true);
  expect(isTooSmall('9:16', 1280, 720)).toBe(false);
  expect(isTooSmall('native', 2560, 1440)).toBe(false);
});

test('hardware encoders are tried first, and the one that is known to work before its like', () => {
  // The known path uses software, yet hardware still comes first. Only its codec is preferred: it
  // leads the hardware candidates at 0 and the software ones at 5, and the requested codec follows
  // it.
  const candidates = buildH264EncoderCandidates({
    codec: 'avc1.640033',
    preferredEncoderPath: { codec: 'avc1.4d4033', hardwareAcceleration: 'prefer-software' },
  });
  expect(candidates.length).toBe(10);
  expect(candidates[0]).toEqual({
    codec: 'avc1.4d4033',
    hardwareAcceleration: 'prefer-hardware',
  });
  expect(candidates[1]!.codec).toBe('avc1.640033');
  expect(candidates[5]).toEqual({
    codec: 'avc1.4d4033',
    hardwareAcceleration: 'prefer-software',
  });
});

test('an unattended export takes from its address only what makes sense', () => {
  // Numbers are read up to the first character that doesn't fit: 30.5 gives 30 and 12abc gives 12.
  // The upper-case quality, the negative values and 0x10 are left out, while a shadow intensity of
  // 0 is kept. A "yes" doesn't switch native export on.
  const query =
    '?smokeExport=1&smokeInput=%2Fa%20b.mp4&smokeFps=30.5&smokeQuality=GOOD&smokeMaxEncodeQueue=12abc&smokeMaxDecodeQueue=-3&smokeMaxPendingFrames=0x10&smokeShadowIntensity=0&smokeWebcamSize=-1&smokeUseNativeExport=yes&smokeEncodingMode=fast';
  expect(parseSmokeExportConfig(query)).toEqual({
    enabled: true,
    inputPath: '/a b.mp4',
    outputPath: null,
    webcamInputPath: null,
    projectPath: null,
    useNativeExport: false,
    fps: 30,
    maxEncodeQueue: 12,
    shadowIntensity: 0,
    encodingMode: 'fast',
  });
  // Only the first "=1&" is replaced, the one of smokeExport. "true" doesn't enable the export,
  // and the input path is then ignored although it is still in the address.
  expect(parseSmokeExportConfig(query.replace('=1&', '=true&'))).toMatchObject({
    enabled: false,
    inputPath: null,
  });
});

test('an unattended export has the last word, then the request, then the settings', () => {
  const settings: ExportSettings = { ...DEFAULT_EDITOR_PREFERENCES, mp4FrameRate: 24 };
  const request = { format: 'mp4', quality: 'high', encodingMode: 'quality' } as const;
  // The request has no frame rate, so the 24 of the settings is used; quality and encoding mode
  // come from the request.
  expect(chooseVideoOptions(request, settings, parseSmokeExportConfig(''))).toEqual({
    quality: 'high',
    encodingMode: 'quality',
    frameRate: 24,
    pipelineModel: 'modern',
    backendPreference: 'auto',
    usesNativeExport: true,
  });
  // Without smokeExport=1 the other parameters would have no effect.
  const choose = (query: string) =>
    chooseVideoOptions(request, settings, parseSmokeExportConfig(`smokeExport=1&${query}`));
  expect(choose('smokeQuality=medium&smokeFps=60')).toMatchObject({
    quality: 'medium',
    frameRate: 60,
    backendPreference: 'webcodecs',
    usesNativeExport: false,
  });
  expect(choose('smokeUseNativeExport=1').backendPreference).toBe('vazeza');
  // The legacy pipeline wins over the wish for native export.
  expect(choose('smokePipelineModel=legacy&smokeUseNativeExport=1')).toMatchObject({
    backendPreference: 'webcodecs',
    usesNativeExport: false,
  });
});

test('a zoom over a moved clip stays with the footage that the clip shows', () => {
  const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
  const focus = { cx: 0.5, cy: 0.5 };
  const placedIn = stores.appearance.getState().cropRegion;
  stores.timeline.setState({
    // The recording's 2nd to 4th second were moved behind its 8th.
    clipRegions: [{ id: 'clip-1', startMs: 8000, endMs: 10_000, sourceStartMs: 2000, speed: 1 }],
    zoomRegions: [
      { id: 'zoom-1', startMs: 8500, endMs: 9500, depth: 3, focus, placedIn, mode: 'manual' },
    ],
  });
  const { zoomRegions } = buildExportRenderConfig({
    appearance: stores.appearance.getState(),
    timeline: stores.timeline.getState(),
    projection: createTimelineProjection(stores),
    cursorTelemetry: [],
    showCursor: false,
    shadowIntensity: 0,
    previewWidth: 0,
    previewHeight: 0,
  });
  // The zoom begins 500 ms after the clip's start at 8000 and ends 1500 ms after it. Added to the
  // clip's source start of 2000, that gives 2500 to 3500. Only the times are compared.
  expect(zoomRegions).toMatchObject([[{ startMs: 2500, endMs: 3500 }]]);
});
