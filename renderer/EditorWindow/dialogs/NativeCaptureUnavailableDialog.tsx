import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { useEditorStores, useEditorUiState } from '../document/EditorStoresProvider';

/** Says why the opened recording has no cursor of its own. */
export function NativeCaptureUnavailableDialog() {
  const { t } = useI18n();
  const { setNativeCaptureUnavailableModalOpen: setOpen } = useEditorStores().ui.getState();
  const open = useEditorUiState((state) => state.nativeCaptureUnavailableModalOpen);
  return (
    <Dialog
      open={open}
      onOpenChange={setOpen}
      title={t(
        'editor.nativeCaptureUnavailable.title',
        'Nothing’s broken, but we won’t be able to render an animated cursor overlay.',
      )}
      description={t(
        'editor.nativeCaptureUnavailable.description',
        'Your device does not support native capture. This could be for a variety of reasons we haven’t figured out yet. This doesn’t break Quillary, but it does make cursor smoothing impossible.',
      )}
      footer={
        <Button variant="primary" onClick={() => setOpen(false)}>
          {t('editor.nativeCaptureUnavailable.confirm', 'Okay')}
        </Button>
      }
    />
  );
}
