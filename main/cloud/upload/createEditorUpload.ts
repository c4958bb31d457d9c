import type { UploadProgress, UploadRequest } from '../../../bridge/records/cloud';
import type { ScriptJobs } from './createScriptJobs';
import type { RunUploadPipeline } from './createUploadPipeline';

interface EditorUpload {
  /** A newer one takes the place of this one. */
  uploadForAi(request: UploadRequest): Promise<{ sessionId: string }>;
  cancelUpload(): void;
  /** Lets the upload go on by itself: whoever uses the editor from now on has nothing to do with it. */
  releaseUpload(): void;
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
    releaseUpload() {
      active = null;
    },
    async uploadForAi({ filePath, projectName, owner }) {
      cancelUpload();
      const handle = new AbortController();
      active = handle;
      const run = { filePath, projectName, signal: handle.signal };
      const emit = (progress: UploadProgress) => {
        if (active === handle) emitProgress(progress);
      };
      try {
        const sessionId = owner
          ? await jobs.run({ ...owner, handle }, ({ onStage, onSession }) =>
              runUploadPipeline({
                ...run,
                onSession,
                onStage(progress) {
                  emit(progress);
                  onStage(progress);
                },
              }),
            )
          : await runUploadPipeline({ ...run, onStage: emit });
        return { sessionId };
      } finally {
        if (active === handle) active = null;
      }
    },
  };
}
