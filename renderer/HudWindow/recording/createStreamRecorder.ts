import { getBridge } from '../../../bridge/page';
import type { RecordedPart, StoredRecordingResult } from '../../../bridge/records/recording';
import { errorToText } from './errorToText';
import { recordingExtensionForMime } from './recorderFormats';

/** A long recording has to be kept in pieces, and little is lost when the program dies. */
const partMs = 250;

/** The browser's own recorder, or one that works like it. */
export interface Recorder extends Pick<EventTarget, 'addEventListener'> {
  readonly mimeType: string;
  readonly state: RecordingState;
  start(partMs: number): void;
  pause(): void;
  resume(): void;
  /** `durationMs` is where the film ends; the browser's recorder keeps a little more. */
  stop(durationMs?: number): void;
}

interface StreamRecorderOptions {
  /** More information to store with each part. */
  describePart?(): Pick<RecordedPart & { state: 'recording' }, 'timeOffsetMs'>;
  /** Settles when all that was to be recorded until now has arrived. */
  finish?(): Promise<void>;
  /** Ends everything that the stream needs. Called once, as soon as nothing more is recorded. */
  release(): void;
  /**
   * The recorder has ended by itself. What it has recorded can still be stored. `reason` is missing
   * when nothing has failed.
   */
  onEnded(reason?: string): void;
}

/** Records a stream into a file of the recordings folder, while it runs. */
export interface StreamRecorder {
  /** `name` is the file's without its extension. */
  start(name: string): void;
  pause(): void;
  resume(): void;
  /** Null when there was nothing to record. */
  stop(durationMs: number): Promise<StoredRecordingResult | null>;
  /** Keeps nothing. */
  cancel(): void;
}

export function createStreamRecorder(
  stream: MediaStream,
  recorder: Recorder,
  { describePart, finish, release, onEnded }: StreamRecorderOptions,
): StreamRecorder {
  let name = '';
  let state: 'recording' | 'cancelled' | 'failed' = 'recording';
  let hasData = false;
  /** Each part is sent once the one before has arrived. */
  let sending: Promise<void> = Promise.resolve();

  const store = (data: Uint8Array, part: RecordedPart) =>
    getBridge().storeRecordedVideo(data, name + recordingExtensionForMime(recorder.mimeType), part);

  async function send(data: Blob) {
    if (state !== 'recording') return;
    hasData = true;
    const reply = await store(new Uint8Array(await data.arrayBuffer()), {
      state: 'recording',
      ...describePart?.(),
    });
    if (!reply.success) throw new Error(reply.error ?? reply.message);
  }

  recorder.addEventListener('dataavailable', (event) => {
    const { data } = event as BlobEvent;
    if (data.size === 0) return;
    sending = sending
      .then(() => send(data))
      .catch((error: unknown) => {
        if (state !== 'recording') return;
        state = 'failed';
        onEnded(errorToText(error));
      });
  });
  const tellEnd = () => {
    if (state !== 'cancelled') onEnded();
  };
  recorder.addEventListener('error', tellEnd);
  // A recorder would go on with the sound alone when the picture ends.
  stream.getVideoTracks()[0]?.addEventListener('ended', tellEnd);
  const stopped = new Promise<void>((resolve) => {
    recorder.addEventListener('stop', () => resolve());
  });

  async function end(durationMs?: number) {
    if (name !== '') {
      if (recorder.state !== 'inactive') recorder.stop(durationMs);
      await stopped;
    }
    release();
  }

  return {
    start(fileName) {
      recorder.start(partMs);
      name = fileName;
    },
    pause() {
      if (recorder.state === 'recording') recorder.pause();
    },
    resume() {
      if (recorder.state === 'paused') recorder.resume();
    },
    async stop(durationMs) {
      if (recorder.state !== 'inactive') await finish?.();
      await end(durationMs);
      await sending;
      return hasData ? store(new Uint8Array(), { state: 'finished', durationMs }) : null;
    },
    cancel() {
      state = 'cancelled';
      const discard = async () => {
        await end();
        await sending;
        if (hasData) await store(new Uint8Array(), { state: 'cancelled' });
      };
      discard().catch((error) => console.error('A cancelled recording was left behind:', error));
    },
  };
}
