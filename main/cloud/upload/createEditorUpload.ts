import type { UploadProgress, UploadRequest } from '../../../bridge/records/cloud';
import type { RunUploadPipeline } from './createUploadPipeline';

export interface EditorUpload {
  /** A newer one takes the place of this one. */
  uploadForAi(request: UploadRequest): Promise<{ sessionId: string }>;
  cancelUpload(): void;
}

/** The upload of an edit, of which the editor shows how far it is. */
export function createEditorUpload(
  runUploadPipeline: RunUploadPipeline,
  emitProgress: (progress: UploadProgress) => void,
): EditorUpload {
  let active: AbortController | null = null;

  function cancelUpload() {
    active?.abort();
    active = null;
  }

  return {
    cancelUpload,
    async uploadForAi({ filePath, projectName }) {
      cancelUpload();
      const upload = new AbortController();
      active = upload;
      try {
        const { signal } = upload;
        const run = { filePath, projectName, signal, onStage: emitProgress };
        return { sessionId: await runUploadPipeline(run) };
      } finally {
        if (active === upload) active = null;
      }
    },
  };
}
