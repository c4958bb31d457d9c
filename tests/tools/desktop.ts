import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { createKeyEntry, serializeKeys } from '../../shell/real/x11/displayKeys';
import { eventually } from './program';

/** A desktop of its own for the real program: a screen, a window manager and a sound server. */
export interface Desktop {
  env: Record<string, string>;
  stop(): Promise<void>;
}

/** Ends with the process that starts it, also when that one is killed. */
const startBound = (
  program: string,
  args: string[],
  options: Parameters<typeof spawn>[2],
): ChildProcess => spawn('setpriv', ['--pdeathsig', 'TERM', program, ...args], options);

export interface Screen {
  server: ChildProcess;
  /** What a program needs to show itself there. */
  env: { DISPLAY: string; XAUTHORITY: string };
}

/** `folder` gets the key without which no other user sees or touches the screen. */
export async function startScreen(size: string, folder: string): Promise<Screen> {
  const keyFile = join(folder, 'screen-key');
  await writeFile(keyFile, serializeKeys([createKeyEntry(randomBytes(16))]), { mode: 0o600 });
  // Without "-noreset", Xvfb starts anew when its last client leaves, and disconnects one that is coming.
  const server = startBound(
    'Xvfb',
    [
      ...['-displayfd', '3', '-auth', keyFile, '-screen', '0', `${size}x24`],
      ...['-nolisten', 'tcp', '-dpi', '96', '-noreset'],
    ],
    { stdio: ['ignore', 'ignore', 'pipe', 'pipe'] },
  );
  let complaint = '';
  server.stderr!.setEncoding('utf8').on('data', (text) => {
    complaint += text;
  });
  const number = await Promise.race([
    once(server.stdio[3]!, 'data').then(([data]) => String(data).trim()),
    once(server, 'close').then(() => null),
  ]);
  if (number === null) throw new Error(`Xvfb has opened no screen. ${complaint.trim()}`);
  return { server, env: { DISPLAY: `:${number}`, XAUTHORITY: keyFile } };
}

/**
 * Speakers and a microphone that hear what tests play in them. Without "norewinds", speakers that have
 * rested begin to play up to two seconds late, and a film's pictures wait for them. Real ones don't.
 */
export function soundServerArguments(socket: string): string[] {
  return [
    ...['-n', '--daemonize=no', '--exit-idle-time=-1'],
    `--load=module-native-protocol-unix auth-anonymous=1 socket=${socket}`,
    '--load=module-null-sink sink_name=speakers norewinds=1',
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

function windowManagerRuns(env: NodeJS.ProcessEnv): boolean {
  const answer = execFileSync('xprop', ['-root', '_NET_SUPPORTING_WM_CHECK'], { env });
  return answer.includes('window id');
}

export async function startDesktop(size = '1920x1080'): Promise<Desktop> {
  const runtimeFolder = await mkdtemp(join(tmpdir(), 'quillary-desktop-'));
  const screen = await startScreen(size, runtimeFolder);
  const soundSocket = join(runtimeFolder, 'sound');
  const env = {
    ...screen.env,
    XDG_RUNTIME_DIR: runtimeFolder,
    XDG_SESSION_TYPE: 'x11',
    PULSE_SERVER: `unix:${soundSocket}`,
  };
  const everything = { ...process.env, ...env, HOME: runtimeFolder };
  const start = (program: string, ...args: string[]) =>
    startBound(program, args, { stdio: 'ignore', env: everything });
  const windowManager = start('openbox', '--sm-disable');
  const soundServer = start('pulseaudio', ...soundServerArguments(soundSocket));
  const stop = async () => {
    await Promise.all([windowManager, soundServer].map(end));
    await end(screen.server);
    await rm(runtimeFolder, { recursive: true, force: true });
  };
  try {
    await eventually('the window manager', () => windowManagerRuns(everything));
    await eventually('the sound server', () => existsSync(soundSocket));
  } catch (error) {
    await stop();
    throw error;
  }
  return { env, stop };
}
