/*
 * Sends values through the message codec and back, as bytes, as text and in frames, and checks
 * that they return unchanged or are refused with an error.
 */
import { expect, test } from 'vitest';
import {
  createFrameReader,
  decodeMessage,
  decodeTextMessage,
  encodeFrames,
  encodeMessage,
  encodeTextMessage,
} from './messages';

test.each([
  ['undefined beside null', { a: undefined, b: null, c: [undefined, null] }],
  ['numbers without a JSON form', [Number.NaN, Number.POSITIVE_INFINITY, -0, 0, 1e21, 12n]],
  ['dates', { at: new Date(5), never: new Date(Number.NaN) }],
  ['maps and sets', new Map<unknown, unknown>([[1, new Set(['a', undefined])]])],
  ['the codec’s own mark as a key', { '~': ['undefined'], other: undefined }],
  ['__proto__ as a key', JSON.parse('{"__proto__": {"x": 1}, "y": [null]}')],
  [
    'byte arrays of every kind',
    [new Uint8Array([1, 2]), new Float32Array([0.5]), new ArrayBuffer(3)],
  ],
  ['bytes at an odd place', { text: 'é', floats: new Float64Array([1.25]) }],
])('%s survive', (_, value) => {
  // The strict comparison matters: toEqual would take a key that holds undefined for a missing
  // one.
  expect(decodeMessage(encodeMessage(value))).toStrictEqual(value);
});

test.each([
  { value: { a: undefined, text: 'é “~”\n\ud800' } },
  { value: [new Uint8Array([0, 255]), new Float32Array([0.5])] },
])('the answer %j of a blocking call survives as text', (answer) => {
  expect(decodeTextMessage(encodeTextMessage(answer))).toStrictEqual(answer);
});

test('__proto__ stays a plain key, also beside values that need a mark', () => {
  // JSON.parse makes __proto__ an own key, whereas an object literal would set the prototype with
  // it.
  const value = JSON.parse('{"__proto__": {"polluted": true}}');
  value.other = undefined;
  const decoded = decodeMessage(encodeMessage(value)) as object;
  expect(Object.getPrototypeOf(decoded)).toBe(Object.prototype);
  expect(Object.keys(decoded)).toEqual(['__proto__', 'other']);
});

test('a view carries only its own part of the buffer', () => {
  const view = new Uint8Array([1, 2, 3, 4]).subarray(1, 3);
  // The view covers two of the four bytes beneath it, so sending the whole buffer would show up as
  // 1 and 4.
  expect(decodeMessage(encodeMessage(view))).toStrictEqual(new Uint8Array([2, 3]));
  expect(decodeMessage(encodeMessage(Buffer.from('ab')))).toStrictEqual(new Uint8Array([97, 98]));
});

test('a function is refused instead of lost', () => {
  // JSON.stringify would drop such a key without a word.
  expect(() => encodeMessage({ run: () => 1 })).toThrow("can't be sent");
});

test('a message cut into frames comes out whole, and the next one after it', () => {
  const messages = [{ id: 1, data: new Uint8Array(100).fill(7), tail: undefined }, 'short'];
  const readFrame = createFrameReader(1000);
  const frames = messages.flatMap((message) => [...encodeFrames(message, 32)]);
  // 100 bytes cut by 32 make at least four pieces, and the second message adds its own.
  expect(frames.length).toBeGreaterThan(4);
  // One reader takes all frames in order, as it has to remember what came before. Frames that
  // don't complete a message yield something falsy, which the filter drops; both messages are
  // truthy and stay.
  expect(frames.map(readFrame).filter(Boolean)).toStrictEqual(messages);
});

test('a frame that promises more than allowed is refused before memory is taken', () => {
  const [first] = encodeFrames(new Uint8Array(5000), 100);
  // Only the first frame is handed over, so the refusal has to come from what it announces, not
  // from bytes piling up past 1000.
  expect(() => createFrameReader(1000)(first!)).toThrow("can't be taken");
});
