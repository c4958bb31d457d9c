/*
 * Plays sound through the editor's own mixer inside the browser page and hands what came out to
 * the tests. `playEdit` fills the editor's stores, moves the playhead by the clock and returns a
 * recording of the mixer's output as bytes; `findLateKnocks` listens to a single media element and
 * compares the sound with the position of the picture. Both connect their listener to the mixer's
 * output and take it off again at the end, so that one call doesn't hear through the listener of
 * another.
 */
import { DEFAULT_EDITOR_PREFERENCES } from '../../renderer/EditorWindow/document/editorPreferences';
import { createEditorStores } from '../../renderer/EditorWindow/document/editorStores';
import { createTimelineProjection } from '../../renderer/EditorWindow/document/timelineProjection';
import type { TimelineValues } from '../../renderer/EditorWindow/document/timelineStore';
import { createSourceAudioPreview } from '../../renderer/EditorWindow/sound/createSourceAudioPreview';
import { SoundChannel } from '../../renderer/scene/audio/SoundChannel';
import { openSoundMixer } from '../../renderer/scene/audio/soundMixer';

const nothing = () => {};

/** Plays the sound files of an edit as the editor does, and records what comes out of them. */
export async function playEdit(
  companionPath: string,
  edit: Partial<TimelineValues>,
  /** Where the recording stands after so many seconds. */
  positions: readonly [afterSec: number, sourceSec: number, speed: number][],
  lengthSec: number,
  recording = '/v/a.mp4',
  /** When the page is too busy for anything else, in seconds. */
  busy: readonly [from: number, to: number] | null = null,
) {
  globalThis.quillaryBridge = {
    getVideoAudioFallbackPaths: async () => ({
      success: true,
      paths: [recording, companionPath],
      startDelayMsByPath: {},
    }),
  };
  const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
  const { context, output } = (await openSoundMixer())!;
  const speaker = context.createMediaStreamDestination();
  output.connect(speaker);
  const elements: HTMLAudioElement[] = [];
  const audio = createSourceAudioPreview({
    stores,
    projection: createTimelineProjection(stores),
    notify: { success: nothing, error: nothing, info: nothing, warning: console.error },
    // The elements are kept here so that the loop below can see when they are loaded.
    createElement() {
      const element = new Audio();
      elements.push(element);
      return element;
    },
  });
  const disconnect = audio.connect();
  stores.project.setState({ videoPath: 'a', videoSourcePath: recording });
  stores.ui.setState({ duration: 60 });
  stores.timeline.setState(edit);
  const { defaultSourceAudioTrackSettings: levels = {} } = edit;
  // Without normalizing there is nothing to wait for; with it, a first gain must have been
  // measured, or the recording would begin at the wrong level.
  const isMeasured = () =>
    !levels.mic?.normalize || Object.keys(audio.measuredGains.getState()).length > 0;
  // Nothing may start before both sounds can play through (`readyState` 4). An edit therefore has
  // to bring at least two sounds, if need be a silent one, or this loop never ends.
  while (
    elements.length < 2 ||
    elements.some((element) => element.readyState < 4) ||
    !isMeasured()
  ) {
    await new Promise((resolve) => setTimeout(resolve, 20));
  }

  // PCM keeps the samples as they are, so that levels and clicks can be measured afterwards.
  const recorder = new MediaRecorder(speaker.stream, { mimeType: 'audio/webm;codecs=pcm' });
  const parts: Blob[] = [];
  recorder.ondataavailable = ({ data }) => parts.push(data);
  const stopped = new Promise((resolve) => {
    recorder.onstop = resolve;
  });
  const started = new Promise((resolve) => {
    recorder.onstart = resolve;
  });
  recorder.start();
  // `start()` returns before recording has begun. Waiting for the event keeps the seconds of the
  // file in line with `startedAt`.
  await started;
  const startedAt = performance.now();
  stores.ui.setState({ isPlaying: true });
  for (let after = 0; after < lengthSec; after = (performance.now() - startedAt) / 1000) {
    // The last row that has begun counts, so rows must ascend and the first must start at 0. With
    // [0, 0, 1] and [1, 3, 1], 1.5 s after the start gives 3 + 0.5 × 1 = 3.5.
    const [from, position, speed] = positions.findLast(([sec]) => sec <= after)!;
    stores.ui.setState({ currentTime: position + (after - from) * speed });
    // The empty loop holds the page's thread, so no timer or event gets its turn until `busy[1]`.
    // The playhead was set just before, so a jump at `busy[0]` is already known when the page
    // freezes.
    if (busy && busy[0] <= after) while ((performance.now() - startedAt) / 1000 < busy[1]);
    await new Promise((resolve) => setTimeout(resolve, 30));
  }
  stores.ui.setState({ isPlaying: false });
  recorder.stop();
  // The last data arrives before the stop event, so `parts` is complete from here on.
  await stopped;
  disconnect();
  output.disconnect(speaker);
  return new Uint8Array(await new Blob(parts).arrayBuffer());
}

/**
 * Plays a recording that knocks every half second. Answers by how many milliseconds each knock comes after its
 * picture.
 */
export async function findLateKnocks(source: string, rate: number, count: number) {
  const { context, output } = (await openSoundMixer())!;
  const analyser = new AnalyserNode(context, { fftSize: 4096 });
  output.connect(analyser);
  // `crossOrigin` must be set before the source: Web Audio gets silence from a file of another
  // origin that was loaded without it.
  const video = Object.assign(document.createElement('video'), { crossOrigin: 'anonymous' });
  const channel = new SoundChannel();
  channel.add(video);
  Object.assign(video, { src: source, playbackRate: rate });
  await video.play();
  const samples = new Float32Array(analyser.fftSize);
  const late: number[] = [];
  for (let heardAt = 0; late.length < count; ) {
    channel.hear(video, 1);
    await new Promise((resolve) => setTimeout(resolve, 20));
    analyser.getFloatTimeDomainData(samples);
    const first = samples.findIndex((sample) => Math.abs(sample) > 0.2);
    // The window ends now, so the distance from its end is the age of the knock: sample 3136 of
    // 4096 at 48,000 Hz is 960 samples, or 20 ms, ago.
    const agoSeconds = (samples.length - first) / context.sampleRate;
    // Windows of 4096 samples overlap when read about every 20 ms, so a knock is found several
    // times. It counts as new 0.2 s after the last one. With `first` at -1 the values mean
    // nothing, and the next line skips them.
    const isNew = context.currentTime - agoSeconds > heardAt + 0.2;
    if (first < 0 || !isNew) continue;
    heardAt = context.currentTime - agoSeconds;
    const position = video.currentTime - agoSeconds * rate;
    // Knocks lie on half seconds. At position 1.01 and rate 0.25 the nearest is 1, and 10 ms of
    // recording are 40 ms for the listener. A negative number is a knock that came too early.
    late.push((1000 * (position - Math.round(2 * position) / 2)) / rate);
  }
  video.pause();
  channel.close();
  output.disconnect(analyser);
  return late;
}

export async function readMixerState(): Promise<AudioContextState> {
  return (await openSoundMixer())!.context.state;
}
