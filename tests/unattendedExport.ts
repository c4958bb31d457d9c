import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { SmokeExportReport } from '../renderer/EditorWindow/exportSession/smokeExportReport';

const mainFile = fileURLToPath(new URL('../build/main.js', import.meta.url));
const MEMORY_INTERVAL_MS = 250;

/** The process and everything that it has started. */
function listProcesses(root: number): number[] {
  const children = new Map<number, number[]>();
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      // The name in brackets may hold anything, also spaces.
      const stat = readFileSync(`/proc/${pid}/stat`, 'utf8');
      const parent = Number(stat.slice(stat.lastIndexOf(')') + 2).split(' ')[1]);
      children.set(parent, [...(children.get(parent) ?? []), Number(pid)]);
    } catch {
      // It has just ended.
    }
  }
  const withChildren = (pid: number): number[] => [
    pid,
    ...(children.get(pid) ?? []).flatMap(withChildren),
  ];
  return withChildren(root);
}

/** What the processes hold together, in bytes; what they share counts once. */
function measureMemory(root: number): number {
  return listProcesses(root).reduce((sum, pid) => {
    try {
      const [, kilobytes] = /^Pss:\s+(\d+)/m.exec(
        readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'),
      ) ?? [0, 0];
      return sum + 1024 * Number(kilobytes);
    } catch {
      return sum;
    }
  }, 0);
}

export interface UnattendedExport {
  exitCode: number | null;
  report: SmokeExportReport;
  peakMemoryBytes: number;
  /** What the program has printed. */
  log: string;
}

/**
 * Starts the built program for one export, without a display. `options` are the variables behind
 * "QUILLARY_SMOKE_EXPORT_"; the program keeps its own files in `home`.
 */
export async function runUnattendedExport(
  home: string,
  options: { OUTPUT: string } & Record<string, string>,
  more: Record<string, string> = {},
): Promise<UnattendedExport> {
  const { DISPLAY: _, ...env } = process.env;
  const child = spawn(process.execPath, [mainFile], {
    env: {
      ...env,
      ...more,
      HOME: home,
      XDG_CONFIG_HOME: join(home, 'config'),
      QUILLARY_SMOKE_EXPORT: '1',
      ...Object.fromEntries(
        Object.entries(options).map(([name, value]) => [`QUILLARY_SMOKE_EXPORT_${name}`, value]),
      ),
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  let log = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text) => {
      log += text;
    });
  }
  let peakMemoryBytes = 0;
  const timer = setInterval(() => {
    peakMemoryBytes = Math.max(peakMemoryBytes, measureMemory(child.pid!));
  }, MEMORY_INTERVAL_MS);
  try {
    const [exitCode] = (await once(child, 'exit')) as [number | null];
    const report = await readFile(`${options.OUTPUT}.report.json`, 'utf8').catch(() => {
      throw new Error(`The export left no report:\n${log}`);
    });
    return { exitCode, report: JSON.parse(report), peakMemoryBytes, log };
  } finally {
    clearInterval(timer);
  }
}
