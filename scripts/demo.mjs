// The whole way on a virtual screen: records a scripted scene, takes the suggested zooms and exports
// the film. `--pictures` makes the README's pictures anew, too.
import { mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { argv } from 'node:process';
import { fileURLToPath } from 'node:url';
import { buildStale } from './build.mjs';
import { ensureInstalled, isOwnCheckout, projectRoot, runScript, SetupError } from './setup.mjs';

export async function makeDemo({ withPictures = false } = {}) {
  ensureInstalled({ forTests: true });
  await buildStale();
  const { tsImport } = await import('tsx/esm/api');
  const { makeFilm, makeGif, ProgramEnded } = await tsImport('./demo/makeFilm.ts', import.meta.url);
  const pictures = join(projectRoot, 'docs');
  const folder = isOwnCheckout()
    ? join(projectRoot, 'build/demo')
    : mkdtempSync(join(tmpdir(), 'quillary-demo-'));
  mkdirSync(folder, { recursive: true });
  const film = join(folder, 'postcard.mp4');
  console.log('Quillary records a short scene …');
  try {
    await makeFilm(film, withPictures ? join(pictures, 'editor.png') : undefined);
  } catch (error) {
    throw error instanceof ProgramEnded ? new SetupError(error.message) : error;
  }
  if (withPictures) await makeGif(join(pictures, 'film.gif'));
  console.log(`The film is ready: ${film}`);
}

if (argv[1] === fileURLToPath(import.meta.url)) {
  await runScript(() => makeDemo({ withPictures: argv.includes('--pictures') }));
}
