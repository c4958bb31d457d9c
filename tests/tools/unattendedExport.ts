/*
 * Starts the built program as a child process that gets its settings only from environment
 * variables, gathers what it prints, and waits for its end. The result is then read from a JSON
 * report that lies beside the output file. The exit code is handed on without being judged, so a
 * caller can look at failed exports too.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { SmokeExportReport } from '../../renderer/EditorWindow/exportSession/smokeExportReport';

const mainFile = fileURLToPath(new URL('../../build/main.js', import.meta.url));

interface UnattendedExport {
  exitCode: number | null;
  report: SmokeExportReport;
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
  onStart = (_pid: number) => {},
): Promise<UnattendedExport> {
  const { DISPLAY: _, ...env } = process.env;
  // Later entries win: `more` can replace what is inherited, but not HOME or the export's own
  // variables. An option OUTPUT arrives as QUILLARY_SMOKE_EXPORT_OUTPUT.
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
  onStart(child.pid!);
  // The code is null when a signal has ended the process.
  const [exitCode] = (await once(child, 'exit')) as [number | null];
  const report = await readFile(`${options.OUTPUT}.report.json`, 'utf8').catch(() => {
    throw new Error(`The export left no report:\n${log}`);
  });
  return { exitCode, report: JSON.parse(report), log };
}
