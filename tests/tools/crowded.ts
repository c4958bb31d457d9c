import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { listTree } from './processes';

/** Such as "0-3,6". */
const allowedProcessors = () =>
  readFileSync('/proc/self/status', 'utf8').match(/^Cpus_allowed_list:\s*(.*)$/m)![1]!;

const listProcessors = (ranges: string) =>
  ranges.split(',').flatMap((range) => {
    const [first = 0, last = first] = range.split('-').map(Number);
    return Array.from({ length: last - first + 1 }, (_, index) => first + index);
  });

/** Also what these processes start from now on stays there. */
function keepOn(processors: string) {
  for (const pid of listTree(process.pid)) {
    try {
      execFileSync('taskset', ['-acp', processors, String(pid)], { stdio: 'ignore' });
    } catch {
      // It has ended meanwhile.
    }
  }
}

/**
 * Until the returned function is called, the test and all that it has started share one processor, as
 * if others kept the rest of the machine busy. That leaves the rest to tests that run at the same time.
 */
export function crowdTogether(): () => void {
  const all = allowedProcessors();
  const processors = listProcessors(all);
  keepOn(String(processors[Number(process.env.VITEST_POOL_ID) % processors.length]));
  return () => keepOn(all);
}
