import { useI18n } from '../../../locales/i18n';
import { useEditingController } from '../../editor/EditorProvider';
import { ImageUploadButton } from '../ImageUploadButton';
import type { AnnotationControlsProps } from './AnnotationControlsProps';

const IMAGE_TYPES = ['image/jpeg', 'image/jpg', 'image/png', 'image/gif', 'image/webp'];

export function ImageControls({ annotation }: AnnotationControlsProps) {
  const { t } = useI18n();
  const { handleAnnotationContentChange } = useEditingController().annotationCommands;
  return (
    <>
      <ImageUploadButton
        label={t('editor.annotations.uploadImage', 'Upload Image')}
        accept=".jpg,.jpeg,.png,.gif,.webp,image/*"
        types={IMAGE_TYPES}
        refusal={{
          title: t(
            'editor.annotations.imageUploadError',
            'Please upload a JPG, PNG, GIF, or WebP image file.',
          ),
        }}
        success={t('editor.annotations.imageUploadSuccess', 'Image uploaded successfully!')}
        onUpload={(image) => handleAnnotationContentChange(annotation.id, image)}
      />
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
