import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** A desktop of its own for the real program: a screen, a window manager and a sound server. */
export interface Desktop {
  env: Record<string, string>;
  stop(): Promise<void>;
}

async function startScreen(size: string): Promise<{ screen: ChildProcess; display: string }> {
  const screen = spawn(
    'Xvfb',
    ['-displayfd', '3', '-screen', '0', `${size}x24`, '-nolisten', 'tcp', '-dpi', '96'],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] },
  );
  const [number] = (await once(screen.stdio[3]!, 'data')) as [Buffer];
  return { screen, display: `:${number.toString().trim()}` };
}

/** Speakers and a microphone that hear what tests play in them. */
export function soundServerArguments(socket: string): string[] {
  return [
    ...['-n', '--daemonize=no', '--exit-idle-time=-1'],
    `--load=module-native-protocol-unix auth-anonymous=1 socket=${socket}`,
    '--load=module-null-sink sink_name=speakers',
    '--load=module-null-sink sink_name=room',
    '--load=module-remap-source source_name=microphone master=room.monitor source_properties=device.description=Microphone',
  ];
}

async function end(child: ChildProcess) {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const exited = once(child, 'exit');
  child.kill('SIGTERM');
  await Promise.race([exited, sleep(3000)]);
  child.kill('SIGKILL');
}

export async function startDesktop(size = '1920x1080'): Promise<Desktop> {
  const runtimeFolder = await mkdtemp(join(tmpdir(), 'quillary-desktop-'));
  const { screen, display } = await startScreen(size);
  const env = {
    DISPLAY: display,
    XDG_RUNTIME_DIR: runtimeFolder,
    XDG_SESSION_TYPE: 'x11',
    PULSE_SERVER: `unix:${runtimeFolder}/sound`,
  };
  const start = (program: string, ...args: string[]) =>
    spawn(program, args, {
      stdio: 'ignore',
      env: { ...process.env, ...env, HOME: runtimeFolder },
    });
  const windowManager = start('openbox', '--sm-disable');
  const soundServer = start('pulseaudio', ...soundServerArguments(`${runtimeFolder}/sound`));
  // Also when the run breaks off.
  const endAtOnce = () => {
    for (const child of [windowManager, soundServer, screen]) child.kill();
  };
  process.once('exit', endAtOnce);
  await sleep(500);
  return {
    env,
    async stop() {
      process.off('exit', endAtOnce);
      await Promise.all([windowManager, soundServer].map(end));
      await end(screen);
      await rm(runtimeFolder, { recursive: true, force: true });
    },
  };
}

/** Set-up of the test run: every test of the program sees this desktop. */
export default async function setup() {
  // In a process of its own: building the pages changes how React is loaded.
  execFileSync(process.execPath, [join(import.meta.dirname, '../scripts/build.mjs')], {
    stdio: 'inherit',
  });
  const desktop = await startDesktop();
  Object.assign(process.env, desktop.env);
  return () => desktop.stop();
}
