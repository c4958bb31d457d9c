import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

interface Saver {
  child: ChildProcess;
  /** The last line it wrote: the number of its newest finished save, or why it gave up. */
  lastReport(): string;
}

/** Checks that the project is one whole save, and answers which. */
async function readSave(path: string): Promise<number> {
  const { editor } = JSON.parse(await readFile(path, 'utf8')) as {
    editor: { save: number; words: string[] };
  };
  const isWhole =
    editor.words.length === 2000 + editor.save * 20 &&
    editor.words.every((word) => word === `word-${editor.save}`);
  if (!isWhole) throw new Error(`${path} mixes several saves`);
  return editor.save;
}

/** Interrupts real saves in a process of their own. Delete `folder` afterwards with `clean`. */
export async function prepareInterruptedSaves() {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-saves-'));
  const program = join(folder, 'saveForever.mjs');
  await build({
    entryPoints: [fileURLToPath(new URL('./saveForever.ts', import.meta.url))],
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
  });

  function start(command: string, args: string[]): Saver {
    const child = spawn(command, args, { stdio: ['ignore', 'pipe', 'inherit'] });
    let printed = '';
    child.stdout!.setEncoding('utf8').on('data', (text: string) => {
      printed += text;
    });
    return { child, lastReport: () => printed.trimEnd().split('\n').at(-1) ?? '' };
  }

  /** Kills the program in the middle of its saves, again and again, and reads what it left. */
  async function killSaves(rounds: number): Promise<{ newest: number }> {
    const path = join(folder, 'film.quillary');
    let newest = 0;
    for (let round = 0; round < rounds; round++) {
      const saver = start(process.execPath, [program, path, String(newest + 1)]);
      const closed = once(saver.child, 'close');
      await once(saver.child.stdout!, 'data');
      await sleep(Math.random() * 25);
      saver.child.kill('SIGKILL');
      await closed;
      const acknowledged = Number(saver.lastReport());
      newest = await readSave(path);
      if (newest < acknowledged)
        throw new Error(`Save ${acknowledged} is lost, ${newest} is there`);
      if (newest === 1) continue;
      const backup = await readSave(`${path}.bak`);
      if (backup < newest - 1) throw new Error(`The backup of save ${newest} is save ${backup}`);
    }
    return { newest };
  }

  /** Saves until `shell` lets no more be written, and answers the save that is there then. */
  async function fillDisk(path: string, shell: string): Promise<{ error: string; kept: number }> {
    const saver = start('sh', ['-c', shell, process.execPath, program, path]);
    await once(saver.child, 'close');
    return { error: saver.lastReport(), kept: await readSave(path) };
  }

  return {
    folder,
    killSaves,
    fillDisk,
    readSave,
    clean: () => rm(folder, { recursive: true, force: true }),
  };
}
