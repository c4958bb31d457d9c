import { UploadSimpleIcon } from '@phosphor-icons/react';
import { type ChangeEvent, useRef } from 'react';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { toast } from '../../ui/toasts';

export interface ImageUploadButtonProps {
  label: string;
  /** What the file chooser offers. */
  accept: string;
  /** The media types that are taken. */
  types: readonly string[];
  /** Said of any other file. */
  refusal: { title: string; description?: string };
  success: string;
  /** Rejects when the image can't be taken. */
  onUpload(file: File): Promise<void>;
}

/** Lets the user choose an image. */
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
      await onUpload(file);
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
