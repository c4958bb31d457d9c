/*
 * Reads the JSON summary that a graphics card program prints and compares it with the video that
 * was expected. The readers turn loose values into numbers or null, and the two check functions
 * return a list of complaints, where an empty list means that the video is accepted.
 */
import { isJsonObject } from '../../../ground/jsonFileStore';

/** What a program says of the video that it has written. */
export type HelperSummary = Record<string, unknown>;

interface ExpectedVideo {
  durationSec: number;
  frameCount: number;
}

/** The JSON object that a program has printed, with whatever it printed around it. */
export function readHelperSummary(stdout: string): HelperSummary | null {
  // The last line that starts with a brace is tried first, so log lines before it do no harm. The
  // text from the first to the last brace comes second, for JSON over several lines. Without any
  // brace both are empty, parsing fails and null is returned.
  const lines = stdout.trim().split(/\r?\n/);
  const whole = stdout.slice(stdout.indexOf('{'), stdout.lastIndexOf('}') + 1);
  for (const text of [lines.findLast((line) => line.trim().startsWith('{')) ?? '', whole]) {
    try {
      const summary: unknown = JSON.parse(text);
      if (isJsonObject(summary)) return summary;
    } catch {
      // It may go over several lines.
    }
  }
  return null;
}

/**
 * Numbers may arrive as text, such as '10.6'. Blank text is refused first, because Number('')
 * would be 0.
 */
function readNumber(value: unknown): number | null {
  const isNumeric = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
  return isNumeric && Number.isFinite(Number(value)) ? Number(value) : null;
}

function createChecks({ durationSec, frameCount }: ExpectedVideo) {
  // Of 300 expected frames 285 must be there, and never fewer than one. The time allowed is 2% of
  // the duration, held between 0.5 and 2 seconds: 0.5 s for a 10 s film, 1.2 s for 60 s.
  const fewest = Math.max(1, Math.floor(0.95 * frameCount));
  const tolerance = Math.min(2, Math.max(0.5, 0.02 * durationSec));
  return {
    // A null passes without complaint here, so callers report a missing value themselves where it
    // matters.
    frames: (name: string, found: number | null) =>
      found !== null && found < fewest
        ? [`${name} frames ${found} below expected minimum ${fewest}`]
        : [],
    duration: (name: string, found: number | null) =>
      found !== null && Math.abs(found - durationSec) > tolerance
        ? [`${name} duration ${found.toFixed(3)}s differs from expected ${durationSec.toFixed(3)}s`]
        : [],
  };
}

const objectOf = (value: unknown) => (isJsonObject(value) ? value : {});

export function checkCudaCompositorOutput(summary: HelperSummary, expected: ExpectedVideo) {
  const check = createChecks(expected);
  const output = objectOf(summary.outputVideo);
  const nativeFrames = readNumber(objectOf(summary.nativeSummary).frames);
  // The native frame count is required, while frames and duration of the output are compared only
  // when the summary has them.
  return [
    ...(isJsonObject(summary.outputVideo) ? [] : ['missing output video probe']),
    ...(nativeFrames === null ? ['missing native frame count'] : []),
    ...check.frames('native', nativeFrames),
    ...check.frames('output video', readNumber(output.nb_frames)),
    ...check.duration('output video', readNumber(output.duration)),
  ];
}

export function checkWindowsGpuExporterOutput(summary: HelperSummary, expected: ExpectedVideo) {
  const check = createChecks(expected);
  const frames = readNumber(summary.frames);
  const mediaMs = readNumber(summary.mediaMs);
  // mediaMs is used only if seconds is missing or unreadable.
  const seconds = readNumber(summary.seconds) ?? (mediaMs === null ? null : mediaMs / 1000);
  return [
    ...(frames === null ? ['missing Windows GPU frame count'] : []),
    ...check.frames('Windows GPU', frames),
    ...check.duration('Windows GPU', seconds),
  ];
}
