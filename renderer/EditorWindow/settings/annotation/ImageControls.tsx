/*
 * Lets the user upload a picture into an annotation and shows the one it holds. A chosen file is
 * shrunk, read into a data URL and stored as the annotation's content, so the picture lives inside
 * that string and not behind a path. The preview appears for content that starts with
 * "data:image"; other content shows no picture.
 */
import { useI18n } from '../../../locales/i18n';
import { shrinkPicture } from '../../../scene/media/shrinkPicture';
import { useEditingController } from '../../editor/EditorProvider';
import { ImageUploadButton } from '../ImageUploadButton';
import type { AnnotationControlsProps } from './AnnotationControlsProps';

const EXTENSIONS = ['jpg', 'jpeg', 'png', 'gif', 'webp'];

/**
 * Wraps the event-driven FileReader in a promise, so that the upload can await it. A failed read
 * rejects with the reader's own error, and then the annotation's content isn't touched.
 */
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
        extensions={EXTENSIONS}
        refusal={{
          title: t('editor.annotations.imageUploadError'),
        }}
        success={t('editor.annotations.imageUploadSuccess')}
        onUpload={async (image) =>
          handleAnnotationContentChange(
            annotation.id,
            await readAsDataUrl(await shrinkPicture(image)),
          )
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
