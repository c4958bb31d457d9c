import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Environment } from '../../../index';
import { silentDeviceLabel, soundDeviceLabel } from '../../../page/layerChannels';
import { createPactl, pactlEnvironment } from './pactl';
import { watchSoundServer } from './watchSoundServer';

/** The process number in the name tells whose source it was, when one is left behind. */
const sourcePrefix = 'screen_recording_';

interface SystemAudio {
  close(): Promise<void>;
}

/** Gets the modules one by one, and unloads them when no more can come. */
const unloading = `
  while read -r module; do modules="$module $modules"; done
  for module in $modules; do timeout 3 pactl unload-module "$module"; done
`;

/**
 * Unloads what was loaded, in a process of its own: other programs would take our sources for microphones
 * after this one was killed.
 */
function createUnloader(env: Environment) {
  const shell = spawn('sh', ['-c', unloading], {
    env: pactlEnvironment(env),
    stdio: ['pipe', 'ignore', 'ignore'],
    // What ends this program from a terminal would end it, too.
    detached: true,
  });
  const ended = once(shell, 'close').catch(() => {});
  shell.stdin.on('error', () => {});
  return {
    add: (module: string) => void shell.stdin.write(`${module}\n`),
    async unloadAll() {
      shell.stdin.end();
      await ended;
    },
  };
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

  const output = await findOutput();
  await removeAbandoned();
  const name = `${sourcePrefix}${process.pid}`;
  const unloader = createUnloader(env);
  async function load(...args: string[]): Promise<string> {
    const module = await pactl('load-module', ...args);
    unloader.add(module);
    return module;
  }

  // Where there is no microphone, or none any more, the sound server would make our source the default:
  // other programs would send the system's sound as somebody's voice. It would also move the recording
  // elsewhere as soon as a microphone comes. PulseAudio prefers the first of two equal sources to the
  // second, and every microphone to both; PipeWire has no silent source, but never takes one of low
  // priority.
  await load(
    'module-null-source',
    `source_name=${name}_silence`,
    `description="${silentDeviceLabel}"`,
  ).catch(() => {});
  const source = await load(
    'module-remap-source',
    `source_name=${name}`,
    `master=${output}.monitor`,
    `source_properties='device.description="${soundDeviceLabel}" device.class=modem priority.session=-5'`,
  ).catch(async (error) => {
    await unloader.unloadAll();
    throw error;
  });

  /**
   * The recording goes on with the output that the user changes to. Where it records now is asked each
   * time: when an output is unplugged, the server moves the recording to wherever it likes.
   */
  async function followOutput(): Promise<void> {
    const monitor = `${await findOutput()}.monitor`;
    const [streams, sources] = [
      (await pactl('list', 'source-outputs')).split('Source Output #'),
      (await pactl('list', 'short', 'sources')).split('\n').map((line) => line.split('\t')),
    ];
    const stream = streams.find((text) => text.includes(`Owner Module: ${source}\n`));
    if (!stream) return;
    const current = sources.find(([id]) => stream.includes(`Source: ${id}\n`));
    if (current?.[1] === monitor) return;
    await pactl('move-source-output', String(Number.parseInt(stream, 10)), monitor);
  }

  /** One after the other, so that the latest answer counts. */
  let following = Promise.resolve();
  const endWatch = watchSoundServer(env, (change) => {
    if (change && !change.includes("'change' on server")) return;
    following = following.then(followOutput).catch(() => {});
  });

  return {
    async close() {
      endWatch();
      await unloader.unloadAll();
    },
  };
}
