import { resolve } from 'node:path';
import type { BackgroundJob, ProjectLink } from '../../../bridge/records/cloud';
import { toCloudError } from '../errors';
import type { ProjectLinkStore } from '../projectLinks';
import type { PipelineRun } from './createUploadPipeline';

interface ScriptJob {
  videoPath: string;
  /** Ties the video to its script; the session is known only later. */
  link: Omit<ProjectLink, 'sessionId'>;
  handle: AbortController;
}

type JobChange = Omit<BackgroundJob, 'sourcePath' | 'userId'>;

/**
 * The scripts that are being written. Every window that shows their videos can follow them. They
 * belong to the account that had them begun, and go on while it is signed out.
 */
export interface ScriptJobs {
  /** How far the script of a video is, or how it ended in this run of the program. */
  getBackgroundJob(videoPath: string): Promise<BackgroundJob | null>;
  cancelBackgroundJob(videoPath: string): Promise<void>;
  /**
   * Does the work for one script and answers its session. The video is tied to the script before the
   * service begins with it, so that it is found there even if nobody waits for it any more.
   */
  run(
    job: ScriptJob,
    work: (
      follow: Pick<PipelineRun, 'onStage' | 'onSession'>,
      update: (change: JobChange) => void,
    ) => Promise<string>,
  ): Promise<string>;
  /** The program ends, and the service goes on without it. */
  endAll(): void;
}

export function createScriptJobs(
  links: ProjectLinkStore,
  readOwner: () => Promise<string | null>,
  emitBackgroundJob: (job: BackgroundJob) => void,
): ScriptJobs {
  const latest = new Map<string, BackgroundJob>();
  /** By what `keyOf` gives. */
  const running = new Map<ScriptJob, string>();
  let isEnding = false;

  const keyOf = (videoPath: string, userId: string | null) => `${resolve(videoPath)}\n${userId}`;

  /** What is left of a failure: a session in which nobody speaks, or the script from before. */
  async function settle(
    { videoPath, link, handle }: ScriptJob,
    restoreLink: () => Promise<void>,
    update: (change: JobChange) => void,
    error: unknown,
  ) {
    const { code, message, details } = toCloudError(error);
    const sessionId = typeof details?.sessionId === 'string' ? details.sessionId : null;
    if (code === 'NO_SPEECH' && sessionId !== null) {
      const videoUrl = typeof details?.videoUrl === 'string' ? details.videoUrl : null;
      await links.set(videoPath, { ...link, sessionId, videoUrl, noSpeech: true });
      update({ phase: 'no-speech', percent: 100, message, sessionId });
      return;
    }
    // A script that only takes long may still be written.
    if (!isEnding && code !== 'TIMEOUT') {
      await restoreLink().catch((failure) =>
        console.warn('[quillary] A video has lost its script:', failure),
      );
    }
    const phase = handle.signal.aborted ? 'cancelled' : 'failed';
    update({ phase, percent: 0, message, code });
  }

  return {
    getBackgroundJob: async (videoPath) => latest.get(keyOf(videoPath, await readOwner())) ?? null,
    async cancelBackgroundJob(videoPath) {
      const cancelled = keyOf(videoPath, await readOwner());
      for (const [job, key] of running) if (key === cancelled) job.handle.abort();
    },
    async run(job, work) {
      const { videoPath, link } = job;
      const userId = await readOwner();
      const key = keyOf(videoPath, userId);
      const before = await links.get(videoPath);
      let isTied = false;
      const update = (change: JobChange) => {
        const state = { sourcePath: videoPath, userId, ...change };
        latest.set(key, state);
        emitBackgroundJob(state);
      };
      /** One that may be anybody's is still there. */
      const restoreLink = async () => {
        if (isTied) await links.set(videoPath, before?.userId === undefined ? null : before);
      };
      running.set(job, key);
      try {
        const sessionId = await work(
          {
            onStage: ({ stage, percent, message, sessionId }) =>
              update({
                phase: stage === 'uploading' ? 'uploading' : 'processing',
                percent,
                message,
                ...(sessionId && { sessionId }),
              }),
            async onSession(sessionId) {
              isTied = true;
              await links.set(videoPath, { ...link, sessionId });
            },
          },
          update,
        );
        update({ phase: 'ready', percent: 100, message: 'Script ready', sessionId });
        return sessionId;
      } catch (error) {
        await settle(job, restoreLink, update, error);
        throw error;
      } finally {
        running.delete(job);
      }
    },
    endAll() {
      isEnding = true;
      for (const { handle } of running.keys()) handle.abort();
    },
  };
}
