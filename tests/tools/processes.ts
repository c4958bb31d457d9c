import { readdirSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';

const clockTicks = 100;

const readFields = (pid: number) => {
  const stat = readFileSync(`/proc/${pid}/stat`, 'utf8');
  // The name before them may hold anything.
  return stat
    .slice(stat.lastIndexOf(')') + 2)
    .split(' ')
    .map(Number);
};

/** A process with everything that it has started. */
export function listTree(root: number): number[] {
  const parents = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((name) => {
      try {
        return [{ pid: Number(name), parent: readFields(Number(name))[1] }];
      } catch {
        return [];
      }
    });
  const tree = [root];
  for (const pid of tree) {
    tree.push(...parents.filter(({ parent }) => parent === pid).map((child) => child.pid));
  }
  return tree;
}

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);

/** Includes the time of processes that have ended, once their parent has noticed. */
export function processorSeconds(pids: number[]): number {
  const ticks = pids.map((pid) => {
    try {
      return sum(readFields(pid).slice(11, 15));
    } catch {
      return 0;
    }
  });
  return sum(ticks) / clockTicks;
}

/** Its program and arguments, each with a zero byte behind it; nothing once it has ended. */
export function readCommand(pid: number): string {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  } catch {
    return '';
  }
}

/** The program, or which part of the browser it is. */
function nameProcess(pid: number): string {
  const command = readCommand(pid);
  return command.match(/--type=([\w-]+)/)?.[1] ?? basename(command.split('\0')[0]!);
}

/** The bytes that the processes hold in memory, by their names. What they share counts once. */
export function memoryByName(pids: number[]): Map<string, number> {
  const bytes = new Map<string, number>();
  for (const pid of pids) {
    try {
      const held = readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8').match(/^Pss: +(\d+)/m)?.[1];
      const name = nameProcess(pid);
      bytes.set(name, (bytes.get(name) ?? 0) + 1024 * Number(held ?? 0));
    } catch {
      // It has ended meanwhile.
    }
  }
  return bytes;
}

/** The memory that the processes hold together. */
export const memoryMegabytes = (pids: number[]): number =>
  sum([...memoryByName(pids).values()]) / 2 ** 20;
