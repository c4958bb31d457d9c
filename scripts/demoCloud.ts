// The program with an online service to try everything with: one that runs on this computer. It
// keeps its settings and recordings apart from yours.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { type Interruption, startCloudService } from '../tests/tools/cloudService';

const build = join(import.meta.dirname, '../build');
const service = await startCloudService({ paceMs: 700 });
console.log(`The demo service runs at ${service.url}`);

const stumbles: Record<string, Interruption> = {
  silent: 'silent',
  cut: 'cut off',
  broken: 'hang up',
  failing: { status: 500 },
  limited: { status: 429 },
  lost: { status: 502, isDone: true },
  wrong: { status: 200, body: [null] },
};
console.log('To have its next answer go wrong, type for example "silent article" or "failing".');
console.log(`The ways to do so are: ${Object.keys(stumbles).join(', ')}.`);
const typed = createInterface(process.stdin);
typed.on('line', (line) => {
  const [way = '', what = ''] = line.trim().split(' ');
  const stumble = stumbles[way];
  if (stumble) service.interrupt(what, stumble);
});

try {
  const program = spawn(process.execPath, [join(build, 'main.js')], {
    stdio: ['ignore', 'inherit', 'inherit'],
    env: { ...process.env, ...service.env, XDG_CONFIG_HOME: join(build, 'demo') },
  });
  // The service ends after the program, also when both are asked to.
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => program.kill());
  await once(program, 'exit');
} finally {
  typed.close();
  await service.stop();
}
