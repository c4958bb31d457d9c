/*
 * Picks the one document that a new window opens and hands it to the opener. An unattended export
 * comes first, then a development file, then whatever the main process holds as current. The
 * helpers signal that nothing can be opened by throwing, and the exported function turns every
 * throw into a text, so its caller gets null or a message and no rejection.
 */
import { findBridge } from '../../../../bridge/page';
import { say } from '../../../locales/say';
import { fileUrlToPath } from '../../../project/fileUrls';
import type { WebcamOverlaySettings } from '../../../project/types';
import { type DocumentOpener, recordingToOpen } from './openDocument';
import type { SourceSession } from './sourceSession';

/** What the page's address asks the editor to open first. */
export interface StartupRequest {
  /** An unattended export. */
  smoke: {
    enabled: boolean;
    projectPath?: string | null;
    inputPath?: string | null;
    webcamInputPath?: string | null;
    webcamShadow?: number;
    webcamSize?: number;
  };
  /** A file given for development. */
  dev: { inputPath?: string | null; webcamInputPath?: string | null };
}

/** Thrown with the text that the editor shows instead of a document. */
class NothingToOpen extends Error {}

/**
 * Unlike the normal start, a project that can't be read or applied ends here: there is no fallback
 * to another source.
 */
async function openSmokeProject(path: string, opener: DocumentOpener): Promise<void> {
  const reply = await findBridge().openProjectFileAtPath?.(path);
  if (!reply?.success) {
    const reason = reply?.error ?? reply?.message ?? 'unknown error';
    throw new NothingToOpen(`Smoke export failed to load project ${path}: ${reason}`);
  }
  if ((await opener.applyLoadedProject(reply.project, reply.path ?? path)) === 'refused') {
    throw new NothingToOpen(`Smoke export could not apply project ${path}`);
  }
}

async function openGivenFile(
  input: { inputPath: string; webcamInputPath?: string | null },
  isFreshRecording: boolean,
  webcamLook: Partial<WebcamOverlaySettings>,
  opener: DocumentOpener,
  session: SourceSession,
): Promise<void> {
  const sourcePath = fileUrlToPath(input.inputPath);
  // Undefined, not null, when no webcam was given: setSource then reports a plain video path
  // instead of a recording session.
  const webcamPath = input.webcamInputPath ? fileUrlToPath(input.webcamInputPath) : undefined;
  // The main process is told of the source before the document opens, and doesn't keep its current
  // project, since a bare file belongs to none.
  await session.setSource(sourcePath, { webcamPath, preserveProjectPath: false });
  await opener.openBareSource({
    sourcePath,
    isFreshRecording,
    ...(webcamPath ? { webcam: { ...webcamLook, sourcePath: webcamPath } } : {}),
  });
}

async function openCurrentDocument(opener: DocumentOpener): Promise<void> {
  const bridge = findBridge();
  const project = await bridge.loadCurrentProjectFile?.();
  if (project?.success) {
    const outcome = await opener.applyLoadedProject(project.project, project.path ?? null);
    // A refused project isn't an error here: the search goes on with the current recording, then
    // with the current video.
    if (outcome !== 'refused') return;
  }
  const recording = await bridge.getCurrentRecordingSession?.();
  if (recording?.success && recording.session?.videoPath) {
    await opener.openBareSource(recordingToOpen(recording.session));
    return;
  }
  const video = await bridge.getCurrentVideoPath?.();
  // The last candidate, so an unsuccessful reply or an empty path ends the search.
  if (!video?.success || !video.path) {
    throw new NothingToOpen(say('editor.messages.nothingToOpen'));
  }
  await opener.openBareSource({
    sourcePath: fileUrlToPath(video.path),
    isFreshRecording: false,
    session: null,
  });
}

/** Chooses and opens the window's first document. Answers the text of a failure, else null. */
export async function openStartupDocument(
  { smoke, dev }: StartupRequest,
  opener: DocumentOpener,
  session: SourceSession,
): Promise<string | null> {
  try {
    // A project path wins over an input path. An empty one counts as not given and leads to the
    // next branch.
    if (smoke.enabled && smoke.projectPath) {
      await openSmokeProject(smoke.projectPath, opener);
    } else if (smoke.enabled) {
      // A size of 30 sets size, width and height to 30. Values that are undefined are left out of
      // the look, so they can't overwrite a setting with undefined.
      const { inputPath, webcamInputPath, webcamShadow, webcamSize } = smoke;
      if (!inputPath) throw new NothingToOpen('Smoke export input path is missing.');
      const webcamLook = {
        ...(webcamShadow === undefined ? {} : { shadow: webcamShadow }),
        ...(webcamSize === undefined
          ? {}
          : { size: webcamSize, width: webcamSize, height: webcamSize }),
      };
      await openGivenFile({ inputPath, webcamInputPath }, false, webcamLook, opener, session);
    } else if (dev.inputPath) {
      const { inputPath, webcamInputPath } = dev;
      // Only this branch opens its file as a fresh recording; the unattended export passes false.
      await openGivenFile({ inputPath, webcamInputPath }, true, {}, opener, session);
    } else {
      await openCurrentDocument(opener);
    }
    return null;
  } catch (error) {
    // Expected failures carry their finished text; anything else is wrapped in the general load
    // message.
    return error instanceof NothingToOpen
      ? error.message
      : say('editor.messages.videoLoadFailed', { error: String(error) });
  }
}
