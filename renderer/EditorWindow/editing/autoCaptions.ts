/*
 * Generates captions for the open recording through the bridge, and manages the speech model and
 * the program that this takes. Generating and building both pass through `run`, which admits one
 * job at a time and hands it a test of whether its document is still open, together with the
 * captions as they were at the start. After the long waits the result is checked against both, so
 * that it neither reaches another document nor replaces what was written meanwhile. Progress
 * arrives as events and goes to the UI store, for which `connect` must have been called.
 */
import { findBridge } from '../../../bridge/page';
import type { WhisperModelDownloadProgress } from '../../../bridge/records/captions';
import { say } from '../../locales/say';
import { fileUrlToPath } from '../../project/fileUrls';
import { resolvePlayableMediaUrl } from '../../project/resolvePlayableMediaUrl';
import type { CaptionCue } from '../../project/types';
import type { CaptionEditTarget } from '../../scene/captions/layoutCaptions';
import { describeError } from '../document/describeError';
import type { DocumentContext } from '../document/documentContext';
import type { ProjectController } from '../document/lifecycle/projectController';
import { getCurrentSourcePath } from '../document/projectSnapshot';
import { isTextField } from '../document/textFields';
import type { TimelineProjection } from '../document/timelineProjection';
import { createCaptionId, sortCaptionCues } from './captionEdits';
import { applyCaptionTextEdit } from './captionTextEdits';
import { doSpansOverlap } from './overClips';

export interface AutoCaptionController {
  handlePickWhisperExecutable(): Promise<void>;
  handlePickWhisperModel(): Promise<void>;
  handleDownloadWhisperSmallModel(): Promise<void>;
  handleCancelModelDownload(): Promise<void>;
  handleDeleteWhisperSmallModel(): Promise<void>;
  /** Transcribes the open recording; the cues replace all earlier ones. */
  handleGenerateAutoCaptions(): Promise<void>;
  /** Builds the program that listens, then goes on with the captions. */
  handleBuildWhisperRuntime(): Promise<void>;
  handleCancelAutoCaptions(): Promise<void>;
  /** Writes a caption that was edited in the preview. `cues` are those from which the target was read. */
  handleSaveAutoCaptionEdit(
    target: CaptionEditTarget,
    text: string,
    cues: readonly CaptionCue[],
  ): void;
}

