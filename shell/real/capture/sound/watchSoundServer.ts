import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Environment } from '../../../index';
import { createPactl, pactlEnvironment } from './pactl';

const restartAfterMs = 1000;
/** Between two questions that are asked only to be heard of. */
const knockMs = 50;
const mostKnocks = 40;

/**
 * Reports each change of the sound server in its own words, such as "Event 'new' on source #3", until
 * the returned function is called. `null` says that the watch begins: what has changed before isn't
 * known, so whoever relies on something has to ask for it now. A server that was restarted is watched
 * again.
 */
export function watchSoundServer(
  env: Environment,
  onChange: (change: string | null) => void,
): () => void {
  const pactl = createPactl(env);
  let watcher: ChildProcess;
  let timer: NodeJS.Timeout | undefined;
  let isClosed = false;

  /**
   * The watcher doesn't say when it begins to hear. But the server tells it of each client, and
   * whoever asks something is one.
   */
  async function knock(isHeard: () => boolean, { signal }: AbortController): Promise<void> {
    for (let knocks = 0; knocks < mostKnocks; knocks++) {
      await pactl('info').catch(() => {});
      if (!isHeard()) await sleep(knockMs);
      if (isHeard() || signal.aborted) return;
    }
    onChange(null);
  }

  function start(): void {
    // It would listen on for ever after a program that was killed.
    const endingWithUs = ['--pdeathsig', 'TERM', 'pactl', 'subscribe'];
    const ending = new AbortController();
    let isHeard = false;
    watcher = spawn('setpriv', endingWithUs, {
      env: pactlEnvironment(env),
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    watcher.on('error', () => ending.abort());
    watcher.on('exit', () => {
      ending.abort();
      if (!isClosed) timer = setTimeout(start, restartAfterMs);
    });
    createInterface({ input: watcher.stdout! }).on('line', (change) => {
      if (!isHeard) onChange(null);
      isHeard = true;
      onChange(change);
    });
    void knock(() => isHeard, ending);
  }

  start();
  return () => {
    isClosed = true;
    clearTimeout(timer);
    watcher.kill();
  };
}
