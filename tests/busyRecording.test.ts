import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { X11Connection } from '../shell/real/x11/connection';
import { findBeeps, noteBeeps, playBeeps } from './tools/beeps';
import { crowdTogether } from './tools/crowded';
import { findFlashes, lateness, lowerQuartile, showFlashes } from './tools/flashes';
import { decodeSound } from './tools/measureSound';
import { openRecorder } from './tools/openRecorder';
import {
  choose,
  handedOver,
  press,
  record,
  recordedFiles,
  recordingsFolder,
} from './tools/recorder';

/** What a take shows at first in the middle of the screen, from 0 (black) to 255. */
function brightestAtFirst(take: string): number {
  const middle = ['-vf', 'crop=200:200,format=gray', '-frames:v', '1', '-f', 'rawvideo', '-'];
  return Math.max(...execFileSync('ffmpeg', ['-v', 'error', '-i', take, ...middle]));
}

test('a take begins when the seconds are counted, and its sounds are in time on a busy machine', async () => {
  const { program, bar } = await openRecorder();
  const x11 = await X11Connection.open(process.env.DISPLAY!);
  onTestFinished(() => x11.close());
  await choose(bar, 'Countdown delay', '3s');
  await choose(bar, 'Enable microphone', 'Enable system audio', 'Microphone');
  await bar.evaluate(`
    globalThis.moments = {};
    const { startCountdown: count, setRecordingState: tell } = quillaryBridge;
    quillaryBridge.startCountdown = async (seconds) => {
      const result = await count(seconds);
      moments.counted = Date.now();
      return result;
    };
    quillaryBridge.setRecordingState = (isOn, startedAt) => {
      moments.started ??= startedAt;
      return tell(isOn, startedAt);
    };
  `);
  const place = { x: 200, y: 100, width: 400, height: 300 };
  const endings = [
    showFlashes(x11, place),
    playBeeps('speakers', 0),
    playBeeps('room', 500),
    crowdTogether(),
  ];
  const endNotes = [noteBeeps('speakers.monitor'), noteBeeps('room.monitor')];
  let moments = { counted: 0, started: 0 };
  let beepsAt: number[] = [];
  try {
    await record(bar);
    await sleep(5000);
    moments = await bar.evaluate('moments');
    await press(bar, 'Stop');
    await handedOver();
  } finally {
    for (const end of endings) end();
    beepsAt = endNotes.flatMap((end) => end());
  }
  const take = join(
    recordingsFolder(program),
    recordedFiles(program).find((name) => name.endsWith('.webm'))!,
  );
  expect(moments.started - moments.counted).toBeLessThan(100);
  expect(brightestAtFirst(take)).toBeLessThan(50);

  const picture = lowerQuartile(
    findFlashes(take, place).map((flash) => lateness(moments.started + flash.atMs, flash)),
  );
  // The first one may have begun before the take.
  const heard = findBeeps(decodeSound(take)).slice(1);
  // A busy machine loses some beeps.
  expect(heard.length).toBeGreaterThan(3);
  const sound = heard.map((atMs) => {
    const late = beepsAt.map((beepAt) => moments.started + atMs - beepAt);
    return late.reduce((least, each) => (Math.abs(each) < Math.abs(least) ? each : least));
  });
  for (const late of sound) expect(Math.abs(late - picture)).toBeLessThan(40);
});
