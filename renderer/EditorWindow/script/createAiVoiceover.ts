import type { StoreApi } from 'zustand/vanilla';
import { getBridge } from '../../../bridge/page';
import { keepUnsavedWork, storeUnsavedWork } from '../cloud/unsavedWork';
import { readAudioDurationMs } from '../editing/addAudioFromFile';
import { createScriptMaker } from './createScript';
import { createScriptFollower } from './followScript';
import { createVoiceoverPlacer } from './placeVoiceover';
import { createScriptSaver } from './saveScript';
import { type AiVoiceoverState, createVoiceoverDesk, type VoiceoverParts } from './voiceoverDesk';

/** The script of the open video, and the voiceover that is made from it. */
export interface AiVoiceoverController {
  readonly state: StoreApi<AiVoiceoverState>;
  /** Has a script written for the edit as it is now. */
  createScript(): Promise<void>;
  /** Ends the upload, and the waiting for what the service makes of it. */
  cancel(): void;
  /** Doesn't wait any longer for what the service does with the script. */
  stopWaiting(): void;
  cancelBackgroundJob(): void;
  reload(): Promise<void>;
  /** What is typed; null takes it back. */
  setDraft(text: string | null): void;
  /** Saves what was typed when the user turns to something else. */
  keepDraft(): void;
  saveScript(): Promise<boolean>;
  chooseVoice(voiceId: string): Promise<void>;
  generateVoiceover(options: { replaceOriginalVoice: boolean }): Promise<void>;
  translate(language: string): Promise<void>;
  removeVoiceover(): void;
  setOriginalVoiceMuted(isMuted: boolean): void;
  /** Starts to follow the open video; returns the way to stop. */
  connect(): () => void;
}

export function createAiVoiceover(
  parts: VoiceoverParts,
  readDurationMs: (path: string) => Promise<number> = readAudioDurationMs,
): AiVoiceoverController {
  const desk = createVoiceoverDesk(parts);
  const follower = createScriptFollower(desk);
  const saver = createScriptSaver(desk);
  const maker = createScriptMaker(desk);
  const placer = createVoiceoverPlacer(desk, readDurationMs);

  const readUnsaved = () => {
    const { link, draft } = desk.state.getState();
    return link && draft !== null ? { sessionId: link.sessionId, work: draft } : null;
  };
  /**
   * Saving may fail, and then the text would be nowhere: its video isn't open any more. After a
   * sign-out it waits until its account is back.
   */
  const leaveScript = () => {
    const unsaved = readUnsaved();
    if (!unsaved) return;
    storeUnsavedWork('script', unsaved);
    const place = desk.markPlace();
    const isOwn = desk.state.getState().link?.userId === place.userId;
    if (isOwn) saver.keepDraft({ ...place, isOpen: () => false });
  };
  return {
    ...saver,
    ...placer,
    state: desk.state,
    createScript: maker.createScript,
    reload: follower.reload,
    stopWaiting: desk.stopWaiting,
    cancel: () => void getBridge().quillary.cancelUpload(),
    cancelBackgroundJob() {
      const { sourcePath } = desk.markPlace();
      if (sourcePath) void getBridge().quillary.cancelBackgroundJob(sourcePath);
    },
    // Both work on the script as the service has it.
    async generateVoiceover({ replaceOriginalVoice }) {
      if (await saver.saveScript()) await placer.generateVoiceover(replaceOriginalVoice);
    },
    async translate(language) {
      if (await saver.saveScript()) await saver.translate(language);
    },
    connect() {
      const stops = [
        follower.connect(leaveScript),
        maker.connect(),
        keepUnsavedWork('script', readUnsaved),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}
