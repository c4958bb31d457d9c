/*
 * Connects page messages to the encoding sessions and the sound muxer, and ties running FFmpeg
 * work and temp files to the page that asked for them. A streamed export is started, fed with
 * frames under its session id, and then finished or cancelled. The mux handlers instead take a
 * whole video, as a path or as bytes, and another handler encodes an edited track by itself.
 * Sessions, muxer and handlers share one registry of managed temps, so a new file has to be
 * registered before work that may fail, and a replaced one taken out or discarded.
 */
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { AudioMuxMetrics, AudioMuxOptions } from '../../bridge/records/nativeExport';
import type { ShellWindow } from '../../shell';
import type { MainContext } from '../context';
import { cancelRun, type FfmpegRun } from '../ffmpeg/ffmpegProcess';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { createExportFolder } from '../ground/exportFolder';
import { adviseOnFullDisk } from '../ground/fileFailures';
import { createPageBelongings, onPageGone } from '../ground/pageBelongings';
import { writeInPlace } from '../ground/replaceFile';
import { answer } from './answer';
import { encodedSoundExtension } from './audioMuxArgs';
import { inMemorySaveLimitError } from './inMemorySaveLimit';
import type { ManagedExportTemps } from './managedExportTemps';
import { createAudioMuxer } from './muxExportAudio';
import { createNativeExportSessions } from './nativeExportSessions';

