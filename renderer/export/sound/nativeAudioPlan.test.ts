/*
 * Checks how the sound of an edit is planned for export. The table sends edits of one ten-second
 * recording through `readEdit` to `buildNativeAudioPlan` and compares the route that comes out:
 * none, a copy, cuts, speed changes by FFmpeg or the editor's mix. The group after it calls
 * `planSound` directly and compares the pieces and levels from which a route is chosen. Regions
 * arrive as a derived film, so expected output times rest on `deriveFilm` too.
 */
import { describe, expect, test } from 'vitest';
import { deriveFilm, type FilmEdit } from '../../mediaTiming/film';
import type { ClipRegion } from '../../project/types';
import type { AudioEdit } from './audioEdit';
import { buildNativeAudioPlan } from './nativeAudioPlan';
import { planSound } from './planSound';

const VIDEO = '/v/a.mp4';
const MIC = '/v/a.mic.wav';
const SYSTEM = '/v/a.system.wav';
/**
 * The rate differs from the 48,000 Hz that the plan takes for files beside the recording, so a
 * mix-up of the two would show.
 */
const source = { hasAudio: true, duration: 10, audioCodec: 'mp4a.40.2', audioSampleRate: 44_100 };

/** `[timeline start, timeline end, source start, speed]` */
function clips(...list: [number, number, number?, number?][]): ClipRegion[] {
  // Ids start at `clip-1` in each call, and settings by clip refer to them. Without a source
  // start, a clip shows what was recorded at its own timeline position.
  return list.map(([startMs, endMs, sourceStartMs = startMs, speed = 1], index) => ({
    id: `clip-${index + 1}`,
    startMs,
    endMs,
    sourceStartMs,
    speed,
  }));
}

const trim = (startMs: number, endMs: number) => ({ id: `trim-${startMs}`, startMs, endMs });
const speed = (startMs: number, endMs: number, factor: number) => ({
  id: `speed-${startMs}`,
  startMs,
  endMs,
  speed: factor,
});
const music = {
  id: 'audio-1',
  startMs: 2000,
  endMs: 8000,
  audioPath: '/music.mp3',
  volume: 1,
  normalize: false,
  trackIndex: 0,
};

const MIX = { audioMode: 'edited-track', strategy: 'offline-render-fallback' };

type Edit = Partial<AudioEdit & FilmEdit>;

/**
 * Region lists go only into the film; whatever else an edit names is spread last and replaces the
 * defaults. The 10,000 ms match `source.duration`, as a copy is planned only where the piece
 * reaches the end of the source.
 */
const readEdit = ({ clipRegions, trimRegions, speedRegions, ...edit }: Edit = {}): AudioEdit => ({
  videoUrl: VIDEO,
  film: deriveFilm({ clipRegions, trimRegions, speedRegions }, 10_000),
  ...edit,
});

// `of` changes the recording, `edit` what is done to it. Some cases sit just past a limit: the 25
// clips each skip 100 ms of the recording, so they can't be joined and exceed the 24 pieces
// allowed, and speed 0.25 is below the 0.5 that FFmpeg reaches in one step. A sidecar without a
// noted delay has `undefined`, which isn't 0, and is therefore mixed.
test.each<{ name: string; edit?: Edit; of?: object; plan: object }>([
  {
    name: 'an untouched recording gives its own sound',
    plan: { audioMode: 'copy-source', audioSourcePath: VIDEO, audioSourceCodec: 'mp4a.40.2' },
  },
  {
    name: 'one whose sound begins late doesn’t get a copy of it, which would begin at once',
    of: { audioStartTime: 0.5 },
    plan: { audioMode: 'copy-source', audioSourcePath: VIDEO, audioSourceCodec: undefined },
  },
  {
    name: 'a silent one gives none',
    of: { hasAudio: false },
    plan: { audioMode: 'none' },
  },
  {
    name: 'nor does an edit that keeps nothing',
    edit: { trimRegions: [trim(0, 10_000)] },
    plan: { audioMode: 'none' },
  },
  {
    name: 'cuts are left to FFmpeg',
    edit: { trimRegions: [trim(2000, 5000), trim(9000, 10_000)] },
    plan: {
      audioMode: 'trim-source',
      trimSegments: [
        { startMs: 0, endMs: 2000 },
        { startMs: 5000, endMs: 9000 },
      ],
    },
  },
  {
    name: 'as are speeds that it reaches in one step',
    edit: { speedRegions: [speed(4000, 8000, 2)] },
    plan: {
      strategy: 'filtergraph-fast-path',
      audioSourceSampleRate: 44_100,
      editedTrackSegments: [
        { startMs: 0, endMs: 4000, speed: 1 },
        { startMs: 4000, endMs: 8000, speed: 2 },
        { startMs: 8000, endMs: 10_000, speed: 1 },
      ],
    },
  },
  {
    name: 'in any order',
    edit: { clipRegions: clips([0, 5000, 5000], [5000, 10_000, 0]) },
    plan: { audioMode: 'trim-source', trimSegments: [{ startMs: 5000 }, { startMs: 0 }] },
  },
  {
    name: 'but not hundreds of them',
    edit: {
      clipRegions: clips(
        ...Array.from(
          { length: 25 },
          (_, i) => [100 * i, 100 * i + 100, 200 * i] as [number, number, number],
        ),
      ),
    },
    plan: MIX,
  },
  { name: 'others are not', edit: { speedRegions: [speed(4000, 8000, 0.25)] }, plan: MIX },
  {
    name: 'nor those of a sound whose rate is unknown',
    edit: { speedRegions: [speed(4000, 8000, 2)] },
    of: { audioSampleRate: undefined },
    plan: MIX,
  },
  {
    name: 'a file beside a silent recording is its sound',
    edit: {
      sourceAudioFallbackPaths: [MIC],
      sourceAudioFallbackStartDelayMsByPath: { [MIC]: 0 },
    },
    of: { hasAudio: false },
    plan: { audioMode: 'copy-source', audioSourcePath: MIC },
  },
  {
    name: 'one that may have begun late is mixed',
    edit: { sourceAudioFallbackPaths: [MIC] },
    of: { hasAudio: false },
    plan: MIX,
  },
  {
    name: 'a late file is mixed',
    edit: {
      sourceAudioFallbackPaths: [SYSTEM],
      sourceAudioFallbackStartDelayMsByPath: { [SYSTEM]: 120 },
    },
    plan: MIX,
  },
  { name: 'two sounds are mixed', edit: { sourceAudioFallbackPaths: [VIDEO, MIC] }, plan: MIX },
  { name: 'added sound is mixed', edit: { audioRegions: [music] }, plan: MIX },
  {
    name: 'the levels of any clip call for a mix',
    edit: {
      clipRegions: clips([0, 5000], [5000, 10_000]),
      sourceAudioTrackSettingsByClip: { 'clip-2': { mixed: { volume: 0.9, normalize: false } } },
    },
    plan: MIX,
  },
  {
    name: 'as does a muted clip',
    edit: { clipRegions: [{ ...clips([0, 5000])[0]!, muted: true }, ...clips([5000, 10_000])] },
    plan: MIX,
  },
])('$name', ({ edit, of, plan }) => {
  // `of` is spread last so that an `undefined` in it takes a value away. The match is partial: a
  // plan may hold more than a case names.
  expect(buildNativeAudioPlan(readEdit(edit), { ...source, ...of })).toMatchObject(plan);
});

