import { readdirSync, readFileSync } from 'node:fs';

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

/** The memory that the processes hold together. What they share counts once. */
export function memoryMegabytes(pids: number[]): number {
  const kilobytes = pids.map((pid) => {
    try {
      return Number(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8').match(/^Pss: +(\d+)/m)?.[1]);
    } catch {
      return 0;
    }
  });
  return sum(kilobytes) / 1024;
}
