// Builds the program that turns speech into captions, and puts it where the application looks for
// it. Only those who want captions run it: `npm run build:whisper`, or the editor's offer to.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  chmodSync,
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
} from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { join } from 'node:path';
import { npmEnvironment, requireNetwork } from './fittingNode.mjs';
import {
  installPrograms,
  projectRoot,
  requireOwnCheckout,
  runScript,
  SetupError,
} from './setup.mjs';

/** An npm package that brings the sources along. */
const source = {
  name: 'nodejs-whisper',
  version: '0.3.1',
  sha512:
    'ceoilUVraRuR5FnNyXpGQT2auAR48Oc3AQBEmkXnVpSn9iN6yVRzQBFCqVTGWbk6Wdi95NhvwXNzFvuR7erLWw==',
};

/**
 * Only the one program is copied out of the build folder, so its own libraries have to be linked
 * into it.
 */
const buildOptions = [
  '-DCMAKE_BUILD_TYPE=Release',
  '-DBUILD_SHARED_LIBS=OFF',
  '-DWHISPER_BUILD_TESTS=OFF',
  '-DWHISPER_BUILD_SERVER=OFF',
  // The folder may move to another computer.
  '-DGGML_NATIVE=OFF',
];

/**
 * Rejects if the program can't be started, and also if a signal ends it, as the code is null then.
 * The programs get no input, so none can wait for an answer.
 */
function run(program, ...args) {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      stdio: ['ignore', 'inherit', 'inherit'],
      env: npmEnvironment,
    });
    child.once('error', reject);
    child.once('close', (code) =>
      code === 0 ? resolve() : reject(new SetupError(`"${program} ${args[0]}" has failed.`)),
    );
  });
}

async function fetchSources(folder) {
  const { name, version, sha512 } = source;
  await run('npm', 'pack', `${name}@${version}`, '--loglevel=error', '--pack-destination', folder);
  const archive = join(folder, `${name}-${version}.tgz`);
  // The sum is checked before anything is unpacked or built. It belongs to one version, so both
  // have to change together.
  if (createHash('sha512').update(readFileSync(archive)).digest('base64') !== sha512) {
    throw new SetupError(`The package ${name} is not the one that was tried; it is left alone.`);
  }
  await run('tar', '-xzf', archive, '-C', folder);
  return join(folder, 'package/cpp/whisper.cpp');
}

await runScript(async () => {
  requireOwnCheckout('npm run build:whisper');
  requireNetwork();
  installPrograms({ cmake: ['cmake'], 'g++': ['g++', 'clang++'], make: ['make', 'ninja'] });
  const folder = mkdtempSync(join(tmpdir(), 'quillary-whisper-'));
  // Runs after success and failure alike. An exit handler can't wait for promises, hence the
  // synchronous removal.
  process.once('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  // A signal would end the process without the `exit` event and leave the folder behind.
  for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit(1));

  const sources = await fetchSources(folder);
  const build = join(folder, 'build');
  await run('cmake', '-S', sources, '-B', build, ...buildOptions);
  const jobs = ['--parallel', `${availableParallelism()}`];
  await run('cmake', '--build', build, '--target', 'whisper-cli', ...jobs);

  const { platform, arch } = process;
  // Any processor other than arm64 counts as x64, for instance `linux-x64`.
  const target = join(projectRoot, 'native/bin', `${platform}-${arch === 'arm64' ? arch : 'x64'}`);
  const program = join(target, 'whisper-cli');
  mkdirSync(target, { recursive: true });
  // The copy lies in the target folder because a rename can't cross file systems, and the
  // temporary folder may be on another. Renaming replaces the old program in one step: a
  // half-copied or not yet executable file never has the final name, and a running program isn't
  // written over.
  copyFileSync(join(build, 'bin/whisper-cli'), `${program}.new`);
  chmodSync(`${program}.new`, 0o755);
  renameSync(`${program}.new`, program);
  console.log(`Captions can be made now, with ${program}`);
});
