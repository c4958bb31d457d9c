/*
 * Checks in two tables which microphone or camera is selected when the stored one is present,
 * unset or gone, and when the list is empty.
 */
import { expect, test } from 'vitest';
import { chooseCamera, chooseMicrophone } from './deviceEntries';

/**
 * The choosers compare nothing but deviceId, so the label repeats it and the group stays empty.
 */
const entries = (...ids: string[]) =>
  ids.map((deviceId) => ({ deviceId, label: deviceId, groupId: '' }));

// With 'b' gone from neither list nor selection, it is kept in the fourth row; in the third,
// 'default' is not kept and the first named device, 'a', wins.
test.each([
  { ids: ['default', 'a', 'b'], storedId: 'b', previousId: 'default', chosen: 'b' },
  { ids: ['default', 'a'], storedId: undefined, previousId: 'a', chosen: 'default' },
  { ids: ['default', 'a', 'b'], storedId: 'gone', previousId: 'default', chosen: 'a' },
  { ids: ['default', 'a', 'b'], storedId: 'gone', previousId: 'b', chosen: 'b' },
  { ids: ['default'], storedId: 'gone', previousId: 'gone', chosen: 'default' },
  { ids: [], storedId: 'gone', previousId: 'gone', chosen: 'default' },
])('of the microphones $ids, with $storedId stored, $chosen is selected', (given) => {
  expect(chooseMicrophone({ ...given, entries: entries(...given.ids) })).toBe(given.chosen);
});

// Unlike a microphone, an unset camera does not go back to 'default': the previous 'b' stays.
test.each([
  { ids: ['a', 'b'], storedId: 'b', previousId: 'default', chosen: 'b' },
  { ids: ['a', 'b'], storedId: 'gone', previousId: 'default', chosen: 'a' },
  { ids: ['a', 'b'], storedId: undefined, previousId: 'b', chosen: 'b' },
  { ids: [], storedId: 'gone', previousId: 'gone', chosen: 'default' },
])('of the cameras $ids, with $storedId stored, $chosen is selected', (given) => {
  expect(chooseCamera({ ...given, entries: entries(...given.ids) })).toBe(given.chosen);
});
