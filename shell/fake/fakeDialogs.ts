/*
 * Stands in for dialogs with a queue of answers: `willAnswer` fills it, and every dialog goes
 * through `#ask`, which notes the dialog and takes the oldest answer. Answers therefore have to be
 * prepared in the order in which the dialogs will appear.
 */
import type { FileDialogOptions, MessageBoxOptions, ShellDialogs } from '../index';

type Answer = number | string | null;
/**
 * A function runs only when its dialog is shown; a promise keeps the dialog open until it settles.
 */
type PreparedAnswer = Answer | Promise<Answer> | (() => Answer | Promise<Answer>);

type ShownDialog =
  | ({ dialog: 'message' } & MessageBoxOptions)
  | ({ dialog: 'open-file' | 'choose-folder' | 'save-file' } & FileDialogOptions);

/** Records what would be asked; a dialog that nobody prepared an answer for fails. */
export class FakeDialogs implements ShellDialogs {
  readonly shown: ShownDialog[] = [];
  readonly #answers: PreparedAnswer[] = [];

  /** Prepares the answers of the next dialogs: a button's index or text, a path, null to dismiss. */
  willAnswer(...answers: PreparedAnswer[]) {
    this.#answers.push(...answers);
  }

  async showMessageBox(options: MessageBoxOptions): Promise<number> {
    const answer = await this.#ask({ dialog: 'message', ...options });
    if (typeof answer === 'number') return answer;
    // Dismissed: without a `cancelId` the last button counts, so index 2 of three.
    if (answer === null) return options.cancelId ?? options.buttons.length - 1;
    const index = options.buttons.indexOf(answer);
    if (index < 0) throw new Error(`'${options.message}' has no button '${answer}'`);
    return index;
  }

  openFile = (options: FileDialogOptions) => this.#askForPath('open-file', options);
  chooseFolder = (options: FileDialogOptions) => this.#askForPath('choose-folder', options);
  saveFile = (options: FileDialogOptions) => this.#askForPath('save-file', options);

  async #askForPath(
    dialog: 'open-file' | 'choose-folder' | 'save-file',
    options: FileDialogOptions,
  ) {
    const answer = await this.#ask({ dialog, ...options });
    if (typeof answer === 'number') throw new Error(`'${options.title}' takes a path or null`);
    return answer;
  }

  async #ask(dialog: ShownDialog): Promise<Answer> {
    // Noted before the answer is looked for, so a dialog that fails for want of one is listed too.
    this.shown.push(dialog);
    const answer = this.#answers.shift();
    // Only undefined means that the queue is empty; null is an answer.
    if (answer === undefined) throw new Error(`No answer prepared for '${dialog.title}'`);
    return typeof answer === 'function' ? answer() : answer;
  }
}
