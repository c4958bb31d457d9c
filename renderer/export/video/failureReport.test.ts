/*
 * Checks the failure report as text, since its wording and the order of its lines are what readers
 * get. One test compares a full report line by line, and the others check which lines disappear
 * when facts are missing or the failure is of another kind. All of them start from the same small
 * set of facts and add to it.
 */
import { expect, test } from 'vitest';
import { buildVuvavedarExportError, type FailureFacts } from './failureReport';

/**
 * Holds just the required facts. The numbers show the rounding: 9,600,000 bits per second read as
 * 9.60 Mbps, and 12.344 seconds as 12.34s.
 */
const facts: FailureFacts = {
  platformLabel: 'Linux',
  config: { width: 1920, height: 1080, frameRate: 30, bitrate: 9_600_000 },
  processedFrames: 120,
  totalFrames: 900,
  elapsedSec: 12.344,
};

// The sample covers the gaps as well: the null processor model reads "Unknown", a missing audio
// codec reads "unknown codec", and features whose state is null are not listed.
test('a failed export tells what broke, on which machine and how far it was', () => {
  const report = buildVuvavedarExportError(
    new Error('[VIDEO_DECODE_FAILED] VideoDecoder failure: no key frame'),
    {
      ...facts,
      diagnostics: {
        appVersion: '1.2.3',
        hardware: {
          platform: 'linux',
          release: '6.1',
          arch: 'x64',
          machineModel: null,
          cpuModel: null,
          logicalProcessors: 8,
          totalMemoryGb: 15.6,
          gpus: [
            { name: 'NVIDIA T4', vendor: 'nvidia', active: true },
            { name: 'llvmpipe', vendor: 'Mesa', active: null },
          ],
          gpuFeatures: { videoDecode: 'enabled', videoEncode: null, webgl: null, webgpu: 'off' },
        },
      },
      source: {
        width: 1280,
        height: 720,
        duration: 30,
        mediaStartTime: 0,
        streamStartTime: 0,
        frameRate: 29.97,
        codec: 'vp9',
        hasAudio: true,
        audioSampleRate: 48_000,
      },
      isSecondAttempt: true,
      route: { renderBackend: 'webgl', encodeBackend: 'webcodecs', encoderName: 'avc1' },
      tuning: { name: 'balanced', maxDecodeQueue: 10, maxPendingFrames: 24, maxEncodeQueue: 4 },
      nativeStartError: 'Not here.',
    },
  );
  // The first GPU shows no vendor because "NVIDIA T4" already contains it in other letters, while
  // "Mesa" isn't part of "llvmpipe". A GPU whose `active` is null gets no note on that. The share
  // is 120 of 900, or 13.3%. No general advice for Linux appears at the end, as that is kept for
  // encoder failures.
  expect(report).toBe(`Vuvavedar (Beta) export failed.
Failure code: VIDEO_DECODE_FAILED
Failure stage: Input video decoding
Reason: [VIDEO_DECODE_FAILED] VideoDecoder failure: no key frame
Platform: Linux
Requested backend mode: auto
Output: 1920x1080 @ 30 FPS; 9.60 Mbps; mode=default
Quillary version: 1.2.3
System: linux 6.1 (x64)
CPU: Unknown; 8 logical processors
Memory: 15.6 GB
GPU 1: NVIDIA T4; active
GPU 2: llvmpipe; vendor=Mesa
GPU acceleration: video decode=enabled; WebGPU=off
Source: vp9 1280x720 @ 29.970 FPS; 30.000s
Source audio: unknown codec @ 48000 Hz
Progress at failure: 120/900 (13.3%) rendered frames after 12.34s
Media source retry: attempted with a fresh source
Renderer: webgl
Encoder path: WebCodecs (avc1)
Pipeline tuning: balanced; decode queue=10; pending frames=24; encode queue=4
Vazeza fallback: Not here.
Suggested actions:
- The input video decoder failed before Quillary could finish rendering the source frames.
- If only this recording fails, remux or convert it to a standard H.264 MP4; the source may contain a damaged or unsupported frame.
- If every recording fails, update the GPU/media driver and retry at 30 FPS to reduce decoder pressure.
- Check that the packaged FFmpeg build includes a compatible Vazeza encoder path for Linux, plus libx264 as a software fallback.`);
});

// The message matches neither the decoder pattern nor an encoding failure, so the list of actions
// is empty and its heading goes too.
test('a lost file brings no advice on encoders', () => {
  const lost = new Error('The file can’t be opened. It may have been moved or deleted.');
  expect(buildVuvavedarExportError(lost, facts)).not.toContain('Suggested actions');
});

test('what an early failure knows nothing of is left out', () => {
  const report = buildVuvavedarExportError('Video encoding not supported on this system.', {
    ...facts,
    processedFrames: 0,
    totalFrames: 0,
    diagnostics: { logicalProcessors: 8 },
  });
  // The slice skips the headline. With no code in brackets the reason follows at once, and without
  // hardware details the processor count moves into the capacity line. A total of 0 frames leaves
  // just the count.
  expect(report.split('\n').slice(1, 7)).toEqual([
    'Reason: Video encoding not supported on this system.',
    'Platform: Linux',
    'Requested backend mode: auto',
    'Output: 1920x1080 @ 30 FPS; 9.60 Mbps; mode=default',
    'Hardware capacity: 8 logical processors',
    'Progress at failure: 0 rendered frames after 12.34s',
  ]);
  // This message counts as an encoding failure and as one of size, which is what brings the advice
  // on quality.
  expect(report).toContain('- Try Good or Medium quality');
});
