import { expect, test } from 'vitest';
import { translations } from '../main/texts/say';
import { loadLanguage, supportedLocales } from '../renderer/locales/catalogs';
import type { MessageKey } from '../renderer/locales/messages';
import { translateMessage } from '../renderer/locales/translateMessage';

test.each(supportedLocales)(
  'texts in %s name buttons and panels as they are called there',
  async (locale) => {
    const { texts } = await loadLanguage(locale);
    const say = (key: MessageKey) => translateMessage(texts, key);
    const openRecording =
      'To open it, choose “Open video file” in the menu of the launch bar, or “Edit a video” on the home page.';
    const named: [text: string, ...names: MessageKey[]][] = [
      [translations[locale][openRecording], 'launch.recording.openVideoFile', 'home.create.edit'],
      [say('editor.messages.saveDialogCanceled'), 'editor.actions.saveAgain'],
      [say('dialogs.shortcutsConfig.resetNotice'), 'dialogs.shortcutsConfig.save'],
      [say('cloud.script.failures.prepare'), 'settings.sections.voiceover'],
      [say('cloud.article.scriptFirst'), 'settings.sections.voiceover'],
    ];
    for (const [text, ...names] of named) {
      for (const name of names) expect(text).toContain(say(name));
    }
  },
);
