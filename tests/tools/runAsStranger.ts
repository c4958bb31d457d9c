import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/**
 * Runs code as another user of the machine, if this one may change users, and answers what it prints.
 * The other user may be unable to look into the folder of this Node.js, so the code itself changes.
 */
export async function runAsStranger(code: string, args: string[] = []): Promise<string> {
  const change = 'process.setgroups([]); process.setgid(65534); process.setuid(65534);';
  const script = `if (process.getuid() === 0) { ${change} } ${code}`;
  const { stdout } = await promisify(execFile)(process.execPath, ['-e', script, ...args], {
    cwd: '/',
  });
  return stdout;
}
