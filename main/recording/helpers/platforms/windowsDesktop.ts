/*
 * Asks Windows about windows and monitors by running short PowerShell scripts, which compile a
 * little C# to reach the system's own functions. Values go in through environment variables, and
 * answers come back as printed text that is parsed here: JSON for a window, lines divided by bars
 * for monitors. Both of these questions turn a failure into null or an empty list, whereas
 * bringing a window to the front passes it on to the caller.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { CaptureSource } from '../../../../bridge/records/recording';
import type { Rect, Shell } from '../../../../shell';
import { type RunProgram, runProgram } from '../../../ground/runProgram';
import { screenRectToDip, windowHandleFromSourceId } from '../../captureTarget';
import { isUsableRect } from './macWindows';

const timeoutMs = 5000;

/** What a script is told comes in its environment: in its text it could be taken for commands. */
function runPowerShell(
  run: RunProgram,
  script: string,
  env: Record<string, string> = {},
): Promise<string> {
  return run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', script], {
    timeoutMs,
    env,
  });
}

/**
 * The first line makes a failed cmdlet end the script instead of letting it go on without the
 * type. The closing '@ has to stand at the very start of its line, or PowerShell doesn't end the
 * string there.
 */
const declare = (types: string) => `$ErrorActionPreference = 'Stop'
Add-Type -TypeDefinition @'
using System;
using System.Runtime.InteropServices;
${types}
'@
`;

/**
 * A positive number in the environment has precedence; otherwise the first process is taken whose
 * main window title contains the wanted text, with wildcard characters escaped. Right and bottom
 * are edges, so left 100 and right 900 print a width of 800. When no window is found or it can't
 * be measured, the script ends with exit code 1.
 */
const boundsScript = `${declare(`public static class QuillaryWindowBounds {
  [StructLayout(LayoutKind.Sequential)]
  public struct Rect { public int Left; public int Top; public int Right; public int Bottom; }
  [DllImport("user32.dll")]
  static extern bool GetWindowRect(IntPtr window, out Rect rect);
  [DllImport("dwmapi.dll")]
  static extern int DwmGetWindowAttribute(IntPtr window, int attribute, out Rect rect, int size);
  [DllImport("user32.dll")]
  static extern IntPtr SetThreadDpiAwarenessContext(IntPtr context);
  public static int[] Read(long window) {
    Rect rect;
    // Per monitor: each window is told in pixels of the screen.
    SetThreadDpiAwarenessContext(new IntPtr(-4));
    // Without the invisible border that can be dragged.
    if (DwmGetWindowAttribute(new IntPtr(window), 9, out rect, 16) != 0 &&
        !GetWindowRect(new IntPtr(window), out rect)) return null;
    return new int[] { rect.Left, rect.Top, rect.Right - rect.Left, rect.Bottom - rect.Top };
  }
}`)}
$window = [long]0
[void][long]::TryParse($env:QUILLARY_WINDOW_ID, [ref]$window)
$title = $env:QUILLARY_WINDOW_TITLE
if ($window -le 0 -and $title) {
  $pattern = '*' + [System.Management.Automation.WildcardPattern]::Escape($title) + '*'
  $owner = Get-Process | Where-Object { $_.MainWindowTitle -like $pattern } | Select-Object -First 1
  if ($owner) { $window = $owner.MainWindowHandle.ToInt64() }
}
if ($window -le 0) { exit 1 }
$rect = [QuillaryWindowBounds]::Read($window)
if (-not $rect) { exit 1 }
@{ x = $rect[0]; y = $rect[1]; width = $rect[2]; height = $rect[3] } | ConvertTo-Json -Compress
`;

/** Null when the window is gone. */
export async function getWindowsWindowBounds(
  { screens }: Pick<Shell, 'screens'>,
  { id, windowTitle, name }: Pick<CaptureSource, 'id' | 'name' | 'windowTitle'>,
  run: RunProgram = runProgram,
): Promise<Rect | null> {
  const handle = windowHandleFromSourceId(id);
  const title = (windowTitle ?? name).trim();
  if (handle === null && title === '') return null;
  try {
    const printed = await runPowerShell(run, boundsScript, {
      QUILLARY_WINDOW_ID: handle === null ? '' : String(handle),
      QUILLARY_WINDOW_TITLE: title,
    });
    const rect = JSON.parse(printed) as Partial<Rect>;
    // The script answers in pixels of the screen, so the rectangle is converted for the caller.
    // One without a positive size counts as no window.
    return isUsableRect(rect) ? screenRectToDip(rect, screens.toDip) : null;
  } catch {
    return null;
  }
}

/**
 * Only a minimised window goes through ShowWindowAsync first. The results are discarded, so a
 * refusal by Windows doesn't fail the script.
 */
const foregroundScript = `${declare(`public static class QuillaryForegroundWindow {
  [DllImport("user32.dll")]
  public static extern bool ShowWindowAsync(IntPtr window, int command);
  [DllImport("user32.dll")]
  public static extern bool IsIconic(IntPtr window);
  [DllImport("user32.dll")]
  public static extern bool SetForegroundWindow(IntPtr window);
}`)}
$window = [IntPtr][long]$env:QUILLARY_WINDOW_ID
if ([QuillaryForegroundWindow]::IsIconic($window)) {
  [void][QuillaryForegroundWindow]::ShowWindowAsync($window, 9)
}
[void][QuillaryForegroundWindow]::SetForegroundWindow($window)
`;

const raisedMs = 250;

export async function bringWindowsWindowToFront(
  handle: number,
  run: RunProgram = runProgram,
): Promise<void> {
  await runPowerShell(run, foregroundScript, { QUILLARY_WINDOW_ID: String(handle) });
  // ShowWindowAsync returns before the window has changed, so the caller goes on only after this
  // pause.
  await sleep(raisedMs);
}

const monitorScript = `${declare(`public static class MonitorHelper {
  [StructLayout(LayoutKind.Sequential)]
  public struct Rect { public int Left; public int Top; public int Right; public int Bottom; }
  delegate bool Visit(IntPtr monitor, IntPtr context, ref Rect rect, IntPtr data);
  [DllImport("user32.dll")]
  static extern bool EnumDisplayMonitors(IntPtr context, IntPtr clip, Visit visit, IntPtr data);
  public static void Print() {
    EnumDisplayMonitors(IntPtr.Zero, IntPtr.Zero, (IntPtr monitor, IntPtr context, ref Rect rect, IntPtr data) => {
      Console.WriteLine("{0}|{1}|{2}|{3}|{4}", monitor.ToInt64(), rect.Left, rect.Top,
        rect.Right - rect.Left, rect.Bottom - rect.Top);
      return true;
    }, IntPtr.Zero);
  }
}`)}
[MonitorHelper]::Print()
`;

interface WindowsMonitor extends Rect {
  handle: number;
}

/** Windows has numbers of its own for them. Empty when they can't be told. */
export async function listWindowsMonitors(run: RunProgram = runProgram): Promise<WindowsMonitor[]> {
  try {
    const lines = (await runPowerShell(run, monitorScript)).split(/\r?\n/);
    // The output ends with a line break, so splitting leaves an empty last piece; unfiltered, it
    // would become a monitor with handle 0.
    return lines
      .filter((line) => line.trim() !== '')
      .map((line) => {
        // The order is the one in which Print writes: '65537|-1920|0|1920|1080' is a monitor of
        // 1920 by 1080 whose left edge lies 1920 to the left of the origin.
        const [handle = 0, x = 0, y = 0, width = 0, height = 0] = line.split('|').map(Number);
        return { handle, x, y, width, height };
      });
  } catch {
    return [];
  }
}
