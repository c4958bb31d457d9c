/*
 * Shows an update payload in one of two ways: in a toast window that is sent the payload, or in
 * message boxes of the system. Both makers return a function of the same shape, so the caller can
 * use either without knowing which. The toast only delivers, as its page answers by itself, while
 * the dialog waits for the answer and turns it into one of two callbacks.
 */
import type { UpdateToastPayload } from '../../../bridge/records/updates';
import type { MessageBoxOptions } from '../../../shell';
import type { MainContext } from '../../context';
import { say } from '../../texts/say';
import { experimentalSentence } from './describeUpdate';

/** What the user wants to do about an update. */
interface UpdateChoices {
  onAccept(): void;
  onLater(): void;
}

/** Tells the user of an update; null takes the notice back. */
type UpdateNotice = (payload: UpdateToastPayload | null) => void | Promise<void>;

/** On macOS a small window tells of updates. Its page answers over channels of its own. */
export function createToastNotice({ ipc, windows }: MainContext): UpdateNotice {
  return (payload) => {
    if (!payload) {
      // Asks for the window without showing it, since taking a notice back should not bring one
      // up.
      const toast = windows.getUpdateToastWindow();
      if (toast) ipc.send(toast, 'update-toast-state', null);
      windows.hideUpdateToastWindow();
      return;
    }
    const toast = windows.showUpdateToastWindow();
    const send = () => ipc.send(toast, 'update-toast-state', payload);
    // A page that is still loading can't receive the payload yet, so sending waits for the end of
    // loading.
    if (!toast.page.isLoading()) return send();
    const stop = toast.page.on('finished-load', () => {
      // Unsubscribes first, or a later reload of the page would send this old payload again.
      stop();
      send();
    });
  };
}

function describeBox({ version, phase, detail, isExperimental, isPreview }: UpdateToastPayload) {
  if (phase === 'ready') {
    return {
      title: say('Update Ready'),
      message: say('Quillary {{version}} has been downloaded.', { version }),
      detail: say('Install and restart now, or remind me later.'),
    };
  }
  // Experimental wins over preview here, but the preview's note that nothing will be installed is
  // still added below.
  const explanation = isExperimental
    ? experimentalSentence
    : isPreview
      ? 'This is a development preview of the standard update flow.'
      : say('Install and restart now, or remind me later.');
  return {
    title: isExperimental ? 'Experimental Update Available' : say('Update Available'),
    message: isExperimental
      ? `Quillary ${version} is available on the experimental channel.`
      : say('Quillary {{version}} is available.', { version }),
    detail:
      phase === 'error'
        ? detail
        : `${explanation}${isPreview ? ' No real update will be installed.' : ''}`,
  };
}

/** Elsewhere the system asks. A running download says nothing: nobody can do anything about it. */
export function createDialogNotice(
  { shell: { dialogs } }: Pick<MainContext, 'shell'>,
  { onAccept, onLater }: UpdateChoices,
): UpdateNotice {
  // Shared by all calls of this notice, so a payload that arrives while a box is open is dropped,
  // not queued.
  let isAsking = false;
  async function ask(
    box: Omit<MessageBoxOptions, 'kind'>,
    kind: MessageBoxOptions['kind'] = 'info',
  ) {
    isAsking = true;
    try {
      return await dialogs.showMessageBox({ kind, ...box });
    } finally {
      // Also reset when the dialog fails; otherwise no later notice would be shown.
      isAsking = false;
    }
  }
  return async (payload) => {
    // The question stays on the screen until it is answered.
    if (!payload || payload.phase === 'downloading' || isAsking) return;
    // The failure box has just one button, so however it is closed, the update is put off.
    if (payload.phase === 'error') {
      const box = {
        ...describeBox(payload),
        title: say('Update Failed'),
        buttons: [say('OK')],
      };
      await ask(box, 'error');
      onLater();
      return;
    }
    const answer = await ask({
      ...describeBox(payload),
      buttons: [say('Install & Restart'), say('Later')],
      defaultId: 0,
      cancelId: 1,
    });
    // Only button 0 accepts. Closing the box counts as cancelId 1, the same as Later.
    if (answer !== 0) return onLater();
    if (!payload.isPreview) return onAccept();
    // A preview never reaches onAccept: the user is told so in a second box, and the offer then
    // ends as if put off.
    await ask({
      title: 'Preview Only',
      message: 'No real update was installed.',
      detail: 'This was only a manual development preview of the update prompt.',
      buttons: ['OK'],
    });
    onLater();
  };
}