/** Videos that pages hand to FFmpeg, to be put into a file and to get their sound. */
export function registerNativeVideoIpc(
  context: MainContext,
  programs: FfmpegPrograms,
  temps: ManagedExportTemps,
) {
  const { ipc, shell, directories } = context;
  const muxer = createAudioMuxer(context, programs, temps);
  const sessions = createNativeExportSessions(context, programs, temps, muxer);
  const belongings = createPageBelongings();

  /**
   * The sound was rendered for this one export, so it is deleted whether the export succeeds or
   * not.
   */
  async function discardEditedAudio(audio?: AudioMuxOptions) {
    // The path arrives with the page's options, so it is deleted only when the registry knows it.
    // A file that the app did not make stays where it is.
    const path = audio?.editedAudioPath;
    if (path && temps.isManagedExportTemp(path)) await temps.discardManagedExportTemp(path);
  }

  ipc.on('native-video-export-prepare', () => void sessions.prepare());

  ipc.handle('native-video-export-start', (sender, options) =>
    answer(async () => {
      const session = await sessions.startNativeVideoExportSession(options);
      // The session is tied to the page that started it, together with the function that cancels
      // it. Finish and cancel below remove this entry again.
      belongings.add(sender, session.sessionId, sessions.cancelNativeVideoExportSession);
      return session;
    }),
  );

  async function writeFrames(
    sender: ShellWindow,
    request: { sessionId: string; requestId: number },
    frames: readonly Uint8Array[],
  ) {
    // These values come unchecked from a page. A malformed request, or one with an empty frame
    // list, is dropped without a result message.
    const { sessionId, requestId } = request;
    const isUnderstood =
      typeof sessionId === 'string' &&
      typeof requestId === 'number' &&
      frames.length > 0 &&
      frames.every((frame) => frame instanceof Uint8Array);
    if (!isUnderstood) return;
    // Both outcomes become a plain result, because the callers discard this promise and nobody
    // else would handle a rejection. Advice about a full disk takes the place of FFmpeg's or the
    // system's own message when there is any.
    const result = await sessions.writeFrames(sessionId, frames).then(
      () => ({ success: true }),
      (error: Error) => ({ success: false, error: adviseOnFullDisk(error) ?? error.message }),
    );
    // The window may have closed while the frames were being written, and then there is nobody to
    // answer.
    if (sender.isDestroyed()) return;
    ipc.send(sender, 'native-video-export-write-frame-result', { sessionId, requestId, ...result });
  }
  ipc.on('native-video-export-write-frames-async', (sender, request) => {
    // A list that is not an array becomes an empty one, which the check in writeFrames turns away.
    void writeFrames(
      sender,
      request,
      Array.isArray(request.frameDataList) ? request.frameDataList : [],
    );
  });
  ipc.on('native-video-export-write-frame-async', (sender, request) => {
    // A missing frame gives a list holding undefined, which fails the Uint8Array check.
    void writeFrames(sender, request, [request.frameData]);
  });

  ipc.handle('native-video-export-encode-stored-frames', (_, sessionId, frames) =>
    answer(async () => {
      await sessions.encodeStoredFrames(sessionId, frames);
      return {};
    }),
  );

  ipc.handle('native-video-export-add-sound', (_, sessionId, audio) =>
    answer(async () => {
      await sessions.addSound(sessionId, audio);
      return {};
    }),
  );

  // The cleanup runs after success and failure alike. The page gets its reply only once the edited
  // sound is gone, since finally waits for the promise that it returns.
  ipc.handle('native-video-export-finish', (_, sessionId, audio) =>
    answer(() => sessions.finishNativeVideoExportSession(sessionId, audio)).finally(() => {
      belongings.remove(sessionId);
      return discardEditedAudio(audio);
    }),
  );
  // The entry goes last, so a cancel that throws leaves the session tied to its page.
  ipc.handle('native-video-export-cancel', async (_, sessionId) => {
    await sessions.cancelNativeVideoExportSession(sessionId);
    belongings.remove(sessionId);
    return { success: true };
  });

  /**
   * Ends early when the page is gone or has discarded the video. After a failure the page still has
   * it, and may try another sound.
   */
  async function muxVideo(sender: ShellWindow, videoPath: string, audio?: AudioMuxOptions) {
    // The muxer and cancel share this object. The catch below reads terminating from it to tell a
    // cancelled run from one that failed by itself.
    const run: FfmpegRun = { terminating: false, currentProcess: null };
    const cancel = () => cancelRun(run);
    const subscriptions = [onPageGone(sender, cancel), temps.onDiscard(videoPath, cancel)];
    try {
      const { outputPath, metrics } = await muxer.muxExportAudio(videoPath, audio, { run });
      temps.registerManagedExportTemp(outputPath);
      // The muxer may hand back the input path itself. Unregistering it then would undo the line
      // above and leave the result unmanaged.
      if (outputPath !== videoPath) temps.unregisterManagedExportTemp(videoPath);
      return { tempPath: outputPath, metrics };
    } catch (error) {
      if (run.terminating) await temps.discardManagedExportTemp(videoPath);
      throw error;
    } finally {
      for (const unsubscribe of subscriptions) unsubscribe();
      await discardEditedAudio(audio);
    }
  }

  async function encodeSound(sender: ShellWindow, editedAudioPath: string) {
    const run: FfmpegRun = { terminating: false, currentProcess: null };
    const cancel = () => cancelRun(run);
    const subscriptions = [onPageGone(sender, cancel), temps.onDiscard(editedAudioPath, cancel)];
    const folder = await createExportFolder(directories);
    const tempPath = join(folder, `quillary-export-sound${encodedSoundExtension}`);
    // Registered before anything is written, so that a half-written file can be discarded after a
    // failure.
    temps.registerManagedExportTemp(tempPath);
    try {
      await muxer.prepareSound(tempPath, { audioMode: 'edited-track', editedAudioPath }, { run });
    } catch (error) {
      await temps.discardManagedExportTemp(tempPath);
      throw error;
    } finally {
      // The subscriptions must end before the edited sound is discarded below, as one of them
      // listens for exactly that discard and would cancel the run.
      for (const unsubscribe of subscriptions) unsubscribe();
    }
    // Reached only after success. When encoding fails, the edited sound is kept.
    await temps.discardManagedExportTemp(editedAudioPath);
    return { tempPath };
  }
  ipc.handle('encode-exported-audio', (sender, path) => answer(() => encodeSound(sender, path)));

  ipc.handle('mux-exported-video-audio-from-path', async (sender, path, audio) => {
    // The path is a page's claim, so it must be a string and in the registry before FFmpeg gets to
    // read it.
    if (typeof path !== 'string' || !temps.isManagedExportTemp(path)) {
      return { success: false, error: 'Video path is not an app-managed export temp' };
    }
    return answer(() => muxVideo(sender, path, audio));
  });
  ipc.handle('mux-exported-video-audio', async (sender, data, audio) => {
    // Checked before the folder is made, so data over the limit leaves nothing on disk.
    const limitError = inMemorySaveLimitError(data);
    if (limitError) return { success: false, error: limitError };
    return answer(async () => {
      const startedAt = performance.now();
      const videoPath = join(await createExportFolder(directories), 'quillary-export-video.mp4');
      temps.registerManagedExportTemp(videoPath);
      await writeInPlace(videoPath, data).catch(async (error) => {
        await temps.discardManagedExportTemp(videoPath);
        throw error;
      });
      const written: AudioMuxMetrics = {
        tempVideoWriteMs: performance.now() - startedAt,
        tempVideoBytes: data.length,
      };
      // muxVideo keeps the video after an ordinary failure so that the page can try again. Here
      // the page never learned the path and could not, so the video is deleted.
      const { tempPath, metrics } = await muxVideo(sender, videoPath, audio).catch(
        async (error) => {
          await temps.discardManagedExportTemp(videoPath);
          throw error;
        },
      );
      // The size is read from the file that muxing returned, which may be another than the one
      // written above. Where both sets of metrics share a name, the muxer's value wins.
      const { size: muxedVideoBytes } = await stat(tempPath);
      return { tempPath, metrics: { ...written, ...metrics, muxedVideoBytes } };
    });
  });

  shell.app.onQuitCleanup(sessions.killAllNativeExports);
}
