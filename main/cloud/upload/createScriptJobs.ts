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

type JobChange = Omit<BackgroundJob, 'sourcePath'>;

/** The scripts that are being written. Every window that shows their videos can follow them. */
export interface ScriptJobs {
  /** How far the script of a video is, or how it ended in this run of the program. */
  getBackgroundJob(videoPath: string): BackgroundJob | null;
  cancelBackgroundJob(videoPath: string): void;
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
  emitBackgroundJob: (job: BackgroundJob) => void,
): ScriptJobs {
  const latest = new Map<string, BackgroundJob>();
  const running = new Set<ScriptJob>();
  let isEnding = false;

  function update(videoPath: string, change: JobChange) {
    const job = { sourcePath: videoPath, ...change };
    latest.set(resolve(videoPath), job);
    emitBackgroundJob(job);
  }

  /** What is left of a failure: a session in which nobody speaks, or the script from before. */
  async function settle(
    { videoPath, link, handle }: ScriptJob,
    before: ProjectLink | null,
    error: unknown,
  ) {
    const { code, message, details } = toCloudError(error);
    const sessionId = typeof details?.sessionId === 'string' ? details.sessionId : null;
    if (code === 'NO_SPEECH' && sessionId !== null) {
      const videoUrl = typeof details?.videoUrl === 'string' ? details.videoUrl : null;
      await links.set(videoPath, { ...link, sessionId, videoUrl, noSpeech: true });
      update(videoPath, { phase: 'no-speech', percent: 100, message, sessionId });
      return;
    }
    // A script that only takes long may still be written.
    if (!isEnding && code !== 'TIMEOUT') {
      await links
        .set(videoPath, before)
        .catch((failure) => console.warn('[quillary] A video has lost its script:', failure));
    }
    const phase = handle.signal.aborted ? 'cancelled' : 'failed';
    update(videoPath, { phase, percent: 0, message, code });
  }

  return {
    getBackgroundJob: (videoPath) => latest.get(resolve(videoPath)) ?? null,
    cancelBackgroundJob(videoPath) {
      for (const job of running) {
        if (resolve(job.videoPath) === resolve(videoPath)) job.handle.abort();
      }
    },
    async run(job, work) {
      const { videoPath, link } = job;
      const before = await links.get(videoPath);
      running.add(job);
      try {
        const sessionId = await work(
          {
            onStage: ({ stage, percent, message, sessionId }) =>
              update(videoPath, {
                phase: stage === 'uploading' ? 'uploading' : 'processing',
                percent,
                message,
                ...(sessionId && { sessionId }),
              }),
            onSession: (sessionId) => links.set(videoPath, { ...link, sessionId }),
          },
          (change) => update(videoPath, change),
        );
        update(videoPath, { phase: 'ready', percent: 100, message: 'Script ready', sessionId });
        return sessionId;
      } catch (error) {
        await settle(job, before, error);
        throw error;
      } finally {
        running.delete(job);
      }
    },
    endAll() {
      isEnding = true;
      for (const { handle } of running) handle.abort();
    },
  };
}
