import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { execPath } from 'node:process';
import { say } from '../texts/say';

const scriptIn = (applicationFolder: string) => join(applicationFolder, 'scripts/buildWhisper.mjs');

/** A packaged application has no script, but brings the program along. */
export function canInstallWhisperRuntime(applicationFolder: string): boolean {
  return existsSync(scriptIn(applicationFolder));
}

/** npm tells of a missing network by the codes of Node.js; all else that may be missing, the script tells last. */
function explainBuild(complaint: string): string {
  return /\b(ENOTFOUND|EAI_AGAIN|ENETUNREACH|ENETDOWN)\b/.test(complaint)
    ? say('There is no internet connection. Check it, then try again.')
    : complaint.trim().split('\n').at(-1) || 'The build has failed.';
}

/** Builds the program that listens; takes a minute or two. */
export function installWhisperRuntime(
  applicationFolder: string,
  { signal, onPercent }: { signal: AbortSignal; onPercent(percent: number): void },
): Promise<void> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted();
    // In a group of its own: the script starts others, which must end with it.
    const script = spawn(execPath, [scriptIn(applicationFolder)], {
      detached: true,
      stdio: ['ignore', 'pipe', 'pipe'],
      // With all that npm says, which tells whether the network is missing.
      env: { ...process.env, QUILLARY_LOG: '1' },
    });
    const kill = () => {
      if (script.pid) process.kill(-script.pid, 'SIGTERM');
    };
    signal.addEventListener('abort', kill, { once: true });
    let complaint = '';
    script.stdout.setEncoding('utf8').on('data', (text: string) => {
      const percent = [...text.matchAll(/\[ *(\d+)%\]/g)].at(-1)?.[1];
      if (percent) onPercent(Number(percent));
    });
    script.stderr.setEncoding('utf8').on('data', (text: string) => {
      complaint = (complaint + text).slice(-10_000);
    });
    script.once('error', reject);
    script.once('close', (code) => {
      signal.removeEventListener('abort', kill);
      if (signal.aborted) reject(signal.reason);
      else if (code === 0) resolve();
      else reject(new Error(explainBuild(complaint)));
    });
  });
}
