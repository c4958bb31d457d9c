import type { Platform, ShellWindow, Unsubscribe } from '../../../../shell';
import { onPageGone } from '../../../ground/pageBelongings';
import { type RunProgram, runProgram } from '../../../ground/runProgram';

const pythonMs = 5000;
const powerShellMs = 8000;

/** Windows counts how often its cursor was hidden and shown, so it may take several calls. */
const buildPythonScript = (isShown: boolean) => `
import ctypes
from ctypes import wintypes

class CursorInfo(ctypes.Structure):
    _fields_ = [("cbSize", wintypes.DWORD), ("flags", wintypes.DWORD),
                ("hCursor", wintypes.HANDLE), ("ptScreenPos", wintypes.POINT)]

user32 = ctypes.windll.user32
info = CursorInfo()
for _ in range(32):
    info.cbSize = ctypes.sizeof(info)
    if user32.GetCursorInfo(ctypes.byref(info)) and bool(info.flags & 1) == ${isShown ? 'True' : 'False'}:
        break
    user32.ShowCursor(${isShown ? 'True' : 'False'})
`;

/** On one line, as the command line of PowerShell takes it. */
const buildCursorVisibilityScript = (isShown: boolean) =>
  [
    `Add-Type -ErrorAction SilentlyContinue -TypeDefinition 'using System; using System.Runtime.InteropServices; [StructLayout(LayoutKind.Sequential)] public struct POINT { public int x; public int y; } [StructLayout(LayoutKind.Sequential)] public struct CURSORINFO { public uint cbSize; public uint flags; public IntPtr hCursor; public POINT ptScreenPos; } public static class CursorNative { [DllImport("user32.dll")] public static extern bool GetCursorInfo(ref CURSORINFO info); [DllImport("user32.dll")] public static extern int ShowCursor(bool show); }'`,
    '$info = New-Object CURSORINFO',
    '$info.cbSize = [Runtime.InteropServices.Marshal]::SizeOf([type][CURSORINFO])',
    `for ($i = 0; $i -lt 32; $i++) { if ([CursorNative]::GetCursorInfo([ref]$info) -and [bool]($info.flags -band 1) -eq $${isShown}) { break }; [void][CursorNative]::ShowCursor($${isShown}) }`,
    'exit 0',
  ].join('; ');

/** Hides the system's cursor while the browser records the screen, which can't leave it out. */
interface WindowsCursor {
  /** True when this call has hidden it. It is shown again when the window goes that wanted this. */
  hideWindowsCursor(by: ShellWindow): Promise<boolean>;
  /** Never shows a cursor that somebody else has hidden. */
  showWindowsCursor(): Promise<boolean>;
}

export function createWindowsCursor(
  platform: Platform,
  run: RunProgram = runProgram,
): WindowsCursor {
  let isHidden = false;
  let stopWatching: Unsubscribe = () => {};
  /** Hiding and showing must not overtake each other. */
  let last: Promise<unknown> = Promise.resolve();

  async function runScript(isShown: boolean): Promise<boolean> {
    const hidden = ['-NoProfile', '-NonInteractive', '-WindowStyle', 'Hidden'];
    const attempts: [program: string, args: string[], timeoutMs: number][] = [
      ...['python', 'python3', 'py'].map((python): [string, string[], number] => [
        python,
        ['-c', buildPythonScript(isShown)],
        pythonMs,
      ]),
      [
        'powershell.exe',
        [...hidden, '-Command', buildCursorVisibilityScript(isShown)],
        powerShellMs,
      ],
    ];
    for (const [program, args, timeoutMs] of attempts) {
      const isDone = await run(program, args, { timeoutMs }).then(
        () => true,
        () => false,
      );
      if (isDone) return true;
    }
    console.warn(`[cursorHider] Failed to ${isShown ? 'show' : 'hide'} Windows cursor`);
    return false;
  }

  function change(isShown: boolean, by?: ShellWindow): Promise<boolean> {
    const changed = last.then(async () => {
      if (platform !== 'win32' || isHidden !== isShown) return false;
      const isDone = await runScript(isShown);
      if (!isDone) return false;
      isHidden = !isShown;
      stopWatching();
      if (by) stopWatching = onPageGone(by, () => void change(true));
      return true;
    });
    last = changed;
    return changed;
  }

  return {
    hideWindowsCursor: (by) => change(false, by),
    showWindowsCursor: () => change(true),
  };
}
