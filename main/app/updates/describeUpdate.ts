/*
 * Turns the state of an update into what the user is told: the payload of the update notice and a
 * shorter summary of the update status. A state has one of four shapes told apart by its name, so
 * figures exist only during a download and a verified update only once it is ready. The notice
 * takes its common fields from the offer and then spreads in the phase, sentence and progress that
 * fit the state. Nothing here keeps or changes a state, so the same input gives the same text.
 */
import type { UpdateStatusSummary, UpdateToastPayload } from '../../../bridge/records/updates';
import type { DownloadFigures, UpdateService, VerifiedUpdate } from './updateService';

/** A version that the user could have. */
export interface UpdateOffer {
  version: string;
  isExperimental: boolean;
  /** Shows what an update looks like; there is none. */
  isPreview: boolean;
  service: UpdateService;
}

export type UpdateState =
  | { name: 'idle' }
  | { name: 'available'; offer: UpdateOffer; error?: string }
  | { name: 'downloading'; offer: UpdateOffer; figures: DownloadFigures }
  | { name: 'ready'; offer: UpdateOffer; update: VerifiedUpdate };

/**
 * Three hours, 10,800,000 ms, sent with each notice as its delayMs.
 */
export const reminderDelayMs = 3 * 60 * 60 * 1000;
const MIB = 2 ** 20;

export const experimentalSentence =
  "You've opted into experimental updates so you have the choice to test the latest update of Quillary before it's widely available.";

/**
 * A missing, NaN or infinite figure becomes undefined and a negative one 0, so the arithmetic
 * below never meets them.
 */
const readBytes = (value: number | undefined) =>
  value !== undefined && Number.isFinite(value) ? Math.max(0, value) : undefined;

function describeDownload(figures: DownloadFigures) {
  const transferredBytes = readBytes(figures.transferredBytes);
  const totalBytes = readBytes(figures.totalBytes);
  const bytesPerSecond = readBytes(figures.bytesPerSecond);
  const hasBoth = transferredBytes !== undefined && totalBytes !== undefined;
  const remainingBytes = hasBoth ? Math.max(totalBytes - transferredBytes, 0) : undefined;
  // A total of 0 counts as 0 percent, which avoids a division by zero.
  const percent = hasBoth && totalBytes > 0 ? (100 * transferredBytes) / totalBytes : 0;
  // With 30 of 10 bytes the raw value is 300 and is capped at 100. Rounding means that 99.5
  // percent already counts as 100 and brings the finishing sentence.
  const progressPercent = Math.min(100, Math.round(percent));
  let detail = 'Downloading the update now. Quillary will restart when it finishes.';
  if (progressPercent === 100) {
    detail =
      'Finishing the update download. Quillary will restart as soon as the installer is ready.';
  } else if (remainingBytes !== undefined)
    detail = `${(remainingBytes / MIB).toFixed(1)} MB left before Quillary restarts.`;
  // Unknown figures are left out instead of being set to undefined: empty figures give just the
  // detail and a progressPercent of 0.
  return {
    detail,
    progressPercent,
    ...(transferredBytes !== undefined && { transferredBytes }),
    ...(totalBytes !== undefined && { totalBytes }),
    ...(remainingBytes !== undefined && { remainingBytes }),
    ...(bytesPerSecond !== undefined && { bytesPerSecond }),
  };
}

function describePhase(
  state: Exclude<UpdateState, { name: 'idle' }>,
): Pick<UpdateToastPayload, 'phase' | 'detail'> {
  const { isExperimental, isPreview } = state.offer;
  if (state.name === 'downloading')
    return { phase: 'downloading', ...describeDownload(state.figures) };
  if (state.name === 'ready') {
    return {
      phase: 'ready',
      detail: isPreview
        ? 'Development preview: the update is ready to install. No real update will be installed.'
        : 'The update is ready. Install and restart now, or remind yourself later.',
    };
  }
  // A failed download has no state of its own. It stays an available offer with an error, so it
  // can be tried again, and only the phase shown to the user changes.
  if (state.error !== undefined) {
    return { phase: 'error', detail: `The update could not be downloaded. ${state.error}` };
  }
  // This comes before the preview text, so a preview of an experimental update shows the
  // experimental sentence.
  if (isExperimental) return { phase: 'available', detail: experimentalSentence };
  return {
    phase: 'available',
    detail: isPreview
      ? 'This is a development preview of the in-app update toast.'
      : 'Install the latest version now, or remind yourself to come back to it later.',
  };
}

/** What the notice says; null when there is nothing to say. */
export function describeUpdate(state: UpdateState): UpdateToastPayload | null {
  if (state.name === 'idle') return null;
  const { version, isExperimental, isPreview } = state.offer;
  return {
    version,
    delayMs: reminderDelayMs,
    isExperimental,
    ...(isPreview && { isPreview }),
    primaryAction: 'install-and-restart',
    ...describePhase(state),
  };
}

export function summarizeUpdate(state: UpdateState, currentVersion: string): UpdateStatusSummary {
  if (state.name === 'idle') return { status: 'idle', currentVersion, availableVersion: null };
  const summary = { currentVersion, availableVersion: state.offer.version };
  switch (state.name) {
    case 'downloading':
      return {
        ...summary,
        status: 'downloading',
        detail: `Downloading Quillary ${state.offer.version}`,
      };
    case 'ready':
      return { ...summary, status: 'ready' };
    case 'available':
      // An offer without an error is reported as idle, but with its availableVersion filled in,
      // unlike the true idle state, where that is null.
      return state.error === undefined
        ? { ...summary, status: 'idle' }
        : { ...summary, status: 'error', detail: state.error };
  }
}
