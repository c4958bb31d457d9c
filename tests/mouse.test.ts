/*
 * Opens a desktop connection to a private 640x480 X server, clicks with xdotool and checks what
 * two mouse listeners hear. One listener is stopped between the clicks, so the second click shows
 * that stopping one leaves the other working. Around all this, a counter from /proc must stay the
 * same.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { MouseButtonEvent } from '../shell';
import { openDesktop } from '../shell/real/desktop';
import { startScreen } from './tools/desktop';
import { eventually } from './tools/program';

const screen = await startScreen('640x480', await mkdtemp(join(tmpdir(), 'quillary-screen-')));
afterAll(() => void screen.server.kill());

test('the mouse is heard wherever it is, and the X server starts no program for that', async () => {
  const env = { ...process.env, ...screen.env };
  // The library reads the key's place from our own environment.
  process.env.XAUTHORITY = screen.env.XAUTHORITY;
  const { pointer } = await openDesktop(env);

  /** While the server waits for a program, it answers nobody. This is how much memory those have touched. */
  async function measurePrograms() {
    // The program name in parentheses may contain spaces, so fields are counted after it. Index 0
    // is then field 3, and index 8 is field 11: minor page faults of children already waited for.
    const [, fields] = (await readFile(`/proc/${screen.server.pid}/stat`, 'utf8')).split(') ');
    return Number(fields!.split(' ')[8]);
  }
  const before = await measurePrograms();

  function listen() {
    const heard: MouseButtonEvent[] = [];
    const stop = pointer.watchMouse({ onButton: (event) => heard.push(event) });
    return { heard, stop };
  }
  const press = (x: number, button: number) =>
    execFileSync('xdotool', ['mousemove', `${x}`, '20', 'click', `${button}`], { env });
  const [first, second] = [listen(), listen()];
  await eventually('both listeners', () => {
    // The click is repeated on each try, so one that comes before both listeners hear does no
    // harm.
    press(10, 1);
    return first.heard.length > 0 && second.heard.length > 0;
  });
  first.stop();
  const { length } = first.heard;
  press(30, 3);
  // xdotool counts buttons from 1, events from 0: its 3 is 2 here.
  const isRightReleased = ({ type, button }: MouseButtonEvent) => type === 'up' && button === 2;
  await eventually('the right button', () => second.heard.some(isRightReleased));
  const place = { button: 2, position: { x: 30, y: 20 } };
  expect(second.heard.slice(-2)).toEqual([
    { type: 'down', ...place },
    { type: 'up', ...place },
  ]);
  expect(first.heard).toHaveLength(length);
  expect(await measurePrograms()).toBe(before);
});
