/*
 * Checks the preview's sound from the stores to the audio elements, with fake elements that record
 * what was done to them. `open` connects a test document to a bridge that answers with the given
 * files; the tests then move the playhead or edit clips through the stores, and read position,
 * volume, rate and pause from the fakes. Store changes reach the elements synchronously, while
 * lookups, loading and measuring need `settle` first. The mix plan, the versioned addresses and
 * the measured gains are also tested by themselves.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { buildAudioMixPlan } from '../../scene/audio/audioMixPlan';
import { withAudioVersionParam } from '../../scene/audio/audioVersions';
import { createTestDocument } from '../document/testing';
import { createTimelineProjection } from '../document/timelineProjection';
import type { PreviewControls } from '../document/windowParts';
import { createSourceAudioPreview } from './createSourceAudioPreview';
import { createMeasuredGains } from './measuredGains';

const VIDEO = '/v/a.mp4';
const SYSTEM = '/v/a.system.m4a';
const MIC = '/v/a.mic.m4a';

test.each([
  // Only the recording's own track, with and without a microphone file beside it.
  { paths: [], plays: [], mutesVideo: false, exportsVideo: true, ownTrack: 'mixed' },
  { paths: [VIDEO, MIC], plays: [MIC], mutesVideo: false, exportsVideo: true, ownTrack: 'system' },
  { paths: [MIC], plays: [MIC], mutesVideo: false, exportsVideo: true, ownTrack: 'system' },
  // A file of the system's sound takes the place of the recording's own track.
  {
    paths: [MIC, SYSTEM],
    plays: [SYSTEM, MIC],
    mutesVideo: true,
    exportsVideo: false,
    ownTrack: 'system',
  },
])('of the files $paths $plays sound', ({ paths, plays, mutesVideo, exportsVideo, ownTrack }) => {
  // The source is a served address while the list holds plain paths, so the plan has to recognise
  // `VIDEO` inside the address.
  const served = `http://127.0.0.1:4000/video?path=${encodeURIComponent(VIDEO)}`;
  expect(buildAudioMixPlan(served, paths)).toEqual({
    hasEmbeddedSourceAudio: paths.includes(VIDEO),
    playbackPaths: plays,
    muteEmbeddedPreview: mutesVideo,
    includeEmbeddedInExport: exportsVideo,
    embeddedTrackId: ownTrack,
  });
});

// Version 0 leaves even a served address as it is, and a `file:` address is left alone at version
// 2.
test('only a served file gets an address for each version', () => {
  const served = 'http://127.0.0.1:4000/video?path=%2Fa.wav';
  expect(withAudioVersionParam(served, 2)).toBe(`${served}&quillaryAudioVersion=2`);
  expect(withAudioVersionParam(served, 0)).toBe(served);
  expect(withAudioVersionParam('file:///a.wav', 2)).toBe('file:///a.wav');
});

/** As much of a media element as the sound needs. */
class FakeSound {
  src = '';
  paused = true;
  currentTime = 0;
  playbackRate = 1;
  volume = 1;
  duration = 60;
  seeking = false;
  HAVE_FUTURE_DATA = 3;
  /** It finds no place at once, unless a test says so. */
  readyState = 0;
  onerror: (() => void) | null = null;
  remove() {}
  /**
   * `paused` changes before the promise is returned, so a test can read it right after a store
   * change.
   */
  async play() {
    this.paused = false;
  }
  pause() {
    this.paused = true;
  }
  load() {}
  /**
   * Whatever the attribute is called, the source is emptied, which is how the last test sees that
   * a player was closed.
   */
  removeAttribute() {
    this.src = '';
  }
}

/**
 * Does nothing at first, because the tests before the first `open` have nothing to stop.
 */
let disconnect = () => {};
afterEach(() => {
  disconnect();
  // The bridge is global and would otherwise reach into the next test.
  globalThis.quillaryBridge = undefined;
});

