// The program with an online service to try everything with: one that runs on this computer. It
// keeps its settings and recordings apart from yours.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { startCloudService } from '../tests/cloudService';

const build = join(import.meta.dirname, '../build');
const service = await startCloudService({ paceMs: 700 });
console.log(`The demo service runs at ${service.url}`);
try {
  const program = spawn(process.execPath, [join(build, 'main.js')], {
    stdio: 'inherit',
    env: { ...process.env, ...service.env, XDG_CONFIG_HOME: join(build, 'demo') },
  });
  // The service ends after the program, also when both are asked to.
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => program.kill());
  await once(program, 'exit');
} finally {
  await service.stop();
}