describe('the sound of an edit', () => {
  const heard = (outputStartMs: number, lengthMs: number, gain: number) => ({
    ...{ outputStartMs, lengthMs },
    levels: [{ outputStartMs, gain }],
  });
  const planOf = (edit: Edit) => planSound(readEdit(edit), source);

  test('is silent and loud where its clips are, not where they stand on the timeline', () => {
    // 1 to 3 s and 6 to 9 s of the recording, with a gap between them on the timeline.
    const [first, second, third] = clips([0, 2000, 1000], [5000, 6000, 6000], [6000, 8000, 7000]);
    const { durationMs, tracks } = planOf({
      clipRegions: [first!, { ...second!, muted: true }, third!],
      sourceAudioTrackSettingsByClip: { 'clip-3': { mixed: { volume: 0.5, normalize: false } } },
    });
    // The timeline gap from 2 to 5 s takes no time, but the muted clip keeps its second: 2000 +
    // 1000 + 2000.
    expect(durationMs).toBe(5000);
    // The muted clip leaves no piece, only a pause from 2000 to 3000, which also keeps its
    // neighbours from being joined.
    expect(tracks[0]!.pieces).toEqual([
      { startMs: 1000, speed: 1, ...heard(0, 2000, 1) },
      { startMs: 7000, speed: 1, ...heard(3000, 2000, 0.5) },
    ]);
  });

  test('has added sound from where the film comes to it, which plays on over a cut', () => {
    const { tracks } = planOf({
      clipRegions: clips([0, 3000], [6000, 8000, 6000, 2]),
      audioRegions: [music, { ...music, id: 'audio-2', startMs: 3500, endMs: 5500 }],
    });
    // The second clip follows at 3000 and lasts 2000, so music from 2000 on is heard for 3000, at
    // its own speed although the clip runs at double. The other sound lies wholly in the gap, gets
    // length 0, and its track is dropped.
    expect(tracks.slice(1).map(({ pieces }) => pieces)).toEqual([
      [{ startMs: 0, speed: 1, ...heard(2000, 3000, 1) }],
    ]);
  });

  test('follows the clips where they are in another order than recorded', () => {
    const { durationMs, tracks } = planOf({
      clipRegions: clips([0, 3000, 7000], [3000, 5000, 0, 2]),
      audioRegions: [music],
    });
    expect(durationMs).toBe(5000);
    // The second clip fills 2000 ms of output with 4000 ms of the recording. Music set to end at
    // 8000 stops with the film at 5000.
    expect(tracks.map(({ pieces }) => pieces)).toEqual([
      [
        { startMs: 7000, speed: 1, ...heard(0, 3000, 1) },
        { startMs: 0, speed: 2, ...heard(3000, 2000, 1) },
      ],
      // Music plays on over the joint.
      [{ startMs: 0, speed: 1, ...heard(2000, 3000, 1) }],
    ]);
  });

  test('has no seam where a clip was only split', () => {
    const { tracks } = planOf({
      clipRegions: clips([0, 3333], [3333, 10_000]),
      audioRegions: [music],
    });
    expect(tracks.map(({ pieces }) => pieces.length)).toEqual([1, 1]);
    const level = { volume: 0.5, normalize: false };
    // A change of level doesn't split the piece: the parts still join, and the second level starts
    // at 3333 within it.
    const changed = planOf({
      clipRegions: clips([0, 3333], [3333, 10_000]),
      sourceAudioTrackSettingsByClip: { 'clip-2': { mixed: level } },
    });
    expect(changed.tracks[0]!.pieces.map(({ levels }) => levels)).toEqual([
      [
        { outputStartMs: 0, gain: 1 },
        { outputStartMs: 3333, gain: 0.5 },
      ],
    ]);
  });
});
