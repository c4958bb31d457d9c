import { expect, test } from 'vitest';
import { UnreadParts } from './UnreadParts';

test('all of a sound is read once, wherever it is seen meanwhile, and what is seen comes first', () => {
  const seed = Math.floor(Math.random() * 1e9);
  let state = seed;
  const random = (below: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
  const unread = new UnreadParts(1000);
  const timesRead = new Array(1000).fill(0);
  let seen = 0;
  for (let part = unread.choose(seen); part; part = unread.choose(seen)) {
    const { start } = part;
    const next = timesRead.indexOf(0, seen);
    const isNear = next < 0 || (start <= next && next < start + 30);
    expect(isNear, `${start} for ${next}, seed ${seed}`).toBe(true);
    timesRead[start]++;
    unread.advance(part, start + 1);
    if (random(20) === 0) seen = random(1000);
  }
  expect(timesRead, `seed ${seed}`).toEqual(new Array(1000).fill(1));
});
