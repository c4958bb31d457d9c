import { useI18n } from '../../../locales/i18n';
import { useEditingController } from '../../editor/EditorProvider';
import { ImageUploadButton } from '../ImageUploadButton';
import type { AnnotationControlsProps } from './AnnotationControlsProps';

const IMAGE_TYPES = ['image/jpeg', 'image/jpg', 'image/png', 'image/gif', 'image/webp'];

function readAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}

export function ImageControls({ annotation }: AnnotationControlsProps) {
  const { t } = useI18n();
  const { handleAnnotationContentChange } = useEditingController().annotationCommands;
  return (
    <>
      <ImageUploadButton
        label={t('editor.annotations.uploadImage')}
        accept=".jpg,.jpeg,.png,.gif,.webp,image/*"
        types={IMAGE_TYPES}
        refusal={{
          title: t('editor.annotations.imageUploadError'),
        }}
        success={t('editor.annotations.imageUploadSuccess')}
        onUpload={async (file) =>
          handleAnnotationContentChange(annotation.id, await readAsDataUrl(file))
        }
      />
      {annotation.content.startsWith('data:image') && (
        <img
          src={annotation.content}
          alt={t('editor.annotations.uploadedImage')}
          className="checkerboard max-h-60 w-full rounded-control object-contain"
        />
      )}
      <p className="text-center text-sm text-faint">{t('editor.annotations.supportedFormats')}</p>
    </>
  );
}
