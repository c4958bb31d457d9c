import { DEFAULT_EDITOR_PREFERENCES } from '../../renderer/EditorWindow/document/editorPreferences';
import { createEditorStores } from '../../renderer/EditorWindow/document/editorStores';
import { createTimelineProjection } from '../../renderer/EditorWindow/document/timelineProjection';
import type { TimelineValues } from '../../renderer/EditorWindow/document/timelineStore';
import { createSourceAudioPreview } from '../../renderer/EditorWindow/sound/createSourceAudioPreview';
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
  const isMeasured = () =>
    !levels.mic?.normalize || Object.keys(audio.measuredGains.getState()).length > 0;
  while (
    elements.length < 2 ||
    elements.some((element) => element.readyState < 4) ||
    !isMeasured()
  ) {
    await new Promise((resolve) => setTimeout(resolve, 20));
  }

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
  await started;
  const startedAt = performance.now();
  stores.ui.setState({ isPlaying: true });
  for (let after = 0; after < lengthSec; after = (performance.now() - startedAt) / 1000) {
    const [from, position, speed] = positions.findLast(([sec]) => sec <= after)!;
    stores.ui.setState({ currentTime: position + (after - from) * speed });
    await new Promise((resolve) => setTimeout(resolve, 30));
  }
  stores.ui.setState({ isPlaying: false });
  recorder.stop();
  await stopped;
  disconnect();
  output.disconnect(speaker);
  return new Uint8Array(await new Blob(parts).arrayBuffer());
}

export async function readMixerState(): Promise<AudioContextState> {
  return (await openSoundMixer())!.context.state;
}
