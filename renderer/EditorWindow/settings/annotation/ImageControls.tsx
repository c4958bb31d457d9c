import { UploadSimpleIcon } from '@phosphor-icons/react';
import { type ChangeEvent, useRef } from 'react';
import { useI18n } from '../../../locales/i18n';
import { Button } from '../../../ui/Button';
import { toast } from '../../../ui/toasts';
import { useEditingController } from '../../editing/EditorProvider';
import { readFileAsDataUrl } from '../readFileAsDataUrl';
import type { AnnotationControlsProps } from './AnnotationPanel';

const IMAGE_TYPES = ['image/jpeg', 'image/jpg', 'image/png', 'image/gif', 'image/webp'];

export function ImageControls({ annotation }: AnnotationControlsProps) {
  const { t } = useI18n();
  const { handleAnnotationContentChange } = useEditingController().annotationCommands;
  const inputRef = useRef<HTMLInputElement>(null);

  const handleAnnotationImageUpload = async ({ target }: ChangeEvent<HTMLInputElement>) => {
    const file = target.files?.[0];
    // The same file can be chosen again.
    target.value = '';
    if (!file) return;
    if (!IMAGE_TYPES.includes(file.type)) {
      toast.error(
        t(
          'editor.annotations.imageUploadError',
          'Please upload a JPG, PNG, GIF, or WebP image file.',
        ),
      );
      return;
    }
    try {
      handleAnnotationContentChange(annotation.id, await readFileAsDataUrl(file));
      toast.success(t('editor.annotations.imageUploadSuccess', 'Image uploaded successfully!'));
    } catch {
      toast.error(t('common.errors.failedToUploadImage', 'Failed to upload image'), {
        description: t('common.errors.fileReadError', 'There was an error reading the file.'),
      });
    }
  };
  return (
    <>
      <input
        ref={inputRef}
        type="file"
        accept=".jpg,.jpeg,.png,.gif,.webp,image/*"
        hidden
        onChange={handleAnnotationImageUpload}
      />
      <Button icon={<UploadSimpleIcon size={16} />} onClick={() => inputRef.current?.click()}>
        {t('editor.annotations.uploadImage', 'Upload Image')}
      </Button>
      {annotation.content.startsWith('data:image') && (
        <img
          src={annotation.content}
          alt="Uploaded annotation"
          className="checkerboard max-h-60 w-full rounded-control object-contain"
        />
      )}
      <p className="text-center text-sm text-faint">
        {t('editor.annotations.supportedFormats', 'Supported formats: JPG, PNG, GIF, WebP')}
      </p>
    </>
  );
}
