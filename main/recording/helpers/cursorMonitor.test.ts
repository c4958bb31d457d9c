/*
 * Drives the monitored pointer with a fake shell and a fake helper whose output the test prints by
 * hand. Setup puts an empty executable where the helper is looked for, starts watching, and waits
 * until the helper has been started, since that happens asynchronously. The tests then compare
 * what was printed or pressed with the buttons, shapes and commands that came out.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { createFakeShell } from '../../../shell/fake';
import { nativeBinaryPath } from '../../ffmpeg/nativePrograms';
import { createMonitoredPointer } from './cursorMonitor';

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  return () => vi.restoreAllMocks();
});

/** A recording's pointer; `print` is what the program says that follows it. */
async function follow(platform: 'darwin' | 'win32') {
  const shell = createFakeShell({ platform });
  await mkdir(nativeBinaryPath(shell, ''), { recursive: true });
  const names = { darwin: 'quillary-native-cursor-monitor', win32: 'cursor-monitor.exe' };
  await writeFile(nativeBinaryPath(shell, names[platform]), '', { mode: 0o755 });
  // Replaced once the pointer registers its listener; the returned object wraps it in a function
  // so that tests reach the current one.
  let print = (_text: string) => {};
  let end = () => {};
  const told: string[] = [];
  const start = vi.fn(() => ({
    output: '',
    ended: new Promise<{ code: number }>((resolve) => {
      end = () => resolve({ code: 1 });
    }),
    tell: (command: string) => void told.push(command),
    onOutput(listener: (text: string) => void) {
      print = listener;
      return () => {};
    },
    kill: () => void told.push('(killed)'),
  }));
  const types: string[] = [];
  const pointer = createMonitoredPointer(shell, (type) => types.push(type), start);
  const buttons: string[] = [];
  const stop = pointer.watchMouse({
    onButton: ({ type, button }) => void buttons.push(`${type} ${button}`),
  });
  await vi.waitFor(() => expect(start).toHaveBeenCalled());
  return {
    shell,
    pointer,
    types,
    buttons,
    told,
    stop,
    print: (text: string) => print(text),
    end: () => end(),
  };
}

test('macOS tells of buttons and shapes line by line', async () => {
  const { shell, pointer, types, buttons, told, stop, print, end } = await follow('darwin');
  // The second line breaks off in the middle, so nothing may be told of it until the next chunk
  // completes it as "mouseup".
  print('INTERACTION:mousedown:2\r\nINTERACTION:mouse');
  // Button 9 and the shape "spinning" are unknown and dropped; the second "text" is no change, so
  // one shape is told.
  print('up\nINTERACTION:mousedown:9\nSTATE: text\nSTATE:text\nSTATE:spinning\n');
  // On macOS the system's own hook isn't used, so this press adds nothing to the buttons.
  shell.pointer.button('down');
  expect(buttons).toEqual(['down 2', 'up 1']);
  expect(types).toEqual(['text']);
  expect(pointer.getCursorName()).toBe('text');
  // The helper's end brings the shape back to the arrow, as nobody would tell of a change any
  // more.
  end();
  await vi.waitFor(() => expect(pointer.getCursorName()).toBe('arrow'));
  stop();
  print('INTERACTION:mousedown\n');
  expect(buttons).toHaveLength(2);
  expect(told).toEqual(['stop', '(killed)']);
});

test('on Windows a press counts once, whoever tells of it', async () => {
  const { shell, buttons, print } = await follow('win32');
  shell.pointer.button('down');
  print('INTERACTION:mousedown\n');
  expect(buttons).toEqual(['down 1']);
  // Once the hook has failed, the helper's lines count instead, so the same line that was ignored
  // above now adds a press.
  shell.pointer.failWatching(new Error('There is no hook'));
  print('INTERACTION:mousedown\n');
  expect(buttons).toHaveLength(2);
});
