import { errorMessage } from '../../../bridge/errorMessage';
import type { IpcResult } from '../../../bridge/records/ipcResult';
import type { UpdateStatusSummary, UpdateToastPayload } from '../../../bridge/records/updates';
import type { MainContext } from '../../context';
import {
  describeUpdate,
  reminderDelayMs,
  summarizeUpdate,
  type UpdateOffer,
  type UpdateState,
} from './describeUpdate';
import { createDialogNotice, createToastNotice } from './updateNotice';
import type { UpdaterLog } from './updaterLog';

const readyReminderMs = 5 * 60 * 1000;
/** The longest that a timer can wait. */
const longestDelayMs = 2 ** 31 - 1;

/** Keeps the state of updates, and decides when the user hears of them. */
export interface Updates {
  /** Tells the user of a version; settles once that was said, or answered where the system asks. */
  offer(offer: UpdateOffer): Promise<void>;
  /** `installsThen` is what the user asked for with "install and restart". */
  download(installsThen?: boolean): Promise<IpcResult>;
  install(): IpcResult;
  /** "Not now": the notice goes and comes back. */
  defer(delayMs?: number): IpcResult;
  dismiss(): IpcResult;
  skip(): IpcResult;
  getPayload(): UpdateToastPayload | null;
  getSummary(): UpdateStatusSummary;
  /** Nothing may lie over what is being recorded: notices wait for the end. */
  followRecording(isRecording: boolean): void;
}

const refuse = (message: string): IpcResult => ({ success: false, message });

export function createUpdates(context: MainContext, log: UpdaterLog): Updates {
  const { shell, windows } = context;
  let state: UpdateState = { name: 'idle' };
  /** The user has put the notice away for now. */
  let isHidden = true;
  let reminder: NodeJS.Timeout | undefined;

  const notify =
    shell.platform === 'darwin'
      ? createToastNotice(context)
      : createDialogNotice(context, {
          onAccept: () => void (state.name === 'ready' ? install() : download(true)),
          onLater: () => dismiss(),
        });

  const getPayload = () => (isHidden ? null : describeUpdate(state));

  async function show(): Promise<void> {
    if (windows.isRecording()) return;
    try {
      await notify(getPayload());
    } catch (error) {
      // The notice couldn't be shown. That is logged, and the program goes on without it.
      log.write('Failed to show an update notice.', error);
    }
  }

  function change(next: UpdateState, hidden = false): Promise<void> {
    clearTimeout(reminder);
    state = next;
    isHidden = hidden || next.name === 'idle';
    return show();
  }

  function hide() {
    clearTimeout(reminder);
    isHidden = true;
    void show();
  }

  function defer(delayMs = reminderDelayMs): IpcResult {
    if (state.name !== 'available' && state.name !== 'ready') {
      return refuse('No update reminder is ready yet.');
    }
    hide();
    const delay = Number.isFinite(delayMs) ? delayMs : reminderDelayMs;
    reminder = setTimeout(
      () => {
        isHidden = false;
        // A download that fails after the notice was closed is offered again, but its failure isn't
        // reported.
        if (state.name === 'available') state = { name: 'available', offer: state.offer };
        void show();
      },
      Math.min(Math.max(0, delay), longestDelayMs),
    );
    return { success: true };
  }

  function dismiss(): IpcResult {
    if (state.name === 'idle') return { success: true };
    if (state.offer.isPreview) void change({ name: 'idle' });
    else if (state.name === 'downloading') hide();
    else return defer(state.name === 'ready' ? readyReminderMs : reminderDelayMs);
    return { success: true };
  }

  async function download(installsThen = false): Promise<IpcResult> {
    if (state.name === 'idle') return refuse('No update is ready to download.');
    if (state.name === 'ready') return refuse('This update has already been downloaded.');
    if (state.name === 'downloading') return refuse('This update is already downloading.');
    const { offer } = state;
    const { version, service } = offer;
    // False when the version was skipped or replaced by a newer one meanwhile.
    const isWanted = () => state.name === 'downloading' && state.offer === offer;
    log.write(`Starting update download for ${version}.`);
    void change({ name: 'downloading', offer, figures: { transferredBytes: 0 } });
    try {
      const update = await service.download(version, (figures) => {
        if (!isWanted()) return;
        state = { name: 'downloading', offer, figures };
        if (!isHidden) void show();
      });
      log.write(`Downloaded the update ${version}.`);
      if (!isWanted()) return { success: true };
      // Only a user who still sees the notice, and isn't recording, expects the restart. Otherwise
      // the program asks first.
      const mayRestart = installsThen && !offer.isPreview && !isHidden && !windows.isRecording();
      void change({ name: 'ready', offer, update }, mayRestart);
      return mayRestart ? install() : { success: true };
    } catch (failure) {
      const error = errorMessage(failure);
      log.write(`Update download failed for ${version}.`, failure);
      if (isWanted()) void change({ name: 'available', offer, error });
      return refuse(error);
    }
  }

  function install(): IpcResult {
    if (state.name !== 'ready') return refuse('No update is ready to install.');
    const { offer, update } = state;
    if (offer.isPreview) {
      void change({ name: 'idle' });
      return { success: true };
    }
    hide();
    log.write('Installing downloaded update.');
    update.installAndRestart();
    return { success: true };
  }

  return {
    offer: (offer) => change({ name: 'available', offer }),
    download,
    install,
    defer,
    dismiss,
    skip() {
      if (state.name === 'idle') return refuse('No update is available to skip.');
      void change({ name: 'idle' });
      return { success: true };
    },
    getPayload,
    getSummary: () => summarizeUpdate(state, shell.app.version),
    followRecording(isRecording) {
      if (isRecording) windows.hideUpdateToastWindow();
      else if (!isHidden) void show();
    },
  };
}
