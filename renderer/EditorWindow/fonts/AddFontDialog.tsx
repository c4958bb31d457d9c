import { PlusIcon } from '@phosphor-icons/react';
import { type FormEvent, useState } from 'react';
import { useScopedTranslation } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { TextField } from '../../ui/TextField';
import { toast } from '../../ui/toasts';
import { addCustomFont, DuplicateFontError } from './customFonts';
import { fontFamilyFromImportUrl, isValidFontImportUrl } from './fontImportUrl';
import type { CustomFont } from './loadCustomFont';

interface AddFontDialogProps {
  onFontAdded?(font: CustomFont): void;
}

const createFontId = (name: string) => `${name.toLowerCase().replace(/\s+/g, '-')}-${Date.now()}`;

/** Lives as long as the dialog is open, so that each opening starts empty. */
function AddFontForm({ onFontAdded, onClose }: AddFontDialogProps & { onClose(): void }) {
  const t = useScopedTranslation('dialogs');
  const say = (key: string, text: string) => t(`addFont.${key}`, text);
  const [url, setUrl] = useState('');
  const [ownName, setOwnName] = useState<string | null>(null);
  const [isAdding, setIsAdding] = useState(false);

  // Until the user has a better one.
  const name = ownName ?? ((isValidFontImportUrl(url) && fontFamilyFromImportUrl(url)) || '');

  /** What keeps the font from being added; null when nothing does. */
  const findMistake = (importUrl: string, displayName: string) => {
    if (!importUrl) return say('enterUrl', 'Please enter a Google Fonts import URL');
    if (!isValidFontImportUrl(importUrl)) {
      return say('invalidUrl', 'Please enter a valid Google Fonts URL');
    }
    return displayName ? null : say('enterName', 'Please enter a font name');
  };

  const explain = (error: unknown) => {
    if (error instanceof DuplicateFontError) {
      return say('alreadyAdded', 'This font has already been added.');
    }
    return error instanceof Error && error.message.includes('timeout')
      ? say('loadTimeout', 'Font took too long to load. Please check the URL and try again.')
      : say(
          'loadFailed',
          'The font could not be loaded. Please verify the Google Fonts URL is correct.',
        );
  };

  const add = async (event: FormEvent) => {
    event.preventDefault();
    const importUrl = url.trim();
    const displayName = name.trim();
    const fontFamily = fontFamilyFromImportUrl(importUrl);
    const mistake = findMistake(importUrl, displayName);
    if (mistake || !fontFamily) {
      toast.error(mistake ?? say('extractFailed', 'Could not extract font family from URL'));
      return;
    }
    const font = { id: createFontId(displayName), name: displayName, fontFamily, importUrl };
    setIsAdding(true);
    try {
      await addCustomFont(font);
      onFontAdded?.(font);
      toast.success(
        t('addFont.addSuccess', 'Font "{{name}}" added successfully', { name: displayName }),
      );
      onClose();
    } catch (error) {
      toast.error(say('addFailed', 'Failed to add font'), { description: explain(error) });
      setIsAdding(false);
    }
  };
  return (
    <form onSubmit={add} className="flex flex-col gap-4">
      <TextField
        label={say('urlLabel', 'Google Fonts Import URL')}
        placeholder={say('urlPlaceholder', '')}
        hint={say('urlHelp', '')}
        value={url}
        onChange={setUrl}
      />
      <TextField
        label={say('nameLabel', 'Display Name')}
        placeholder={say('namePlaceholder', 'My Custom Font')}
        hint={say('nameHelp', 'This is how the font will appear in the font selector')}
        value={name}
        onChange={setOwnName}
      />
      <div className="mt-1 flex justify-end gap-2">
        <Button variant="ghost" onClick={onClose}>
          {say('cancel', 'Cancel')}
        </Button>
        <Button type="submit" variant="primary" busy={isAdding}>
          {isAdding ? say('adding', 'Adding...') : say('addFont', 'Add Font')}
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
        {t('addFont.title', 'Add Google Font')}
      </Button>
      <Dialog
        open={isOpen}
        onOpenChange={setIsOpen}
        size="md"
        title={t('addFont.heading', 'Add Google Font')}
        description={t(
          'addFont.description',
          'Add a custom font from Google Fonts to use in your annotations.',
        )}
      >
        <AddFontForm onFontAdded={onFontAdded} onClose={() => setIsOpen(false)} />
      </Dialog>
    </>
  );
}
