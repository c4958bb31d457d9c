/*
 * Checks that the preview leaves the footage of a deleted clip, both while the film plays and
 * while it rests. Each case puts a fake video inside one of three clips, deletes that clip and
 * expects the video at 8 seconds: the joint after the middle clip, or the new end after the last
 * one.
 */
import { expect, onTestFinished, test } from 'vitest';
import { normalizeEditorState } from '../../project/normalizeEditorState';
import { createTestDocument } from '../document/testing';
import { createTimelineProjection } from '../document/timelineProjection';
import type { PreviewControls } from '../document/windowParts';
import { stayInFilm } from './stayInFilm';

const clips = [0, 4000, 8000].map((startMs, index) => {
  return { id: `clip-${index}`, startMs, endMs: startMs + 4000, sourceStartMs: startMs };
});

test.each([
  ['plays', 1, 6, 6],
  // While it plays, the preview tells its position only now and then.
  ['has just begun', 1, 4.02, 3.99],
  // The preview has already told that the film ends there now.
  ['rests', 2, 10, 8],
])('a clip that is deleted while it %s is seen no longer', async (state, index, seconds, told) => {
  const { stores } = createTestDocument();
  const { timeline, ui, parts } = stores;
  timeline.setState(normalizeEditorState({ clipRegions: clips }));
  const projection = createTimelineProjection(stores);
  ui.setState({ duration: 12, isPreviewReady: true, isPlaying: state !== 'rests' });
  // The stretch is taken from the film before the cut, so the check starts from a stretch that the
  // new film no longer has.
  ui.setState({ currentTime: seconds, playedStretch: projection.film.stretches[index]! });
  const video = { currentTime: seconds } as HTMLVideoElement;
  const seek: PreviewControls['seek'] = ({ sourceMs }) => {
    video.currentTime = sourceMs / 1000;
  };
  parts.videoPlaybackRef.current = { video, seek } as PreviewControls;
  onTestFinished(stayInFilm(stores, projection));

  timeline.getState().setClipRegions((all) => all.filter(({ id }) => id !== `clip-${index}`));
  ui.setState({ currentTime: told });
  // The check is scheduled rather than run within the store update, so the test yields once before
  // it looks.
  await Promise.resolve();
  expect(video.currentTime).toBe(8);
});
