import { onTestFinished } from 'vitest';
import { flashingCamera } from './flashes';
import { Program } from './program';
import { choose } from './recorder';

/**
 * The program until the test ends. It records sounds as they are; its launch bar sees flashes through a
 * camera and records without a countdown.
 */
export async function openRecorder() {
  const program = await Program.start({ QUILLARY_BROWSER_MIC_PROFILE: 'raw' });
  onTestFinished(() => program.stop());
  const bar = await program.openPage('hud-overlay');
  await bar.evaluate(flashingCamera);
  await choose(bar, 'Countdown delay', 'No delay');
  return { program, bar };
}
