import { getBridge } from '../../../bridge/page';
import type { RecordingEnd, StoredRecordingResult } from '../../../bridge/records/recording';
import { errorToText } from './errorToText';

/** Puts a stream into a file of the recordings folder while it is recorded. */
export interface FileRecorder {
  /** The file's, with its dot. */
  readonly extension: string;
  /** Settles with the reason when it can't go on. What it has recorded can still be stored. */
  readonly failed: Promise<unknown>;
  start(fileName: string): void;
  pause(): void;
  resume(): void;
  /** Settles when nothing more is recorded. */
  stop(): Promise<void>;
  /**
   * Settles when all that was recorded up to the take's end is in the file, and answers whether there is
   * anything.
   */
  finish(durationMs: number): Promise<boolean>;
  /** Ends all that it needs, once it has finished or instead of recording. */
  close(): void;
}

interface StreamRecorderOptions {
  /** Settles with the reason when the stream can't go on. */
  lost?: Promise<string>;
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

/** Records a stream from its start to a finished recording. */
export interface StreamRecorder {
  /** `name` is the file's without its extension. */
  start(name: string): void;
  pause(): void;
  resume(): void;
  /** Null when there was nothing to record. */
  stop(durationMs: number): Promise<StoredRecordingResult | null>;
  /** Ends the recording, which goes unless `stop` still asks for it. */
  throwAway(durationMs: number): void;
  /** Keeps nothing. */
  cancel(): void;
}

export function createStreamRecorder(
  stream: MediaStream,
  recorder: FileRecorder,
  { lost, finish, release, onEnded }: StreamRecorderOptions,
): StreamRecorder {
  let fileName = '';
  let state: 'waiting' | 'recording' | 'paused' | 'ended' = 'waiting';
  /** Set once nothing more is recorded; answers whether there is anything. */
  let ending: Promise<boolean> | null = null;

  function tellEnd(reason?: string) {
    if (state !== 'ended') onEnded(reason);
  }
  void recorder.failed.then((reason) => tellEnd(errorToText(reason)));
  void lost?.then(tellEnd);
  // A recorder would go on with the sound alone when the picture ends.
  const [picture] = stream.getVideoTracks();
  picture?.addEventListener('ended', () => tellEnd());
  // It may have ended while the sound was being opened.
  if (picture?.readyState === 'ended') tellEnd();

  const endFile = (end: RecordingEnd) => getBridge().endRecordedVideo(fileName, end);

  async function end(durationMs: number, isWanted = true): Promise<boolean> {
    const isStarted = state !== 'waiting';
    state = 'ended';
    if (isStarted && isWanted) await finish?.();
    if (isStarted) await recorder.stop();
    release();
    try {
      return isStarted && (await recorder.finish(durationMs));
    } finally {
      recorder.close();
    }
  }

  return {
    start(name) {
      fileName = name + recorder.extension;
      recorder.start(fileName);
      state = 'recording';
    },
    pause() {
      if (state !== 'recording') return;
      state = 'paused';
      recorder.pause();
    },
    resume() {
      if (state !== 'paused') return;
      state = 'recording';
      recorder.resume();
    },
    async stop(durationMs) {
      ending ??= end(durationMs);
      return (await ending) ? endFile({ state: 'finished', durationMs }) : null;
    },
    throwAway(durationMs) {
      endFile({ state: 'thrownAway' }).catch(() => {});
      ending = end(durationMs);
      // `stop` tells of the failure.
      ending.catch(() => {});
    },
    cancel() {
      const discard = async () => {
        await (ending ?? end(0, false)).catch(() => {});
        if (fileName) await endFile({ state: 'cancelled' });
      };
      discard().catch((error) => console.error('A cancelled recording was left behind:', error));
    },
  };
}
