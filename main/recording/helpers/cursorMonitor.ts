/*
 * Wraps the system's pointer so that its cursor shape, and on macOS its buttons, come from a
 * helper program that prints a line for each event. Watching the mouse starts the helper; its
 * output is cut into lines, each line is parsed, and the result goes to the caller's listeners. On
 * Windows the system's hook tells of buttons for as long as it works, and the helper takes over
 * when it fails. The returned function ends both and resets the shape, which is shared by all
 * watchers of one pointer.
 */
import type { CursorType } from '../../../bridge/records/recording';
import type { Shell, ShellPointer, Unsubscribe } from '../../../shell';
import { isCursorType } from '../cursor/cursorSamples';
import { type StartHelper, startHelper } from './helperProcess';
import { ensureMacProgram, findWindowsProgram } from './helperPrograms';

type MouseListeners = Parameters<ShellPointer['watchMouse']>[0];

interface MonitorListeners {
  onButton(type: 'down' | 'up', button: number): void;
  onCursorType(type: CursorType): void;
}

function readLine(line: string, { onButton, onCursorType }: MonitorListeners) {
  // A line without a number means button 1: "INTERACTION:mouseup" gives up 1,
  // "INTERACTION:mousedown:2" gives down 2. With any number but 1 to 3 the whole line fails to
  // match and is dropped.
  const [, type, button] = line.match(/^INTERACTION:mouse(down|up)(?::([123]))?$/) ?? [];
  if (type) onButton(type === 'down' ? 'down' : 'up', Number(button ?? 1));
  const [, name] = line.match(/^STATE:(.*)$/) ?? [];
  const cursorType = name?.trim();
  // Unknown names are dropped here, and so is the undefined left by a line that isn't about the
  // shape.
  if (isCursorType(cursorType)) onCursorType(cursorType);
}

async function findMonitor(shell: Pick<Shell, 'app' | 'platform'>): Promise<string> {
  if (shell.platform === 'darwin') return ensureMacProgram(shell, 'quillary-native-cursor-monitor');
  const path = await findWindowsProgram(shell, 'cursor-monitor.exe');
  if (!path) throw new Error('Windows cursor monitor helper missing');
  return path;
}

/** Follows the program that tells of the pointer; without it, nothing is told. */
function followMonitor(
  shell: Pick<Shell, 'app' | 'platform'>,
  start: StartHelper,
  listeners: MonitorListeners,
): Unsubscribe {
  // Does nothing until the helper runs, so stopping earlier is harmless.
  let end = () => {};
  let isWanted = true;

  async function follow() {
    const program = await findMonitor(shell);
    // Watching may have stopped while the program was being looked for or built; starting it now
    // would leave a helper that nobody ends.
    if (!isWanted) return;
    const monitor = start(program, []);
    end = () => {
      monitor.tell('stop');
      monitor.kill();
    };
    let unfinishedLine = '';
    monitor.onOutput((text) => {
      const lines = (unfinishedLine + text).split(/\r?\n/);
      // A chunk can end anywhere. Its last piece is kept for the next one: "INTERACTION:mouse"
      // followed by "up\n" is read as one line. After a complete line the piece is empty.
      unfinishedLine = lines.pop() ?? '';
      // Checked for each line, because a listener may stop the watching while a chunk is being
      // read.
      for (const line of lines) if (isWanted) readLine(line, listeners);
    });
    await monitor.ended;
    // The last shape would otherwise stay for ever once the helper has ended by itself.
    if (isWanted) listeners.onCursorType('arrow');
  }

  // Nobody awaits this, so a missing program or a failed start is caught here; the shape then
  // stays an arrow.
  follow().catch((error) => console.error('The pointer is not followed:', error));
  return () => {
    isWanted = false;
    end();
  };
}

/**
 * The system's pointer, with what macOS and Windows tell only to a program of their own: its shape
 * and, on macOS, the buttons, where listening to them otherwise holds up all input.
 */
export function createMonitoredPointer(
  shell: Pick<Shell, 'app' | 'platform' | 'pointer'>,
  onCursorType: (type: CursorType) => void,
  start: StartHelper = startHelper,
): ShellPointer {
  const { platform, pointer } = shell;
  if (platform === 'linux') return pointer;
  let cursorType: CursorType = 'arrow';

  return {
    getPosition: pointer.getPosition,
    getCursorName: () => cursorType,
    watchMouse(listeners: MouseListeners) {
      cursorType = 'arrow';
      // False from the start on macOS, where the hook is never installed and every button comes
      // from the helper.
      let isHookAtWork = platform !== 'darwin';
      const endHook =
        isHookAtWork &&
        pointer.watchMouse({
          ...listeners,
          onError(error) {
            // From now on the helper's presses are let through, so buttons go on being told after
            // the hook's failure.
            isHookAtWork = false;
            listeners.onError?.(error);
          },
        });
      const endMonitor = followMonitor(shell, start, {
        onButton(type, button) {
          // Each press counts once.
          if (isHookAtWork) return;
          // The helper's lines carry no position, so it is read when the line arrives.
          listeners.onButton({ type, button, position: pointer.getPosition() });
        },
        onCursorType(type) {
          // Tells of changes alone: a helper that repeats "text" causes one call.
          if (type === cursorType) return;
          cursorType = type;
          onCursorType(type);
        },
      });
      return () => {
        if (endHook) endHook();
        endMonitor();
        cursorType = 'arrow';
      };
    },
  };
}
