/*
 * Answers what pages ask about the video in use: choosing it, reading it back, deleting its
 * recording and getting a URL to play a file. Both setters build a session first and pass
 * windows.chooseDocument a callback; in there the files are approved, the webcam is remembered,
 * and setCurrentSession changes the shared activeMedia and broadcasts it. The getters read
 * activeMedia alone and never look at the disk.
 */
import { access } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { IpcResult } from '../../bridge/records/ipcResult';
import type { CurrentVideoOptions } from '../../bridge/records/projects';
import type { RecordingSession } from '../../bridge/records/recording';
import type { ShellWindow } from '../../shell';
import type { MainContext } from '../context';
import { answerErrors } from '../ground/answerErrors';
import { isPathInside, normalizeLocalPath } from '../ground/localPaths';
import { onPageGone } from '../ground/pageBelongings';
import { deleteRecordingFiles, isOwnRecording } from '../ground/recordingFiles';
import { approveMoreDocumentFiles, approveOnlyDocumentFiles } from './approveDocumentFiles';
import { realpathOrResolved } from './projectPaths';
import {
  pickWebcamGaps,
  resolveRecordingSession,
  roundOffset,
  writeRecordingSessionSidecar,
} from './recordingSession';
import { readWindowTitle } from './windowTitle';

const filesOf = ({ videoPath, webcamPath }: RecordingSession) => [videoPath, webcamPath];

