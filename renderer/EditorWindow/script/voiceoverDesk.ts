import { createStore, type StoreApi } from 'zustand/vanilla';
import { errorMessage } from '../../../bridge/errorMessage';
import { getBridge } from '../../../bridge/page';
import type { BackgroundJob, CloudResult, ProjectLink } from '../../../bridge/records/cloud';
import type { InstructionsDocument } from '../../../bridge/records/cloudDocuments';
import type { CloudAccount } from '../../account/createCloudAccount';
import { tellThatItGoesOn } from '../cloud/tellThatItGoesOn';
import type { Notify } from '../document/documentContext';
import type { Editor } from '../editor/createEditor';

type AiVoiceoverPhase =
  | 'idle'
  /** A small copy of the edit is being made, is on its way, and is being listened to. */
  | 'rendering'
  | 'uploading'
  | 'processing'
  | 'saving'
  | 'generating'
  | 'translating';

/** The edit is on its way to becoming a script. */
export const makingPhases: readonly string[] = ['rendering', 'uploading', 'processing'];
/** So is the recording itself, or an edit that another window has sent. */
export const waitingPhases: readonly string[] = ['preparing', 'uploading', 'processing'];

export interface AiVoiceoverState {
  phase: AiVoiceoverPhase;
  progress: { percent: number; message: string } | null;
  /** Ties the open recording to its script on the service. */
  link: ProjectLink | null;
  /** False until it is known whether there is a script. */
  isLinkKnown: boolean;
  instructions: InstructionsDocument | null;
  /** What the user has typed and not saved; null while it is the script. */
  draft: string | null;
  /** Nobody speaks in the video, so that the script has to be typed. */
  manualScript: { sessionId: string; videoUrl: string | null } | null;
  loadError: string | null;
  /** The upload that follows a recording. */
  backgroundJob: BackgroundJob | null;
  /** What was heard while recording. */
  liveTranscript: string;
}

/**
 * The document in which a step began, and the account that began it. What a long step brings belongs
 * there, whatever is open and whoever is signed in by then.
 */
export interface Place {
  readonly sourcePath: string | null;
  readonly userId: string | undefined;
  isOpen(): boolean;
  /** False once the user has stopped waiting for the step, or has signed out. */
  isAwaited(): boolean;
}

/** These cost credits. */
const paidPhases: readonly string[] = ['generating', 'translating'];

export interface VoiceoverParts {
  editor: Pick<Editor, 'stores' | 'project' | 'editing' | 'exporting'>;
  account: CloudAccount;
  notify: Notify;
}

export const NO_SCRIPT: AiVoiceoverState = {
  phase: 'idle',
  progress: null,
  link: null,
  isLinkKnown: false,
  instructions: null,
  draft: null,
  manualScript: null,
  loadError: null,
  backgroundJob: null,
  liveTranscript: '',
};

/** What everything that works on the script shares. */
export interface VoiceoverDesk extends VoiceoverParts {
  readonly state: StoreApi<AiVoiceoverState>;
  markPlace(): Place;
  /** Changes what is shown, unless another document is open by now. */
  show(place: Place, changes: Partial<AiVoiceoverState>): void;
  /** Does some work while the user sees that it goes on, and tells of its failure. */
  run(
    phase: AiVoiceoverPhase,
    work: (place: Place) => Promise<unknown>,
    message?: string,
  ): Promise<void>;
  /** Lets the user go on; what the step still brings is left aside. */
  stopWaiting(): void;
  /** Shows the script that a call has answered; null when it failed, which the user is told. */
  takeScript(
    place: Place,
    result: CloudResult<InstructionsDocument | null>,
    fallback: string,
  ): InstructionsDocument | null;
  /**
   * Has the service make something of the script. It is paid for, so that it is shown also when nobody
   * waits any more; but never over what was changed since. Null when nothing is shown.
   */
  orderScript(
    place: Place,
    order: (script: InstructionsDocument) => Promise<CloudResult<InstructionsDocument>>,
    fallback: string,
  ): Promise<InstructionsDocument | null>;
  storeLink(place: Place, link: ProjectLink): void;
}

export function createVoiceoverDesk(parts: VoiceoverParts): VoiceoverDesk {
  const { editor, account, notify } = parts;
  const { status } = editor.project;
  const state = createStore<AiVoiceoverState>(() => NO_SCRIPT);
  const { setState } = state;

  let endStep = () => {};

  const readUserId = () => account.state.getState().account.userId ?? undefined;

  function markPlace(): Place {
    const { documentId, currentSourcePath: sourcePath } = status;
    const userId = readUserId();
    const isAwaited = () => readUserId() === userId;
    const isOpen = () => isAwaited() && status.documentId === documentId;
    return { sourcePath, userId, isOpen, isAwaited };
  }
  function show(place: Place, changes: Partial<AiVoiceoverState>) {
    if (place.isOpen()) setState(changes);
  }

  const takeScript: VoiceoverDesk['takeScript'] = (place, result, fallback) => {
    if (!place.isAwaited()) return null;
    const instructions = account.unwrap(result, fallback);
    if (instructions) show(place, { instructions });
    return instructions;
  };

  return {
    ...parts,
    state,
    markPlace,
    show,
    async run(phase, work, message) {
      const { isOpen, ...start } = markPlace();
      let isAwaited = true;
      const place: Place = {
        ...start,
        isOpen: () => isAwaited && isOpen(),
        isAwaited: () => isAwaited,
      };
      const end = () => {
        show(place, { phase: 'idle', progress: null });
        isAwaited = false;
      };
      endStep = end;
      const stopListening = account.onChange(end);
      setState({ phase, progress: message === undefined ? null : { percent: 0, message } });
      try {
        await work(place);
      } catch (error) {
        if (isAwaited) notify.error(errorMessage(error));
      } finally {
        stopListening();
        end();
      }
    },
    stopWaiting() {
      if (paidPhases.includes(state.getState().phase)) tellThatItGoesOn(notify);
      endStep();
    },
    takeScript,
    async orderScript(place, order, fallback) {
      const { instructions } = state.getState();
      if (!instructions) return null;
      const video = markPlace();
      const reply = await order(instructions);
      const isLate = reply.ok && !place.isAwaited();
      const shown = state.getState();
      // It may have been read anew meanwhile.
      const isSame = JSON.stringify(shown.instructions) === JSON.stringify(instructions);
      if (isLate && !(isSame && shown.draft === null)) return null;
      const here = isLate ? video : place;
      const script = takeScript(here, reply, fallback);
      return here.isOpen() ? script : null;
    },
    storeLink(place, link) {
      show(place, { link });
      if (!place.sourcePath) return;
      getBridge()
        .quillary.setProjectLink(place.sourcePath, link)
        // The link then lasts until the editor closes.
        .catch((error) => console.warn('The script could not be tied to its video:', error));
    },
  };
}
