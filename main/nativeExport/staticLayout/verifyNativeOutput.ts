/*
 * Compares the frame count and duration that `ffprobe` finds in a rendered video with the expected
 * ones, and throws one error that names all the deviations.
 */
import { probeVideoStreamStats, type VideoStreamStats } from '../../ffmpeg/probeVideo';

interface ExpectedVideo {
  durationSec: number;
  frameCount: number;
}

function checkVideoStreamStats(
  { frameCount, durationSec }: Pick<VideoStreamStats, 'frameCount' | 'durationSec'>,
  expected: ExpectedVideo,
): string[] {
  const issues: string[] = [];
  // At least 95 percent of the frames, such as 42 of 45. The lower bound of 1 keeps an empty video
  // from passing when a single frame was expected.
  const fewest = Math.max(1, Math.floor(0.95 * expected.frameCount));
  if (frameCount === null) issues.push('missing video frame count');
  else if (frameCount < fewest) {
    issues.push(`video frames ${frameCount} below expected minimum ${fewest}`);
  }
  // Two percent of the duration, held between 0.5 and 2 seconds: 0.5 for a film of 1.5 seconds,
  // 1.2 for 60 and 2 from 100 on.
  const tolerance = Math.min(2, Math.max(0.5, 0.02 * expected.durationSec));
  if (durationSec === null) issues.push('missing video stream duration');
  else if (Math.abs(durationSec - expected.durationSec) > tolerance) {
    const [found, wanted] = [durationSec, expected.durationSec].map((value) => value.toFixed(3));
    issues.push(`video stream duration ${found}s differs from expected ${wanted}s`);
  }
  return issues;
}

/** A program that broke off may still have left a file that looks finished. */
export async function verifyNativeOutput(
  ffprobePath: string,
  path: string,
  expected: ExpectedVideo,
): Promise<void> {
  const issues = checkVideoStreamStats(await probeVideoStreamStats(ffprobePath, path), expected);
  if (issues.length > 0) throw new Error(`Native video output is invalid: ${issues.join('; ')}`);
}
