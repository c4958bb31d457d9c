import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { Environment } from '../../../index';
import { soundDeviceLabel } from '../../../page/layerChannels';
import { createPactl, pactlEnvironment } from './pactl';

/** The process number in the name tells whose source it was, when one is left behind. */
const sourcePrefix = 'screen_recording_';

export interface SystemAudio {
  close(): Promise<void>;
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/**
 * What the default output plays, as a source that the browser can open. It doesn't list an
 * output's monitor, but a source remapped from one; that exists only while it is recorded.
 */
export async function openSystemAudio(env: Environment): Promise<SystemAudio> {
  const pactl = createPactl(env);

  async function removeAbandoned(): Promise<void> {
    for (const line of (await pactl('list', 'short', 'modules')).split('\n')) {
      const [, id, pid] =
        new RegExp(`^(\\d+)\\s.*source_name=${sourcePrefix}(\\d+)`).exec(line) ?? [];
      if (id && !isRunning(Number(pid))) await pactl('unload-module', id);
    }
  }

  async function findOutput(): Promise<string> {
    const output = await pactl('get-default-sink').catch(() => '');
    if (!output || output === '(null)') throw new Error('There is no sound output to record');
    return output;
  }

  let output = await findOutput();
  await removeAbandoned();
  const module = await pactl(
    'load-module',
    'module-remap-source',
    `source_name=${sourcePrefix}${process.pid}`,
    `master=${output}.monitor`,
    `source_properties='device.description="${soundDeviceLabel}"'`,
  );

  /** The recording goes on with the output that the user changes to. */
  async function followOutput(): Promise<void> {
    const newOutput = await findOutput();
    if (newOutput === output) return;
    const streams = (await pactl('list', 'source-outputs')).split('Source Output #');
    const stream = streams.find((text) => text.includes(`Owner Module: ${module}\n`));
    if (!stream) return;
    await pactl('move-source-output', String(Number.parseInt(stream, 10)), `${newOutput}.monitor`);
    output = newOutput;
  }

  // It would listen on for ever after a program that was killed.
  const endingWithUs = ['--pdeathsig', 'TERM', 'pactl', 'subscribe'];
  const changes: ChildProcess = spawn('setpriv', endingWithUs, {
    env: pactlEnvironment(env),
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  changes.on('error', () => {});
  createInterface({ input: changes.stdout! }).on('line', (line) => {
    if (line.includes("'change' on server")) followOutput().catch(() => {});
  });

  return {
    async close() {
      changes.kill();
      await pactl('unload-module', module).catch(() => {});
    },
  };
}
