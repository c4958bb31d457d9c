/*
 * Makes the demo's film in a temporary folder and checks its sound, for length and for loudness.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { makeFilm } from '../scripts/demo/makeFilm';
import { measureSound } from './tools/measureSound';

test('the demo’s scene is recorded with its voice, zoomed in on and exported', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-demo-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const film = join(folder, 'film.mp4');
  await makeFilm(film);
  const sound = measureSound(film);
  expect(sound.duration).toBeGreaterThan(7);
  // A silent sound track of the right length would pass the check above, but not this one.
  expect(sound.between(1, 4).level).toBeGreaterThan(0.01);
}, 300_000);
