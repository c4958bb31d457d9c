import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { Environment } from '../../../index';
import { pactlEnvironment } from './pactl';

const restartAfterMs = 1000;

/**
 * Reports each change of the sound server in its own words, such as "Event 'new' on source #3", until
 * the returned function is called. A server that was restarted is watched again.
 */
export function watchSoundServer(env: Environment, onChange: (change: string) => void): () => void {
  let watcher: ChildProcess;
  let timer: NodeJS.Timeout | undefined;
  let isClosed = false;

  function start(): void {
    // It would listen on for ever after a program that was killed.
    const endingWithUs = ['--pdeathsig', 'TERM', 'pactl', 'subscribe'];
    watcher = spawn('setpriv', endingWithUs, {
      env: pactlEnvironment(env),
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    watcher.on('error', () => {});
    watcher.on('exit', () => {
      if (!isClosed) timer = setTimeout(start, restartAfterMs);
    });
    createInterface({ input: watcher.stdout! }).on('line', onChange);
  }

  start();
  return () => {
    isClosed = true;
    clearTimeout(timer);
    watcher.kill();
  };
}
