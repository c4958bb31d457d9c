/*
 * Lets the user add a web font by the address of its stylesheet. The form suggests a name from the
 * address, checks both fields on submit and hands the font to `addCustomFont`, which loads and
 * keeps it. On success the caller is told and the dialog closes; on failure the form stays open
 * with its input, and a toast gives the cause.
 */
import { PlusIcon } from '@phosphor-icons/react';
import { type FormEvent, useState } from 'react';
import { type MessageKeyUnder, useScopedTranslation } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { TextField } from '../../ui/TextField';
import { toast } from '../../ui/toasts';
import { addCustomFont, DuplicateFontError } from './customFonts';
import { fontFamilyFromImportUrl, isValidFontImportUrl } from './fontImportUrl';
import type { CustomFont } from './loadCustomFont';

interface AddFontDialogProps {
  /**
   * Called once the font has been loaded, and before the dialog closes.
   */
  onFontAdded?(font: CustomFont): void;
}

/**
 * `My Font` becomes `my-font-` and the current time in milliseconds. The time keeps two fonts with
 * the same display name apart, since `addCustomFont` refuses an id that is already there.
 */
const createFontId = (name: string) => `${name.toLowerCase().replace(/\s+/g, '-')}-${Date.now()}`;

/** Lives as long as the dialog is open, so that each opening starts empty. */
function AddFontForm({ onFontAdded, onClose }: AddFontDialogProps & { onClose(): void }) {
  const t = useScopedTranslation('dialogs');
  const say = (key: MessageKeyUnder<'dialogs.addFont'>) => t(`addFont.${key}`);
  const [url, setUrl] = useState('');
  // Null means that the user hasn't touched the name. A cleared field is an empty string, which
  // `??` keeps, so the suggestion doesn't come back while the user is deleting it.
  const [ownName, setOwnName] = useState<string | null>(null);
  const [isAdding, setIsAdding] = useState(false);

  // The font's own name, until the user types another one.
  const name = ownName ?? ((isValidFontImportUrl(url) && fontFamilyFromImportUrl(url)) || '');

  /** What keeps the font from being added; null when nothing does. */
  const findMistake = (importUrl: string, displayName: string) => {
    // The order decides which message appears when several things are wrong: the address comes
    // before the name.
    if (!importUrl) return say('enterUrl');
    if (!isValidFontImportUrl(importUrl)) {
      return say('invalidUrl');
    }
    return displayName ? null : say('enterName');
  };

  const explain = (error: unknown) => {
    if (error instanceof DuplicateFontError) {
      return say('alreadyAdded');
    }
    // Relies on the wording of the error that `loadCustomFont` throws, `Font load timeout`; with
    // other words there, the user would read the general message.
    return error instanceof Error && error.message.includes('timeout')
      ? say('loadTimeout')
      : say('loadFailed');
  };

  const add = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    const importUrl = url.trim();
    const displayName = name.trim();
    const fontFamily = fontFamilyFromImportUrl(importUrl);
    const mistake = findMistake(importUrl, displayName);
    // An address can be valid and still name no family: `family=:wght@400` has the key, but
    // nothing before the colon, so `fontFamily` is null although `findMistake` may find nothing.
    // The test also narrows `fontFamily` to a string for the code below.
    if (mistake || !fontFamily) {
      toast.error(mistake ?? say('extractFailed'));
      return;
    }
    const font = { id: createFontId(displayName), name: displayName, fontFamily, importUrl };
    setIsAdding(true);
    try {
      await addCustomFont(font);
      onFontAdded?.(font);
      toast.success(t('addFont.addSuccess', { name: displayName }));
      onClose();
    } catch (error) {
      toast.error(say('addFailed'), { description: explain(error) });
      // Reset only after a failure, because success closes the dialog and the form with it.
      setIsAdding(false);
    }
  };
  return (
    <form onSubmit={add} className="flex flex-col gap-4">
      <TextField
        label={say('urlLabel')}
        placeholder={say('urlPlaceholder')}
        hint={say('urlHelp')}
        value={url}
        onChange={setUrl}
      />
      <TextField
        label={say('nameLabel')}
        placeholder={say('namePlaceholder')}
        hint={say('nameHelp')}
        value={name}
        onChange={setOwnName}
      />
      <div className="mt-1 flex justify-end gap-2">
        <Button variant="ghost" onClick={onClose}>
          {say('cancel')}
        </Button>
        <Button type="submit" variant="primary" busy={isAdding}>
          {isAdding ? say('adding') : say('addFont')}
        </Button>
      </div>
    </form>
  );
}

/** A button, and the dialog behind it that brings a font from the web. */
export function AddFontDialog({ onFontAdded }: AddFontDialogProps) {
  const t = useScopedTranslation('dialogs');
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Button icon={<PlusIcon size={14} />} onClick={() => setIsOpen(true)}>
        {t('addFont.title')}
      </Button>
      <Dialog
        open={isOpen}
        onOpenChange={setIsOpen}
        size="md"
        title={t('addFont.heading')}
        description={t('addFont.description')}
      >
        <AddFontForm onFontAdded={onFontAdded} onClose={() => setIsOpen(false)} />
      </Dialog>
    </>
  );
}
