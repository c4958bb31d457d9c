/*
 * Carries one video from a local file to a written script and answers the session's id. The file
 * is sent first, then a socket watch is opened on the new session, and only then is the service
 * asked to process it, so that no message is missed. The callbacks handed to the upload share the
 * state of one run: the session's id, the watch, and a promise that tells whether the service is
 * at work. Whatever ends the run, the watch is closed and the failure is logged before it is
 * passed on.
 */
import { errorMessage } from '../../../bridge/errorMessage';
import { resolveCdnUrl } from '../../../bridge/records/cloudService';
import { say, sayForService } from '../../texts/say';
import { PipelineError, QuillaryApiError } from '../errors';
import { type NetworkLog, sanitizeLogUrl } from '../networkLog';
import type { ServiceConnection } from '../service/connection';
import type { CloudServices } from '../service/createCloudServices';
import { uploadRecordingForProcessing } from './uploadRecording';
import { type ProcessingProgress, type ProcessingWatch, watchProcessing } from './watchProcessing';

/** Until then, a service that works on an upload has said something about it. */
const signOfLifeMs = 60_000;

export interface PipelineRun {
  filePath: string;
  projectName: string;
  signal: AbortSignal;
  /** The session's id is empty until the upload has one. */
  onStage(progress: ProcessingProgress & { sessionId: string }): void;
  /** Comes before the service begins to work, which waits for it. */
  onSession?(sessionId: string): Promise<void>;
}

/**
 * Sends a video and waits until its script is written; answers the session's id. When the service
 * hears nobody speak, the failure's details tell the session and where its video is; when it takes too
 * long, the session, which may still get its script.
 */
export type RunUploadPipeline = (run: PipelineRun) => Promise<string>;

export function createUploadPipeline(
  { api, account, endpoints }: ServiceConnection,
  services: Pick<CloudServices, 'getInstructions'>,
  log: NetworkLog,
): RunUploadPipeline {
  const watch = (
    sessionId: string,
    token: string | undefined,
    onProgress: (progress: ProcessingProgress) => void,
  ) =>
    watchProcessing({
      wsUrl: endpoints.wsUrl,
      sessionId,
      token,
      onProgress,
      onEvent: (type) => log.write({ kind: 'ws-event', status: type, detail: sessionId }),
      onLog: (kind, url) => log.write({ kind, url: sanitizeLogUrl(url) }),
      // One narration is enough to count as done. Missing instructions or an empty list mean not
      // yet, and the watch takes a failed request as not yet too.
      checkDone: async () =>
        Boolean((await services.getInstructions(sessionId))?.narrations?.length),
    });

  return async ({ filePath, projectName, signal, onStage, onSession }) => {
    let sessionId = '';
    let videoS3Key: string | null = null;
    let lastStage = '';
    let watching: ProcessingWatch | null = null;
    // The promise below replaces this empty function at once, before a callback can run. Only the
    // first call decides: after a `true`, a late `false` from the timer changes nothing.
    let setAtWork = (_isAtWork: boolean) => {};
    const isAtWork = new Promise<boolean>((resolve) => {
      setAtWork = resolve;
    });

    function report(progress: ProcessingProgress) {
      const { stage, percent, message } = progress;
      // Progress within a stage reaches the caller but not the log: 10%, 20% and 30% of one stage
      // make a single entry.
      if (stage !== lastStage) {
        lastStage = stage;
        const detail = `${sessionId} ${percent}% ${message}`;
        log.write({ kind: 'pipeline', status: stage, detail });
      }
      onStage({ sessionId, ...progress });
    }
    // Does nothing until the watch exists; before that, the signal itself stops the requests.
    // Later, closing makes `done` fail with `CANCELLED`, which ends the wait for the script.
    const cancel = () => watching?.close();
    signal.addEventListener('abort', cancel);

    try {
      const upload = await uploadRecordingForProcessing(api, {
        filePath,
        projectName,
        signal,
        onLog: (entry) =>
          log.write({ kind: 'http', method: 'PUT', url: 's3 (presigned upload)', ...entry }),
        // The divisor is at least 1, so that a total of 0 can't give NaN. 512 of 2048 bytes give
        // 25.
        onUploadProgress: (sentBytes, totalBytes) =>
          report({
            stage: 'uploading',
            percent: Math.round((sentBytes / Math.max(totalBytes, 1)) * 100),
            message: say('Uploading your video'),
          }),
        async beforeProcess(id) {
          sessionId = id;
          await onSession?.(id);
          const session = await account.getValidSession();
          // Listening first, so that nothing of what the service says is lost.
          watching = watch(id, session?.authToken, (progress) => {
            setAtWork(true);
            const message = sayForService(progress.message, say('Processing on Quillary'));
            report({ ...progress, message });
          });
          // Never fails, so a socket that can't be opened only delays the processing; the watch
          // goes on trying to connect.
          await watching.ready;
        },
        hasBegun() {
          const timer = setTimeout(setAtWork, signOfLifeMs, false);
          const end = () => setAtWork(true);
          // A failure counts as a sign of life as well: the upload then returns normally, and the
          // wait for `done` below throws the service's own reason instead of the lost answer.
          watching!.done.then(end, end);
          return isAtWork.finally(() => clearTimeout(timer));
        },
      });
      videoS3Key = upload.videoS3Key;
      const message = say('Processing on Quillary');
      report({ stage: 'processing', percent: 0, message });
      await watching!.done;
      report({ stage: 'complete', percent: 100, message: say('Ready') });
      return sessionId;
    } catch (error) {
      const code = error instanceof QuillaryApiError ? error.code : 'ERR';
      const message = errorMessage(error);
      log.write({ kind: 'upload-failed', status: code, detail: `${sessionId} ${message}` });
      if (!(error instanceof PipelineError)) throw error;
      if (error.code === 'TIMEOUT')
        throw new QuillaryApiError(0, 'TIMEOUT', message, { sessionId });
      if (!error.isForSilence) throw error;
      // Stays null when the failure came before the upload had returned its key.
      const videoUrl = videoS3Key && resolveCdnUrl(videoS3Key, endpoints.cdnUrl);
      throw new QuillaryApiError(422, 'NO_SPEECH', message, { sessionId, videoUrl });
    } finally {
      signal.removeEventListener('abort', cancel);
      // Without this, a failed request would leave the watch reconnecting and asking until its own
      // time limit. After a normal end it has no effect.
      cancel();
    }
  };
}
