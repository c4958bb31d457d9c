import { setTimeout as sleep } from 'node:timers/promises';
import type { CaptureSource } from '../../../../bridge/records/recording';
import type { Rect, Shell } from '../../../../shell';
import { isJsonObject } from '../../../ground/jsonFileStore';
import { type RunProgram, runProgram } from '../../../ground/runProgram';
import { windowHandleFromSourceId } from '../../captureTarget';
import { ensureMacProgram } from '../helperPrograms';

/** A window of any program, as our own program for macOS lists it; in points. */
interface MacWindowListEntry
  extends Partial<Rect>,
    Pick<CaptureSource, 'id' | 'name' | 'appName' | 'windowTitle' | 'bundleId' | 'display_id'> {
  /** A data URL. */
  appIcon?: string;
}

const textFields = ['name', 'appName', 'windowTitle', 'bundleId', 'display_id', 'appIcon'] as const;

/** A window needn't have a title, and macOS says so with a null. */
function readEntry(entry: unknown): MacWindowListEntry[] {
  if (!isJsonObject(entry) || typeof entry.id !== 'string') return [];
  const { x, y, width, height } = entry as Partial<Rect>;
  const texts = textFields
    .map((name) => [name, entry[name]])
    .filter(([, text]) => typeof text === 'string');
  return [{ id: entry.id, name: '', ...Object.fromEntries(texts), x, y, width, height }];
}

export function isUsableRect(rect: Partial<Rect>): rect is Rect {
  const { x, y, width, height } = rect;
  return [x, y, width, height].every(Number.isFinite) && width! > 0 && height! > 0;
}

interface WindowList {
  askedAt: number;
  entries: MacWindowListEntry[];
}

/** The last list of each program; several parts of it ask for the same. */
const lists = new WeakMap<Shell['app'], WindowList>();

type MacShell = Pick<Shell, 'app' | 'platform'>;

/** When the list can't be read anew, the last one is used. */
export async function listMacWindows(
  shell: MacShell,
  maxAgeMs = 5000,
  run: RunProgram = runProgram,
): Promise<MacWindowListEntry[]> {
  if (shell.platform !== 'darwin') return [];
  const last = lists.get(shell.app);
  const askedAt = Date.now();
  if (last && askedAt - last.askedAt < maxAgeMs) return last.entries;
  try {
    const program = await ensureMacProgram(shell, 'quillary-window-list', run);
    const printed: unknown = JSON.parse(await run(program, [], { timeoutMs: 30_000 }));
    if (!Array.isArray(printed)) return [];
    const entries = printed.flatMap(readEntry);
    lists.set(shell.app, { askedAt, entries });
    return entries;
  } catch (error) {
    console.warn('The windows could not be listed:', error);
    return last?.entries ?? [];
  }
}

/** Null when the window is gone. */
export async function getMacWindowBounds(
  shell: MacShell,
  { id }: Pick<CaptureSource, 'id'>,
  run?: RunProgram,
): Promise<Rect | null> {
  const handle = windowHandleFromSourceId(id);
  if (handle === null) return null;
  const entries = await listMacWindows(shell, 250, run);
  const entry = entries.find((each) => windowHandleFromSourceId(each.id) === handle);
  if (!entry || !isUsableRect(entry)) return null;
  const { x, y, width, height } = entry;
  return { x, y, width, height };
}

const raiseScript = `
on run {appName, windowNumber}
  tell application "System Events" to tell process appName
    repeat with candidate in windows
      if (value of attribute "AXWindowNumber" of candidate as text) is windowNumber then
        perform action "AXRaise" of candidate
        set {x, y} to position of candidate
        set {w, h} to size of candidate
        return "" & x & "," & y & "," & w & "," & h
      end if
    end repeat
  end tell
end run`;

/** It becomes part of a question to the system, so it may only be what names consist of. */
const applicationName = /^[\p{L}\p{N}_ .&()+'-]{1,64}$/u;
const raisedMs = 250;
const timeoutMs = 2000;

/** Brings a window to the front and answers where it is, as far as macOS lets us know. */
export async function raiseMacWindow(
  { permissions }: Pick<Shell, 'permissions'>,
  { id, name, appName }: Pick<CaptureSource, 'id' | 'name' | 'appName'>,
  run: RunProgram = runProgram,
): Promise<Rect | null> {
  const application = (appName ?? name.split(' — ')[0]!).trim();
  const handle = windowHandleFromSourceId(id);
  if (handle === null || !applicationName.test(application)) return null;
  await run('open', ['-a', application], { timeoutMs });
  let bounds: Rect | null = null;
  if (permissions.isTrustedAccessibilityClient(true)) {
    const args = ['-e', raiseScript, application, String(handle)];
    const answer = await run('osascript', args, { timeoutMs }).catch(() => '');
    const [x, y, width, height] = answer.trim().split(',').map(Number);
    const rect = { x, y, width, height };
    if (isUsableRect(rect)) bounds = rect;
  }
  await sleep(raisedMs);
  return bounds;
}
