import { stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { errorMessage } from '../../../bridge/errorMessage';
import { say } from '../../texts/say';
import { isAnswerLost, QuillaryApiError, unwrapData } from '../errors';
import type { NetworkLogEntry } from '../networkLog';
import type { CloudApiClient } from '../service/CloudApiClient';
import { member, optionalText } from '../service/connection';
import { putPresignedUpload } from './putPresignedUpload';

interface ProcessingUploadOptions {
  filePath: string;
  /** The service's name for what is made of it. */
  projectName: string;
  signal: AbortSignal;
  onLog(entry: Pick<NetworkLogEntry, 'status' | 'ms' | 'detail'>): void;
  onUploadProgress(sentBytes: number, totalBytes: number): void;
  /** Awaited once the file is there, before the service begins to work on it. */
  beforeProcess(sessionId: string): Promise<void>;
  /** Whether the service works on it, although its answer to that request was lost. */
  hasBegun(): Promise<boolean>;
}

interface ProcessingUpload {
  sessionId: string;
  /** Names the uploaded video on the service's hosts. */
  videoS3Key: string;
}

const contentTypes: Partial<Record<string, string>> = {
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mov': 'video/quicktime',
};

function uploadContentType(filePath: string): string {
  const type = contentTypes[extname(filePath).toLowerCase()];
  if (type) return type;
  throw new QuillaryApiError(400, 'VALIDATION', 'Only MP4, WebM or MOV can be uploaded.');
}

/** Sends a video and has the service begin to work on it. */
export async function uploadRecordingForProcessing(
  api: CloudApiClient,
  options: ProcessingUploadOptions,
): Promise<ProcessingUpload> {
  const { filePath, projectName, signal, onLog, onUploadProgress, beforeProcess, hasBegun } =
    options;
  const { size } = await stat(filePath);
  const contentType = uploadContentType(filePath);
  const userId = await api.requireUserId();
  const place = unwrapData(
    await api.request('/api/session/user-video-upload/presigned-url', {
      body: { userId, projectName, fileName: basename(filePath), fileSize: size, contentType },
      signal,
    }),
  );
  const [sessionId, url, videoS3Key] = ['sessionId', 'uploadUrl', 'videoS3Key'].map((name) =>
    optionalText(member(place, name)),
  );
  if (!sessionId || !url || !videoS3Key) {
    throw new QuillaryApiError(502, 'UPSTREAM_FAILURE', say('Upload could not be prepared.'));
  }

  const startedAt = performance.now();
  const log = (status: number | string, detail: string) =>
    onLog({ status, ms: performance.now() - startedAt, detail });
  const onProgress = (sentBytes: number) => onUploadProgress(sentBytes, size);
  try {
    await putPresignedUpload({ url, filePath, contentType, size, signal, onProgress });
  } catch (error) {
    log(error instanceof QuillaryApiError ? error.status : 'ERR', errorMessage(error));
    throw error;
  }
  log(200, `${size} bytes`);

  await beforeProcess(sessionId);
  try {
    await api.request('/api/session/user-video-upload/process', {
      body: { sessionId, videoS3Key, userId, projectName },
      signal,
    });
  } catch (error) {
    // Sent once more, it would be another recording there, and another script to pay for.
    if (!isAnswerLost(error) || !(await hasBegun())) throw error;
  }
  return { sessionId, videoS3Key };
}
