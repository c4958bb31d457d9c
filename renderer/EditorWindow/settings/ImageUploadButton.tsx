import { PlusIcon } from '@phosphor-icons/react';
import { findBridge } from '../../../bridge/page';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { toast } from '../../ui/toasts';
import { useProjectController } from '../editor/EditorProvider';

interface ImageUploadButtonProps {
  label: string;
  /** The extensions of the accepted files, in small letters. */
  extensions: readonly string[];
  /** The message for any other file. */
  refusal: { title: string; description?: string };
  success: string;
  /** Rejects when the image can't be taken. */
  onUpload(image: Blob): Promise<void>;
}

/** Lets the user choose an image. */
export function ImageUploadButton({
  label,
  extensions,
  refusal: { title, ...refusal },
  success,
  onUpload,
}: ImageUploadButtonProps) {
  const { t } = useI18n();
  const { status } = useProjectController();
  const upload = async () => {
    const bridge = findBridge();
    const { documentId } = status;
    try {
      const picked = await bridge.openImagePicker?.({ title: label, extensions });
      if (!picked || ('canceled' in picked && picked.canceled)) return;
      if (!picked.success) throw new Error(picked.error);
      const extension = picked.path.split('.').at(-1)!.toLowerCase();
      if (!extensions.includes(extension)) {
        toast.error(title, refusal);
        return;
      }
      const read = await bridge.readLocalFile?.(picked.path);
      if (!read?.success) throw new Error(read?.error);
      // Another document may have been opened while the user was choosing.
      if (documentId !== status.documentId) return;
      const type = `image/${extension === 'jpg' ? 'jpeg' : extension}`;
      await onUpload(new Blob([new Uint8Array(read.data)], { type }));
      toast.success(success);
    } catch (error) {
      console.error('The image could not be taken:', error);
      toast.error(t('common.errors.failedToUploadImage'), {
        description: t('common.errors.fileReadError'),
      });
    }
  };
  return (
    <Button icon={<PlusIcon size={16} />} onClick={upload}>
      {label}
    </Button>
  );
}