export function createAutoCaptionController(
  { stores, notify }: Pick<DocumentContext, 'stores' | 'notify'>,
  { status, lifecycle, history }: Pick<ProjectController, 'status' | 'lifecycle' | 'history'>,
  projection: Pick<TimelineProjection, 'film'>,
): AutoCaptionController & { connect(): () => void } {
  const { project, timeline, appearance, ui, parts } = stores;

  // Takes the events of a download as well as the status that is read at the start, so both leave
  // the store in the same shape.
  const followDownload = ({ status, progress, path, error }: WhisperModelDownloadProgress) => {
    ui.setState({ whisperModelDownloadStatus: status, whisperModelDownloadProgress: progress });
    if (status === 'downloaded') {
      // A model that was already chosen stays: with `/mine.bin` chosen, a finished `/small.bin` is
      // only noted as downloaded. It becomes the chosen one here just when there was none.
      ui.setState(({ whisperModelPath }) => ({
        downloadedWhisperModelPath: path,
        whisperModelPath: whisperModelPath ?? path,
      }));
    } else if (status === 'idle') {
      ui.setState({ downloadedWhisperModelPath: null });
    } else if (status === 'error' && error) {
      notify.error(describeError(error));
    }
  };

  const readModelStatus = async () => {
    // When the bridge lacks the method, the whole chain gives undefined, and a rejected call is
    // turned into the same. Either way the store keeps what it has.
    const status = await findBridge()
      .getWhisperSmallModelStatus?.()
      .catch(() => undefined);
    if (!status?.success) return;
    const isThere = status.exists && status.path !== null;
    followDownload({
      status: isThere ? 'downloaded' : 'idle',
      progress: isThere ? 100 : 0,
      path: status.path,
    });
  };

  /** The open source, or the one that the main process knows. */
  const findSource = async (): Promise<string | null> => {
    const open = getCurrentSourcePath(stores);
    if (open) return open;
    const bridge = findBridge();
    const recording = await bridge.getCurrentRecordingSession?.();
    if (recording?.success && recording.session) return fileUrlToPath(recording.session.videoPath);
    const video = await bridge.getCurrentVideoPath?.();
    return video?.success && video.path ? fileUrlToPath(video.path) : null;
  };

  /** Resolves once no field holds words that haven't reached the document: they would be lost. */
  const untilTyped = () =>
    new Promise<void>((resolve) => {
      // The subscription reports only later changes, so `check` is also called once by hand;
      // without that, the promise would stay open when nothing is being typed. `stop` must have
      // its value before that call, because `check` uses it.
      const stop = project.subscribe(check);
      function check() {
        if (project.getState().hasTypedText) return;
        stop();
        resolve();
      }
      check();
    });

  /** Ends the work on captions as soon as their document is left; returns the way to stop. */
  const cancelWhenLeft = (isOpen: () => boolean) =>
    project.subscribe(() => {
      // Each later change of the project store passes here until the watch is stopped, so
      // cancelling may be asked for more than once.
      if (!isOpen()) void findBridge().cancelAutoCaptions?.();
    });

  /** The captions are for the document that was open when they were asked for, with those `before`. */
  const generate = async (isOpen: () => boolean, before: readonly CaptionCue[]) => {
    const videoPath = await findSource();
    if (!videoPath) throw new Error(say('settings.captions.noSource'));
    await lifecycle.syncActiveVideoSource(videoPath, appearance.getState().webcam.sourcePath);
    if (!isOpen()) return;
    // A source that only the main process knew becomes that of the document, together with an
    // address from which it can be played.
    if (videoPath !== project.getState().videoSourcePath) {
      const playable = await resolvePlayableMediaUrl(videoPath);
      project.setState({ videoSourcePath: videoPath, videoPath: playable });
    }
    const { whisperExecutablePath, whisperModelPath } = ui.getState();
    if (!whisperModelPath) {
      throw new Error(say('settings.captions.modelMissing'));
    }
    // The watch is to last only as long as the request. It ends also when the request is rejected,
    // since there is nothing left to cancel then.
    const stopWatching = cancelWhenLeft(isOpen);
    const result = await findBridge()
      .generateAutoCaptions?.({
        videoPath,
        ...(whisperExecutablePath ? { whisperExecutablePath } : {}),
        whisperModelPath,
        language: timeline.getState().autoCaptionSettings.language,
      })
      .finally(stopWatching);
    // Typed words must be in the store before the captions are compared with `before`. The
    // document can be left during this wait too, so the test of `isOpen` has to follow it.
    await untilTyped();
    // This comes before the test for a canceled result: leaving the document cancels the request,
    // and in the other order the user wouldn't be told why no captions came.
    if (!isOpen()) {
      notify.info(say('settings.captions.documentLeft'));
      return;
    }
    if (result?.canceled) return;
    // Not reported as an error: the flag records that the program has to be built first, and the
    // next run clears it.
    if (result?.canInstallRuntime) {
      ui.setState({ isCaptionRuntimeMissing: true });
      return;
    }
    // A bridge without the method gives no result at all and ends here as well, with the general
    // message.
    if (!result?.success) {
      const reason = result?.error ? describeError(result.error) : result?.message;
      throw new Error(reason ?? say('settings.captions.generateFailed'));
    }
    const { cues } = result;
    if (cues.length === 0) {
      notify.info(say('settings.captions.noSpeech'));
      return;
    }
    // What was written meanwhile stays, and takes the place of what was heard there. So does the caption
    // whose text has the cursor: the next letters would be shortcuts.
    const { autoCaptions, selectedCaptionId } = timeline.getState();
    const openId = isTextField(document.activeElement) ? selectedCaptionId : null;
    // Cues are compared as objects, so this relies on an edit replacing a cue and not changing it
    // in place. With 1000–1900 ms rewritten, a cue heard at 1000–1900 is dropped as a whole, while
    // one at 0–900 gets in. Without an open caption `openId` is null, which matches no id.
    const written = autoCaptions.filter((cue) => !before.includes(cue) || cue.id === openId);
    const heard = cues.filter((cue) => !written.some((own) => doSpansOverlap(own, cue)));
    // A caption that is open in the preview would write its old words over the new ones.
    parts.videoPlaybackRef.current?.cancelCaptionEdit();
    history.recordApart(() =>
      timeline.setState(({ autoCaptionSettings }) => ({
        // The program numbers them anew each time.
        autoCaptions: sortCaptionCues([
          ...written,
          ...heard.map((cue) => ({ ...cue, id: createCaptionId() })),
        ]),
        autoCaptionSettings: { ...autoCaptionSettings, enabled: true },
      })),
    );
    notify.success(result.message ?? say('settings.captions.generated', { count: cues.length }));
  };

  /** Only one job runs at a time, so a second click does nothing. */
  const run = async (work: typeof generate) => {
    // Nothing is awaited between this test and setting the flag, so two clicks in a row can't both
    // get through.
    if (ui.getState().isGeneratingCaptions) return;
    const { documentId } = status;
    ui.setState({ isGeneratingCaptions: true, isCaptionRuntimeMissing: false });
    try {
      // The id was read at the start, while the function reads the present one at each call. The
      // captions are likewise taken before the job's first wait; read later, they would already
      // contain what was written meanwhile.
      await work(() => status.documentId === documentId, timeline.getState().autoCaptions);
    } catch (error) {
      notify.error(describeError(error));
    } finally {
      ui.setState({ isGeneratingCaptions: false, captionProgress: null });
    }
  };

  return {
    connect() {
      const bridge = findBridge();
      const stops = [
        bridge.onWhisperSmallModelDownloadProgress?.(followDownload),
        bridge.onAutoCaptionsProgress?.((captionProgress) => ui.setState({ captionProgress })),
      ];
      // The listeners are in place before the status is asked for, so an event that comes during
      // the request isn't missed.
      void readModelStatus();
      return () => {
        for (const stop of stops) stop?.();
      };
    },
    async handlePickWhisperExecutable() {
      const picked = await findBridge().openWhisperExecutablePicker?.();
      if (!picked?.success || !picked.path) return;
      ui.setState({ whisperExecutablePath: picked.path, isCaptionRuntimeMissing: false });
      notify.success(say('settings.captions.programSelected'));
    },
    async handlePickWhisperModel() {
      const picked = await findBridge().openWhisperModelPicker?.();
      if (!picked?.success || !picked.path) return;
      ui.setState({ whisperModelPath: picked.path });
      notify.success(say('settings.captions.modelSelected'));
    },
    async handleDownloadWhisperSmallModel() {
      if (ui.getState().whisperModelDownloadStatus === 'downloading') return;
      ui.setState({ whisperModelDownloadStatus: 'downloading', whisperModelDownloadProgress: 0 });
      const result = await findBridge().downloadWhisperSmallModel?.();
      if (result?.success) {
        // Whoever asks for this download wants to use it, so it replaces even a model that was
        // chosen before, unlike in `followDownload`.
        ui.setState({ downloadedWhisperModelPath: result.path, whisperModelPath: result.path });
        return;
      }
      if (result?.canceled) return;
      ui.setState({ whisperModelDownloadStatus: 'error' });
      // The reason has been shown with the event that reported the failure.
      if (!result?.error) notify.error(say('settings.captions.downloadFailed'));
    },
    async handleCancelModelDownload() {
      await findBridge().cancelWhisperSmallModelDownload?.();
    },
    async handleDeleteWhisperSmallModel() {
      const result = await findBridge().deleteWhisperSmallModel?.();
      if (!result?.success) {
        notify.error(result?.error ?? say('settings.captions.deleteFailed'));
        return;
      }
      // The chosen model is dropped only if it is the deleted file; a path to another one stays
      // valid.
      ui.setState(({ whisperModelPath, downloadedWhisperModelPath }) => ({
        whisperModelPath: whisperModelPath === downloadedWhisperModelPath ? null : whisperModelPath,
        downloadedWhisperModelPath: null,
        whisperModelDownloadStatus: 'idle',
        whisperModelDownloadProgress: 0,
      }));
      notify.success(say('settings.captions.modelDeleted'));
    },
    handleGenerateAutoCaptions: () => run(generate),
    handleBuildWhisperRuntime: () =>
      run(async (isOpen, before) => {
        // The job goes on with `generate` itself, because a second `run` would return at once
        // while this one is busy. `before` dates from before the build, so captions written during
        // it are kept too.
        const result = await findBridge().installWhisperRuntime?.();
        if (result?.success && !isOpen()) notify.info(say('settings.captions.documentLeft'));
        else if (result?.success) await generate(isOpen, before);
        else if (!result?.canceled) throw new Error(describeError(result?.error));
      }),
    // Only asks the bridge to stop. The busy flag and the progress are cleared by `run` once the
    // pending job has ended.
    async handleCancelAutoCaptions() {
      await findBridge().cancelAutoCaptions?.();
    },
    handleSaveAutoCaptionEdit(target, text, cues) {
      // The target refers to `cues`, so the new list is made from these and not from the store. An
      // edit that is still open must therefore be closed before the captions change elsewhere, as
      // `generate` does.
      const autoCaptions = applyCaptionTextEdit([...cues], target, text, projection.film);
      timeline.setState({ autoCaptions });
      notify.success(say('settings.captions.editSaved'));
    },
  };
}
