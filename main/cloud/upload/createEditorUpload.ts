import type { UploadProgress, UploadRequest } from '../../../bridge/records/cloud';
import type { ScriptJobs } from './createScriptJobs';
import type { RunUploadPipeline } from './createUploadPipeline';

interface EditorUpload {
  /** A newer one takes the place of this one. */
  uploadForAi(request: UploadRequest): Promise<{ sessionId: string }>;
  cancelUpload(): void;
}

/** The upload of an edit, of which the editor shows how far it is. */
export function createEditorUpload(
  runUploadPipeline: RunUploadPipeline,
  jobs: Pick<ScriptJobs, 'run'>,
  emitProgress: (progress: UploadProgress) => void,
): EditorUpload {
  let active: AbortController | null = null;

  function cancelUpload() {
    active?.abort();
    active = null;
  }

  return {
    cancelUpload,
    async uploadForAi({ filePath, projectName, owner }) {
      cancelUpload();
      const handle = new AbortController();
      active = handle;
      const run = { filePath, projectName, signal: handle.signal };
      try {
        const sessionId = owner
          ? await jobs.run({ ...owner, handle }, ({ onStage, onSession }) =>
              runUploadPipeline({
                ...run,
                onSession,
                onStage(progress) {
                  emitProgress(progress);
                  onStage(progress);
                },
              }),
            )
          : await runUploadPipeline({ ...run, onStage: emitProgress });
        return { sessionId };
      } finally {
        if (active === handle) active = null;
      }
    },
  };
}
