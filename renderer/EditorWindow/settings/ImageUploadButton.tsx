import { UploadSimpleIcon } from '@phosphor-icons/react';
import { type ChangeEvent, useRef } from 'react';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { toast } from '../../ui/toasts';

function readAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}

export interface ImageUploadButtonProps {
  label: string;
  /** What the file chooser offers. */
  accept: string;
  /** The media types that are taken. */
  types: readonly string[];
  /** Said of any other file. */
  refusal: { title: string; description?: string };
  success: string;
  onUpload(dataUrl: string): void;
}

/** Lets the user choose an image, which becomes part of the document. */
export function ImageUploadButton({
  label,
  accept,
  types,
  refusal: { title, ...refusal },
  success,
  onUpload,
}: ImageUploadButtonProps) {
  const { t } = useI18n();
  const inputRef = useRef<HTMLInputElement>(null);
  const upload = async ({ target }: ChangeEvent<HTMLInputElement>) => {
    const file = target.files?.[0];
    // The same file can be chosen again.
    target.value = '';
    if (!file) return;
    if (!types.includes(file.type)) {
      toast.error(title, refusal);
      return;
    }
    try {
      onUpload(await readAsDataUrl(file));
      toast.success(success);
    } catch {
      toast.error(t('common.errors.failedToUploadImage'), {
        description: t('common.errors.fileReadError'),
      });
    }
  };
  return (
    <>
      <input ref={inputRef} type="file" accept={accept} hidden onChange={upload} />
      <Button icon={<UploadSimpleIcon size={16} />} onClick={() => inputRef.current?.click()}>
        {label}
      </Button>
    </>
  );
}
