import { expect, onTestFinished, test } from 'vitest';
import { english, loadLanguage } from '../../../locales/catalogs';
import { speak } from '../../../locales/say';
import { normalizeEditorState } from '../../../project/normalizeEditorState';
import {
  annotationItemLabel,
  audioItemLabel,
  captionItemLabel,
  formatSpanTime,
  formatSpeedBadge,
  formatTimeRange,
  zoomDepthLabel,
} from './blockTexts';
import { createTimelineItemsReader } from './timelineItems';

test.each([
  [formatSpanTime(4500), '4.5s'],
  [formatSpanTime(65_300), '1:05.3'],
  [formatSpanTime(59_960), '1:00.0'],
  [formatSpanTime(119_960), '2:00.0'],
  [zoomDepthLabel(3), '1.8×'],
  [zoomDepthLabel(7), '7×'],
  [formatSpeedBadge(2), '2x'],
  [formatSpeedBadge(0.75), '0.75x'],
  [formatSpeedBadge(1), null],
  [audioItemLabel({ audioPath: 'C:\\music\\song.final.mp3' }), 'song.final'],
  [audioItemLabel({ audioPath: '/music/.wav' }), 'Audio'],
  [captionItemLabel({ text: '  ' }), 'Caption'],
  [captionItemLabel({ text: 'a'.repeat(25) }), `${'a'.repeat(24)}...`],
  [captionItemLabel({ text: `${'a'.repeat(23)}🎉🎉` }), `${'a'.repeat(23)}🎉...`],
])('a block tells %s', (text, expected) => {
  expect(text).toBe(expected);
});

test('all times have the decimal mark of the language', async () => {
  onTestFinished(() => speak(english));
  speak(await loadLanguage('de'));
  expect(formatTimeRange({ start: 500, end: 600_000 })).toBe('0,5s – 10:00,0');
});

test('annotations tell their text, or what else they are', () => {
  const { annotationRegions } = normalizeEditorState({
    annotationRegions: [
      { id: 'a', type: 'text', content: '  word ' },
      { id: 'b', type: 'text', content: ' ' },
      { id: 'c', type: 'text', content: 'b'.repeat(21) },
      { id: 'd', type: 'image', content: 'data:' },
      { id: 'e', type: 'blur' },
    ].map((annotation) => ({ startMs: 0, endMs: 1000, ...annotation })),
  });
  expect(annotationRegions.map(annotationItemLabel)).toEqual([
    'word',
    'Empty text',
    `${'b'.repeat(20)}...`,
    'Image',
    'Annotation',
  ]);
});

test('a change leaves the other blocks as they are, so that only one is drawn anew', () => {
  const readItems = createTimelineItemsReader();
  const state = normalizeEditorState({
    zoomRegions: [0, 2000, 4000].map((startMs) => ({
      id: `zoom-${startMs}`,
      startMs,
      endMs: startMs + 1000,
    })),
  });
  const before = readItems({ ...state, autoCaptions: [] });
  const zoomRegions = state.zoomRegions.map((zoom, index) =>
    index === 1 ? { ...zoom, endMs: 3500 } : { ...zoom },
  );
  const after = readItems({ ...state, zoomRegions, autoCaptions: [] });
  expect(after.zooms.map((zoom, index) => zoom === before.zooms[index])).toEqual([
    true,
    false,
    true,
  ]);
  expect(after.clips).toBe(before.clips);
});
