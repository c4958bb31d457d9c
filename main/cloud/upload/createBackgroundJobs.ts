import { resolve } from 'node:path';
import { cancelRun, type FfmpegRun } from '../../ffmpeg/ffmpegProcess';
import { say } from '../../texts/say';
import type { AccountSessionManager } from '../account/AccountSessionManager';
import { PipelineError } from '../errors';
import type { ProjectLinkStore } from '../projectLinks';
import type { ProxyFolder } from '../proxyFolder';
import type { ScriptJobs } from './createScriptJobs';
import type { RunUploadPipeline } from './createUploadPipeline';

interface BackgroundJobs {
  /**
   * Has a script written for a new recording, unless nobody is signed in or it has one. Settles
   * when the job has ended, however it ended.
   */
  startBackgroundJob(videoPath: string, projectName: string): Promise<void>;
  /** The program ends. */
  endAll(): void;
}

interface BackgroundJobParts {
  account: Pick<AccountSessionManager, 'getValidSession'>;
  links: ProjectLinkStore;
  proxies: ProxyFolder;
  jobs: Pick<ScriptJobs, 'run'>;
  runUploadPipeline: RunUploadPipeline;
  prepareFastProxy(videoPath: string, outputPath: string, run: FfmpegRun): Promise<void>;
}

export function createBackgroundJobs(parts: BackgroundJobParts): BackgroundJobs {
  const { account, links, proxies, jobs, runUploadPipeline, prepareFastProxy } = parts;
  /** By the recording: the program that makes the small copy. */
  const encoders = new Map<string, FfmpegRun>();

  async function run(videoPath: string, projectName: string, encoder: FfmpegRun): Promise<void> {
    if (!(await account.getValidSession()) || (await links.get(videoPath))) return;
    const handle = new AbortController();
    const { signal } = handle;
    const link = {
      layoutSignature: 'raw-recording',
      uploadedAt: new Date().toISOString(),
      narrationAudioRegionIds: [],
      mutedClipIds: [],
    };
    const running = jobs.run({ videoPath, link, handle }, async (follow, update) => {
      update({ phase: 'preparing', percent: 0, message: say('Preparing your recording') });
      const filePath = await proxies.createPath('fast');
      try {
        await prepareFastProxy(videoPath, filePath, encoder);
        if (signal.aborted) throw new PipelineError('Cancelled', 'CANCELLED');
        return await runUploadPipeline({ filePath, projectName, signal, ...follow });
      } finally {
        await proxies.discard(filePath).catch(() => undefined);
      }
    });
    // Its failure is the job's last state.
    await running.catch(() => undefined);
  }

  return {
    async startBackgroundJob(videoPath, projectName) {
      const key = resolve(videoPath);
      if (encoders.has(key)) return;
      // Before the first wait: a second notice of the same recording must find it.
      const encoder: FfmpegRun = { terminating: false, currentProcess: null };
      encoders.set(key, encoder);
      try {
        await run(videoPath, projectName, encoder);
      } finally {
        encoders.delete(key);
      }
    },
    endAll() {
      for (const encoder of encoders.values()) cancelRun(encoder);
    },
  };
}
