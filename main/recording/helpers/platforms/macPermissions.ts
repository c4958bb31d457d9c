/*
 * Recognizes in an error text that macOS refused screen recording or the microphone, and helps the
 * user to grant it. The text is looked up in a table of known signs; on a match a dialog offers to
 * open the fitting page of the system settings, and a translated sentence goes back to the caller.
 */
import type { Shell } from '../../../../shell';
import { privacySettingsUrl } from '../../../ground/privacySettingsUrl';
import { type DesktopText, say } from '../../../texts/say';

interface Permission {
  /** What the helper or the system prints when it is missing. */
  signs: string[];
  /**
   * Also selects the page of the system settings that is opened.
   */
  kind: 'screen' | 'microphone';
  /**
   * The texts are translated only when the dialog is shown, so a later change of language still
   * counts.
   */
  title: DesktopText;
  message: DesktopText;
  pane: DesktopText;
  answer: DesktopText;
}

const permissions: Permission[] = [
  {
    signs: ['declined TCC', 'SCREEN_RECORDING_PERMISSION_DENIED'],
    kind: 'screen',
    title: 'Screen Recording Permission Required',
    message: 'Quillary needs screen recording permission to capture your screen.',
    pane: 'Screen Recording',
    answer:
      'Screen recording permission not granted. Please allow access in System Settings and restart the app.',
  },
  {
    signs: ['MICROPHONE_PERMISSION_DENIED'],
    kind: 'microphone',
    title: 'Microphone Permission Required',
    message: 'Quillary needs microphone permission to record audio.',
    pane: 'Microphone',
    answer: 'Microphone permission not granted. Please allow access in System Settings.',
  },
];

/** Leads the user to the permission that macOS refused; null when it refused none. */
export async function explainMissingPermission(
  { dialogs, links }: Pick<Shell, 'dialogs' | 'links'>,
  reason: string,
): Promise<string | null> {
  // Case matters, and the first match wins: a reason with signs of both leads to screen recording.
  const missing = permissions.find(({ signs }) => signs.some((sign) => reason.includes(sign)));
  if (!missing) return null;
  const { kind, title, message, pane, answer } = missing;
  const choice = await dialogs.showMessageBox({
    kind: 'warning',
    title: say(title),
    message: say(message),
    detail: say(
      'Please open System Settings > Privacy & Security > {{pane}}, make sure Quillary is toggled ON, then try recording again.',
      { pane: say(pane) },
    ),
    buttons: [say('Open System Settings'), say('Cancel')],
    defaultId: 0,
    cancelId: 1,
  });
  // 0 is the place of the settings button in the list above, so the two must change together.
  if (choice === 0) {
    await links
      .openExternal(privacySettingsUrl(kind))
      .catch((error) => console.error('The system settings could not be opened:', error));
  }
  // Given whichever button was pressed, and also when the settings could not be opened.
  return say(answer);
}
