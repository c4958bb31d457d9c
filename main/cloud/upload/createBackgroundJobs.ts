import { resolve } from 'node:path';
import type { BackgroundJob, ProjectLink } from '../../../bridge/records/cloud';
import { cancelRun, type FfmpegRun } from '../../ffmpeg/ffmpegProcess';
import { say } from '../../texts/say';
import type { AccountSessionManager } from '../account/AccountSessionManager';
import { errorMessage, PipelineError, toCloudError } from '../errors';
import type { ProjectLinkStore } from '../projectLinks';
import type { ProxyFolder } from '../proxyFolder';
import type { RunUploadPipeline } from './createUploadPipeline';

export interface BackgroundJobs {
  /** How far the upload of a recording is, or how it ended in this run of the program. */
  getBackgroundJob(videoPath: string): BackgroundJob | null;
  /**
   * Has a script written for a new recording, unless nobody is signed in or it has one. Settles
   * when the job has ended, however it ended.
   */
  startBackgroundJob(videoPath: string, projectName: string): Promise<void>;
  cancelBackgroundJob(videoPath: string): void;
  /** The program ends. */
  endAll(): void;
}

interface BackgroundJobParts {
  account: Pick<AccountSessionManager, 'getValidSession'>;
  links: ProjectLinkStore;
  proxies: ProxyFolder;
  runUploadPipeline: RunUploadPipeline;
  prepareFastProxy(videoPath: string, outputPath: string, run: FfmpegRun): Promise<void>;
  emitBackgroundJob(job: BackgroundJob): void;
}

type Change = Omit<BackgroundJob, 'sourcePath'>;

interface RunningJob {
  handle: AbortController;
  /** The program that makes the small copy. */
  encoder: FfmpegRun;
}

const linkTo = (sessionId: string): ProjectLink => ({
  sessionId,
  layoutSignature: 'raw-recording',
  uploadedAt: new Date().toISOString(),
  narrationAudioRegionIds: [],
  mutedClipIds: [],
});

export function createBackgroundJobs(parts: BackgroundJobParts): BackgroundJobs {
  const { account, links, proxies, runUploadPipeline, prepareFastProxy } = parts;
  const latest = new Map<string, BackgroundJob>();
  const running = new Map<string, RunningJob>();

  async function upload(
    videoPath: string,
    projectName: string,
    { handle: { signal }, encoder }: RunningJob,
    update: (change: Change) => void,
  ): Promise<string> {
    update({ phase: 'preparing', percent: 0, message: say('Preparing your recording') });
    const filePath = await proxies.createPath('fast');
    try {
      await prepareFastProxy(videoPath, filePath, encoder);
      if (signal.aborted) throw new PipelineError('Cancelled', 'CANCELLED');
      return await runUploadPipeline({
        filePath,
        projectName,
        signal,
        onStage: ({ stage, percent, message, sessionId }) =>
          update({
            phase: stage === 'uploading' ? 'uploading' : 'processing',
            percent,
            message,
            ...(sessionId && { sessionId }),
          }),
      });
    } finally {
      await proxies.discard(filePath).catch(() => undefined);
    }
  }

  /** Ties the recording to its session, also to one in which nobody speaks: its script is typed. */
  async function link(videoPath: string, uploading: Promise<string>): Promise<Change> {
    try {
      const sessionId = await uploading;
      await links.set(videoPath, linkTo(sessionId));
      return { phase: 'ready', percent: 100, message: 'Script ready', sessionId };
    } catch (error) {
      const { code, message, details } = toCloudError(error);
      const sessionId = details?.sessionId;
      if (code !== 'NO_SPEECH' || typeof sessionId !== 'string') throw error;
      const videoUrl = typeof details?.videoUrl === 'string' ? details.videoUrl : null;
      await links.set(videoPath, { ...linkTo(sessionId), videoUrl, noSpeech: true });
      return { phase: 'no-speech', percent: 100, message, sessionId };
    }
  }

  async function run(videoPath: string, projectName: string, job: RunningJob): Promise<void> {
    if (!(await account.getValidSession()) || (await links.get(videoPath))) return;
    const key = resolve(videoPath);
    const update = (change: Change) => {
      const state = { sourcePath: videoPath, ...change };
      latest.set(key, state);
      parts.emitBackgroundJob(state);
    };
    try {
      update(await link(videoPath, upload(videoPath, projectName, job, update)));
    } catch (error) {
      const sessionId = latest.get(key)?.sessionId;
      update({
        phase: job.handle.signal.aborted ? 'cancelled' : 'failed',
        percent: 0,
        message: errorMessage(error),
        ...(sessionId && { sessionId }),
      });
    }
  }

  return {
    getBackgroundJob: (videoPath) => latest.get(resolve(videoPath)) ?? null,
    async startBackgroundJob(videoPath, projectName) {
      const key = resolve(videoPath);
      if (running.has(key)) return;
      // Before the first wait: a second notice of the same recording must find it.
      const encoder: FfmpegRun = { terminating: false, currentProcess: null };
      const job = { handle: new AbortController(), encoder };
      running.set(key, job);
      try {
        await run(videoPath, projectName, job);
      } finally {
        running.delete(key);
      }
    },
    cancelBackgroundJob: (videoPath) => running.get(resolve(videoPath))?.handle.abort(),
    endAll() {
      for (const { handle, encoder } of running.values()) {
        handle.abort();
        cancelRun(encoder);
      }
    },
  };
}