/** The video that the editor works on, and the webcam recording that belongs to it. */
export function registerCurrentMediaIpc(context: MainContext) {
  const { ipc, activeMedia, windows, mediaServer, approvedMedia, recordingsFolder } = context;

  /** The webcam is also remembered in the project, so a folder that takes no files does no harm. */
  async function rememberWebcam(session: RecordingSession) {
    await writeRecordingSessionSidecar(session).catch((error) =>
      console.error('Failed to write the recording session file:', error),
    );
  }

  // The window title is awaited before the first assignment, so the video, session and project
  // path change without a pause in between, and no other request finds a new video beside an old
  // session.
  async function setCurrentSession(found: RecordingSession, preserveProjectPath: boolean) {
    const session = { ...found, windowTitle: await readWindowTitle(found.videoPath) };
    activeMedia.currentVideoPath = session.videoPath;
    activeMedia.currentRecordingSession = session;
    // With null here, 'load-current-project-file' answers that no project is active, and a save
    // that ends later is matched by its video instead of its path.
    if (!preserveProjectPath) activeMedia.currentProjectPath = null;
    ipc.broadcast('recording-session-changed', session);
  }

  // Takes just a path and finds the rest on disk: the session file if it is usable, otherwise a
  // webcam recording with a matching name, as "clip-webcam.mp4" for "clip.mp4".
  async function setCurrentVideo(
    sender: ShellWindow,
    path: string,
    options: CurrentVideoOptions = {},
  ): Promise<IpcResult<{ webcamPath: string | null }>> {
    const videoPath = normalizeLocalPath(path);
    if (videoPath === null) return { success: false, error: 'A video path is required' };
    const found = (await resolveRecordingSession(videoPath)) ?? { videoPath, timeOffsetMs: 0 };
    const webcamPath = found.webcamPath ?? null;
    const preserveProjectPath = options.preserveProjectPath === true;
    // The cursor is hidden if either source says exactly true. A window area in the options
    // replaces a found one, because it is spread last; without one the found value stays.
    const session: RecordingSession = {
      ...found,
      webcamPath,
      hideOverlayCursorByDefault:
        options.hideOverlayCursorByDefault === true || found.hideOverlayCursorByDefault === true,
      ...(options.windowArea && { windowArea: options.windowArea }),
    };
    await windows.chooseDocument({
      by: sender,
      videoPath,
      isNewRecording: options.isNewRecording === true,
      async makeCurrent() {
        // The open project may also hold sounds, which have to stay audible.
        const approve = preserveProjectPath ? approveMoreDocumentFiles : approveOnlyDocumentFiles;
        // Approval has to come before the broadcast in setCurrentSession, since a page that hears
        // of the session may at once ask for URLs, and those are given for approved files only.
        await approve(context, filesOf(session));
        // Writing a session without a webcam would delete the session file. It is skipped here, so
        // a file that names a webcam recording which is absent just now still works when that
        // recording is back.
        if (webcamPath !== null) await rememberWebcam(session);
        await setCurrentSession(session, preserveProjectPath);
      },
    });
    return { success: true, webcamPath };
  }

  // Takes a whole session from the page and rebuilds it field by field, so unknown fields are
  // dropped. An offset of 12.6 becomes 13, and one that is missing or NaN becomes 0.
  async function setCurrentRecordingSession(
    sender: ShellWindow,
    given: RecordingSession,
    options: CurrentVideoOptions = {},
  ): Promise<IpcResult> {
    const videoPath = normalizeLocalPath(given?.videoPath);
    if (videoPath === null) return { success: false, error: 'A video path is required' };
    const session: RecordingSession = {
      videoPath,
      webcamPath: normalizeLocalPath(given.webcamPath),
      timeOffsetMs: roundOffset(given.timeOffsetMs),
      ...pickWebcamGaps(given.webcamGaps),
      hideOverlayCursorByDefault: given.hideOverlayCursorByDefault === true,
      ...(given.windowArea && { windowArea: given.windowArea }),
    };
    const take = async (preserveProjectPath: boolean) => {
      await approveMoreDocumentFiles(context, filesOf(session));
      // Unlike in setCurrentVideo, this also runs without a webcam, and then removes a session
      // file left beside the video.
      await rememberWebcam(session);
      await setCurrentSession(session, preserveProjectPath);
    };
    await windows.chooseDocument({
      by: sender,
      videoPath,
      // Only the launch bar's page waits with one, for what was recorded a moment ago.
      isNewRecording: true,
      makeCurrent: () => take(options.preserveProjectPath === true),
      // Keeps the open project's path whatever the options say, while makeCurrent follows them.
      takeNews: () => take(true),
    });
    return { success: true };
  }

  // Deletes a recording only if it lies in the recordings folder and isOwnRecording accepts it.
  // Both paths have their links resolved first, so a link in the folder that leads elsewhere is
  // judged by its destination.
  async function deleteRecording(path: string): Promise<IpcResult> {
    const refusal = {
      success: false,
      error: 'Only auto-generated recordings can be deleted',
    } as const;
    if (!path) return refusal;
    const folder = await realpathOrResolved(await recordingsFolder.resolveRecordingsDirectory());
    const file = await realpathOrResolved(path);
    if (!isPathInside(file, folder) || !isOwnRecording(file)) return refusal;
    // Throws for a file that is gone, before anything is deleted or forgotten.
    await access(file);
    const { currentVideoPath } = activeMedia;
    // Compared before the deletion, because links can be followed only while the file exists.
    const isCurrent =
      currentVideoPath !== null && (await realpathOrResolved(currentVideoPath)) === file;
    await deleteRecordingFiles(file);
    if (isCurrent) forgetVideo();
    return { success: true };
  }

  // Leaves currentProjectPath as it is and broadcasts nothing.
  function forgetVideo() {
    activeMedia.currentVideoPath = null;
    activeMedia.currentRecordingSession = null;
  }

  async function getLocalMediaUrl(path: string): Promise<IpcResult<{ url: string }>> {
    if (!path) return { success: false };
    const file = await approvedMedia.resolveApprovedMediaFile(path);
    const url = file && mediaServer.mediaUrlForPath(file);
    if (url) return { success: true, url };
    console.warn('[get-local-media-url] Blocked disallowed path:', resolve(path));
    return { success: false };
  }

  // One page is watched at a time. The old watch ends before a new one starts: if page A sets the
  // motion, then page B, closing A no longer resets what B has set.
  let stopWatchingPage = () => {};
  ipc.on('set-film-motion', (sender, motion) => {
    stopWatchingPage();
    mediaServer.setFilmMotion(motion);
    stopWatchingPage = onPageGone(sender, () => mediaServer.setFilmMotion('still'));
  });

  ipc.handle('set-current-video-path', answerErrors(setCurrentVideo));
  ipc.handle('set-current-recording-session', answerErrors(setCurrentRecordingSession));
  ipc.handle('get-current-recording-session', () => {
    const session = activeMedia.currentRecordingSession;
    return session ? { success: true, session } : { success: false };
  });
  ipc.handle('get-current-video-path', () => {
    const path = activeMedia.currentVideoPath;
    return path ? { success: true, path } : { success: false };
  });
  ipc.handle('clear-current-video-path', () => {
    forgetVideo();
    return { success: true };
  });
  ipc.handle(
    'delete-recording-file',
    answerErrors((_, path) => deleteRecording(path)),
  );
  ipc.handle(
    'get-local-media-url',
    answerErrors((_, path) => getLocalMediaUrl(path)),
  );
}
