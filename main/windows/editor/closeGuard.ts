import type { ShellWindow } from '../../../shell';
import { onPageGone } from '../../ground/pageBelongings';
import { say } from '../../texts/say';
import type { Quit } from '../quit';
import type { WindowContext } from '../windowContext';

/**
 * Asks the user before the editor's unsaved document, or a video that is still being exported,
 * would be lost.
 */
export interface CloseGuard {
  /**
   * Saves the document if the user wants that; answers whether the editor may give it up. A second
   * call while the question is open gets the same answer.
   */
  agreeToLeaveDocument(wayToLeave?: WayToLeave): Promise<boolean>;
  /**
   * Someone calls for the program. If the editor is just being closed, the launch bar takes its place;
   * the program would end otherwise.
   */
  programIsWanted(): void;
  /** The next close needs no question and leads nowhere else. */
  confirmClose(): void;
}

type Answer = 'save' | 'discard' | 'cancel';
type WayToLeave = keyof typeof waysToLeave;

const waysToLeave = {
  close: {
    question: 'Do you want to save your project before closing?',
    buttons: ['Save & Close', 'Discard & Close', 'Cancel'],
  },
  reload: {
    question: 'Do you want to save your project before reloading?',
    buttons: ['Save & Reload', 'Discard & Reload', 'Cancel'],
  },
  open: {
    question: 'Something else is about to be opened. Do you want to save your project first?',
    buttons: ['Save & Open', 'Discard & Open', 'Cancel'],
  },
  openRecording: {
    question: 'Your new recording is about to be opened. Do you want to save your project first?',
    buttons: ['Save & Open Recording', 'Discard & Open Recording', 'Cancel'],
  },
} as const;

const answers: Answer[] = ['save', 'discard', 'cancel'];

/** Asks the page to save; false when it can't, or when it ends or another one takes its place first. */
async function saveBeforeClose({ ipc }: Pick<WindowContext, 'ipc'>, editor: ShellWindow) {
  // The window may have closed while the user was asked.
  if (editor.isDestroyed()) return false;
  return new Promise<boolean>((resolve) => {
    const endings = [
      ipc.on('save-before-close-done', (sender, saved) => {
        if (sender.id === editor.id) settle(saved === true);
      }),
      onPageGone(editor, () => settle(false)),
    ];
    function settle(isSaved: boolean) {
      for (const end of endings) end();
      resolve(isSaved);
    }
    ipc.send(editor, 'request-save-before-close');
  });
}

export function guardEditor(
  context: Pick<WindowContext, 'shell' | 'ipc' | 'activeMedia'>,
  editor: ShellWindow,
  quit: Quit,
  { close, closeToHud }: { close(): void; closeToHud(): void },
): CloseGuard {
  const { shell, ipc, activeMedia } = context;
  let hasUnsavedChanges = false;
  let isConfirmed = false;
  let isClosing = false;
  let isProgramWanted = false;
  let pendingQuestion: Promise<boolean> | null = null;

  const endings = [
    ipc.on('set-has-unsaved-changes', (sender, value) => {
      if (sender.id === editor.id) hasUnsavedChanges = Boolean(value);
    }),
    ipc.on('set-has-unfinished-export', (sender, value) => {
      if (sender.id === editor.id) activeMedia.hasUnfinishedExport = Boolean(value);
    }),
    ipc.on('set-is-copying-edit', (sender, value) => {
      if (sender.id === editor.id) activeMedia.isCopyingEdit = Boolean(value);
    }),
  ];
  const forgetChanges = () => {
    hasUnsavedChanges = false;
    activeMedia.hasUnfinishedExport = false;
    activeMedia.isCopyingEdit = false;
  };
  editor.on('closed', () => {
    for (const end of endings) end();
    forgetChanges();
  });
  editor.page.on('crashed', forgetChanges);
  // The new page reports its own changes.
  editor.page.on('navigated', forgetChanges);

  async function ask({ question, buttons }: (typeof waysToLeave)[WayToLeave]): Promise<Answer> {
    const index = await shell.dialogs.showMessageBox({
      kind: 'warning',
      title: say('Unsaved Changes'),
      message: say('You have unsaved changes.'),
      detail: say(question),
      buttons: buttons.map((button) => say(button)),
      defaultId: 0,
      cancelId: 2,
      parent: editor,
    });
    return answers[index] ?? 'cancel';
  }

  /**
   * Holds the autosave while the question is open: it would save what the user may be about to
   * discard.
   */
  function holdAutosave(isHeld: boolean) {
    if (!editor.isDestroyed()) ipc.send(editor, 'hold-autosave', isHeld);
  }

  async function mayLoseExport(): Promise<boolean> {
    const answer = await shell.dialogs.showMessageBox({
      kind: 'warning',
      title: say('Unfinished Export'),
      message: say('An export isn’t finished yet.'),
      detail: say('If you go on, its video is lost.'),
      buttons: [say('Discard Export'), say('Cancel')],
      defaultId: 1,
      cancelId: 1,
      parent: editor,
    });
    return answer === 0;
  }

  async function settle(wayToLeave: WayToLeave): Promise<boolean> {
    holdAutosave(true);
    try {
      if (activeMedia.hasUnfinishedExport && !(await mayLoseExport())) {
        holdAutosave(false);
        return false;
      }
      if (!hasUnsavedChanges) return true;
      const answer = await ask(waysToLeave[wayToLeave]).catch((error): Answer => {
        // Nothing is lost by saving, and the page asks for a name where there is none.
        console.error('[editor-window] The user could not be asked about unsaved changes:', error);
        return 'save';
      });
      if (answer === 'discard') return true;
      const isSaved = answer === 'save' && (await saveBeforeClose(context, editor));
      holdAutosave(false);
      return isSaved;
    } catch (error) {
      console.error('[editor-window] The user could not be asked what may be lost:', error);
      holdAutosave(false);
      return false;
    }
  }

  const losesSomething = () => hasUnsavedChanges || activeMedia.hasUnfinishedExport;

  function agreeToLeaveDocument(wayToLeave: WayToLeave = 'close'): Promise<boolean> {
    // What is just being saved may already count as saved.
    if (!pendingQuestion && !losesSomething()) return Promise.resolve(true);
    pendingQuestion ??= settle(wayToLeave).finally(() => {
      pendingQuestion = null;
    });
    return pendingQuestion;
  }

  async function closeWhenAgreed() {
    isClosing = true;
    isProgramWanted = false;
    const mayClose = await agreeToLeaveDocument();
    isClosing = false;
    if (editor.isDestroyed()) return;
    if (!mayClose) {
      quit.abandonQuit();
      return;
    }
    if (isProgramWanted) quit.abandonQuit();
    if (!quit.isQuitting()) {
      if (shell.platform === 'win32' || isProgramWanted) closeToHud();
      else close();
      return;
    }
    isConfirmed = true;
    quit.continueQuit();
    // Another window may have refused to close. The editor then stays open, and its next close
    // needs a question again.
    isConfirmed = false;
    holdAutosave(false);
  }

  editor.onCloseRequest((request) => {
    if (isConfirmed) return;
    const returnsToHud = shell.platform === 'win32' && !quit.isQuitting();
    if (!losesSomething() && !returnsToHud) return;
    request.preventDefault();
    if (!losesSomething()) closeToHud();
    else if (!isClosing) void closeWhenAgreed();
  });

  return {
    agreeToLeaveDocument,
    programIsWanted() {
      isProgramWanted = true;
    },
    confirmClose() {
      isConfirmed = true;
    },
  };
}