/**
 * A timer runs after the promise callbacks that are already queued, which lets the mocked lookup
 * and the loading finish.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

async function open({
  paths,
  startDelayMsByPath = {},
}: {
  paths: string[];
  startDelayMsByPath?: Record<string, number>;
}) {
  const { main, stores, toasts } = createTestDocument();
  const getVideoAudioFallbackPaths = vi.fn(async () => ({
    success: true,
    paths,
    startDelayMsByPath,
  }));
  // Has to be in place before the source is set below, since that starts the lookup.
  globalThis.quillaryBridge = { ...main.bridge, getVideoAudioFallbackPaths };
  const sounds: FakeSound[] = [];
  // Messages of all four kinds land in one list, in the order in which they were told.
  const warn = (text: string) => toasts.push(text);
  const projection = createTimelineProjection(stores);
  const audio = createSourceAudioPreview({
    stores,
    projection,
    notify: { success: warn, error: warn, info: warn, warning: warn },
    createElement: () => {
      const sound = new FakeSound();
      sounds.push(sound);
      return sound as unknown as HTMLAudioElement;
    },
  });
  disconnect = audio.connect();
  // Set only after `connect`, so that the lookup comes from the subscription, as when the user
  // opens another recording.
  stores.project.setState({ videoPath: 'media:/v/a.mp4', videoSourcePath: VIDEO });
  stores.ui.setState({ duration: 60 });
  stores.timeline.setState({
    clipRegions: [{ id: 'clip-1', startMs: 0, endMs: 60_000, speed: 1 }],
  });
  await settle();
  // Finds the first element whose source contains the path at the time of the call. It needs a
  // loaded file, so a test that closes players has to fetch the element before.
  const soundOf = (path: string) => sounds.find(({ src }) => src.includes(path))!;
  return { stores, projection, audio, toasts, sounds, soundOf, getVideoAudioFallbackPaths };
}

test('separate sound files follow the recording, each from where it starts', async () => {
  const { stores, audio, soundOf } = await open({
    paths: [SYSTEM, MIC],
    startDelayMsByPath: { [SYSTEM]: 300, [MIC]: 200 },
  });
  const [system, mic] = [soundOf(SYSTEM), soundOf(MIC)];
  expect(audio.shouldMutePreviewVideo).toBe(true);
  stores.ui.setState({ isPlaying: true });
  // At 0 seconds the files would stand at -0.3 and -0.2, before their beginning, so both wait.
  expect([system.paused, mic.paused]).toEqual([true, true]);
  stores.ui.setState({ currentTime: 0.25 });
  // 0.25 is past the microphone's delay of 0.2, but not yet past the system sound's 0.3.
  expect([system.paused, mic.paused]).toEqual([true, false]);
  stores.ui.setState({ currentTime: 1 });
  expect([system.paused, system.currentTime, mic.currentTime]).toEqual([false, 0.7, 0.8]);

  // Small drift is left alone while it plays, because moving a sound is heard.
  mic.currentTime = 1.7;
  // The target is 1.1 - 0.2 = 0.9. The file is 0.8 seconds away from it, just within the 0.9
  // allowed for sidecars.
  stores.ui.setState({ currentTime: 1.1 });
  expect(mic.currentTime).toBe(1.7);
  // A cut is not, however short it is.
  stores.timeline.setState({
    clipRegions: [
      { id: 'clip-1', startMs: 0, endMs: 1120, speed: 1 },
      { id: 'clip-2', startMs: 1120, endMs: 9000, sourceStartMs: 1300, speed: 1 },
    ],
  });
  // The playhead moves by only 0.21 seconds, less than the 0.25 that count as a jump, so it is the
  // new run that moves the file to 1.31 - 0.2 = 1.11.
  stores.ui.setState({ currentTime: 1.31 });
  expect(mic.currentTime).toBeCloseTo(1.11);

  stores.ui.setState({ isPlaying: false });
  expect([system.paused, mic.paused]).toEqual([true, true]);
});

test('a sound is heard once the video has started, and from where that is', async () => {
  const { stores, soundOf } = await open({ paths: [MIC] });
  const video = { currentTime: 2 };
  stores.parts.videoPlaybackRef.current = { video } as unknown as PreviewControls;
  stores.ui.setState({ currentTime: 2 });
  // The video stands at 2 when play is pressed. Until its clock leaves that value, the sound runs
  // slowly at volume 0.
  stores.ui.setState({ isPlaying: true });
  const mic = soundOf(MIC);
  expect([mic.paused, mic.volume, mic.currentTime]).toEqual([false, 0, 2]);
  expect(mic.playbackRate).toBeLessThan(0.1);
  // No store changes here, so only the timer that `update` has set can notice that the video
  // moves.
  video.currentTime = 2.01;
  await vi.waitFor(() => expect([mic.volume, mic.playbackRate]).toEqual([1, 1]));
});

test('a slow sound that is late in the film catches up, by no more than nobody hears', async () => {
  const { stores, soundOf } = await open({ paths: [VIDEO, MIC] });
  stores.timeline.setState({
    clipRegions: [{ id: 'clip-1', startMs: 0, endMs: 60_000, speed: 0.25 }],
  });
  stores.ui.setState({ isPlaying: true, currentTime: 2 });
  const mic = soundOf(MIC);
  // Returns the rate relative to the clip's speed, so 1 means no catching up.
  const rateWhenLate = (seconds: number) => {
    mic.currentTime = 2 - seconds;
    // The value is the same, but the store still notifies its subscribers, and the engine follows
    // again.
    stores.ui.setState({ currentTime: 2 });
    return mic.playbackRate / 0.25;
  };
  expect(rateWhenLate(0.01)).toBe(1);
  // 0.035 seconds of the recording last 0.14 seconds in the film at speed 0.25. The sound then
  // runs 5% faster, while 0.01 seconds, or 0.04 in the film, were left alone.
  expect(rateWhenLate(0.035)).toBeCloseTo(1.05);
});

test('a sound stays with its clip until the video leaves that, although the last picture is over', async () => {
  const { stores, projection, soundOf } = await open({ paths: [VIDEO, MIC] });
  stores.timeline.setState({
    clipRegions: [
      { id: 'clip-1', startMs: 0, endMs: 2000, speed: 1 },
      { id: 'clip-2', startMs: 2000, endMs: 4000, sourceStartMs: 5000, speed: 2 },
    ],
  });
  // Taken from the film itself, because the reported stretch is looked up by identity and an equal
  // copy wouldn't be found.
  const [first, second] = projection.film.stretches;
  // Second 2 is where the first clip ends. The reported stretch keeps the sound at that clip's
  // speed of 1 instead of the next one's 2.
  stores.ui.setState({ isPlaying: true, currentTime: 2, playedStretch: first });
  expect(soundOf(MIC).playbackRate).toBe(1);
  stores.ui.setState({ currentTime: 5, playedStretch: second });
  expect(soundOf(MIC).playbackRate).toBe(2);
});

test('behind a joint a second element plays on, which has waited there', async () => {
  const { stores, soundOf, sounds } = await open({ paths: [VIDEO, MIC] });
  stores.timeline.setState({
    clipRegions: [
      { id: 'clip-1', startMs: 0, endMs: 2000, sourceStartMs: 8000, speed: 1 },
      { id: 'clip-2', startMs: 2000, endMs: 9000, sourceStartMs: 0, speed: 1 },
    ],
  });
  stores.ui.setState({ isPlaying: true, currentTime: 9 });
  const [first, second] = [soundOf(MIC), sounds.at(-1)!];
  // The first clip plays seconds 8 to 10 of the recording and the next one begins at 0, so at 9
  // the second element already waits at 0.
  expect([first.paused, second.paused, second.currentTime]).toEqual([false, true, 0]);
  // Above `HAVE_FUTURE_DATA`, so the waiting element is ready to take over at the jump.
  second.readyState = 4;
  stores.ui.setState({ currentTime: 0.01 });
  // The first one has not been moved, but waits for nothing now.
  expect([first.paused, first.currentTime, second.paused]).toEqual([true, 9, false]);
});

test('added sound plays on over a muted clip and a cut', async () => {
  const { stores, audio, soundOf } = await open({ paths: [VIDEO, MIC] });
  stores.timeline.setState({
    clipRegions: [
      { id: 'clip-1', startMs: 0, endMs: 5000, speed: 1, muted: true },
      { id: 'clip-2', startMs: 6000, endMs: 60_000, speed: 1 },
    ],
    audioRegions: [
      {
        id: 'audio-1',
        startMs: 2000,
        endMs: 9000,
        audioPath: '/music.mp3',
        volume: 0.5,
        normalize: false,
        trackIndex: 0,
      },
    ],
  });
  // The new region gets its player at once, but its source only after the address has been
  // resolved.
  await settle();
  const [mic, music] = [soundOf(MIC), soundOf('/music.mp3')];
  stores.ui.setState({ isPlaying: true, currentTime: 3, previewVolume: 0.8 });
  expect(audio.isCurrentClipMuted).toBe(true);
  // The music has 0.5 of the preview's 0.8, which is 0.4, and stands at 3 - 2 = 1 second. The
  // muted clip silences only the microphone.
  expect([mic.volume, music.volume, music.paused, music.currentTime]).toEqual([0, 0.4, false, 1]);
  music.currentTime = 3;
  // The second between the clips isn't in the film, so second 6 of the recording is second 5 of
  // the film, and the music belongs at 5 - 2 = 3, where it already is.
  stores.ui.setState({ currentTime: 6 });
  expect([mic.volume, music.currentTime]).toEqual([0.8, 3]);
  // Where a file is over it stays silent, instead of starting again.
  music.duration = 4;
  music.paused = true;
  // Second 7 of the film asks for second 5 of the music, which now has only 4, though its region
  // still goes on.
  stores.ui.setState({ currentTime: 8 });
  expect(music.paused).toBe(true);
});

test('a clip has the default levels until its own are changed', async () => {
  const { stores, audio } = await open({ paths: [VIDEO, MIC] });
  const { timeline } = stores;
  timeline.setState({
    selectedClipId: 'clip-1',
    defaultSourceAudioTrackSettings: { mic: { volume: 0.5, normalize: false } },
  });
  expect(audio.getSourceTrackPreviewGain(MIC)).toBe(0.5);
  audio.onSelectedClipSourceAudioTrackVolumeChange('system', 0.9);
  audio.onSelectedClipSourceAudioTrackNormalizeChange('system', true);
  // A volume that isn't a number must leave the 0.9 as it was.
  audio.onSelectedClipSourceAudioTrackVolumeChange('system', Number.NaN);
  // The first change gives the clip settings of its own, and these take over the default for the
  // microphone.
  expect(timeline.getState().sourceAudioTrackSettingsByClip).toEqual({
    'clip-1': {
      mic: { volume: 0.5, normalize: false },
      system: { volume: 0.9, normalize: true },
    },
  });
  // What the file lacks is added once that has been measured.
  expect(audio.embeddedSourcePreviewGain).toBe(0.9);
  // The selected clip is also the one being played, and both getters have to return the very same
  // object, not just an equal one.
  expect(audio.selectedClipSourceAudioTrackSettings).toBe(audio.activeSourceAudioTrackSettings);
});

test('a file is measured once, and again when it was written anew', async () => {
  const read = vi.fn(async () => ({
    powers: new Float32Array(100).fill(0.002),
    peaks: new Float32Array(100).fill(0.1),
  }));
  const gains = createMeasuredGains(read);
  const spans = [{ startMs: 0, endMs: 10_000 }];
  // Both calls come before the measurement is there: each returns 1, and the second one starts no
  // further reading.
  expect([gains.get(MIC, spans), gains.get(MIC, spans)]).toEqual([1, 1]);
  await settle();
  expect(gains.get(MIC, spans)).toBeCloseTo(3.2, 1);
  // Another version is another key, so the gain is 1 again until the second reading is done.
  expect(gains.get(MIC, spans, { version: 1 })).toBe(1);
  expect(read).toHaveBeenCalledTimes(2);
});

test('the files are looked up anew when they may have changed, and failures are told', async () => {
  const { stores, audio, soundOf, toasts, getVideoAudioFallbackPaths } = await open({
    paths: [MIC],
  });
  const mic = soundOf(MIC);
  // Raises the key for the same source, so the files are looked up again while the present ones
  // stay, and with them the microphone's element.
  stores.timeline.getState().setSourceAudioFallbackRefreshKey((key) => key + 1);
  await settle();
  expect(getVideoAudioFallbackPaths).toHaveBeenCalledTimes(2);
  mic.onerror?.();
  expect(toasts).toEqual([
    'Could not load companion audio source: the file is missing or can’t be played',
  ]);

  // The next lookup fails for another source. The old files are dropped as soon as the path
  // changes, which closes their players, and the failure adds none.
  getVideoAudioFallbackPaths.mockRejectedValue(new Error('gone'));
  stores.project.setState({ videoSourcePath: '/v/b.mp4' });
  await settle();
  expect(audio.sourceAudioFallbackPaths).toEqual([]);
  expect(mic.src).toBe('');
  expect(toasts[1]).toBe('Could not load companion audio sources: gone');
});
