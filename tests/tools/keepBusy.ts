import { spawn } from 'node:child_process';
import { availableParallelism } from 'node:os';

/** Gives every processor more to do than it can, until the returned function is called. */
export function keepBusy(): () => void {
  const programs = Array.from({ length: availableParallelism() }, () =>
    spawn(process.execPath, ['-e', 'for (;;);'], { stdio: 'ignore' }),
  );
  return () => {
    for (const program of programs) program.kill('SIGKILL');
  };
}
