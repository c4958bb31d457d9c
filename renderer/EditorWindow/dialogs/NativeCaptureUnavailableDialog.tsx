/*
 * Shows a notice with a single button, opened and closed by one flag in the UI store.
 */
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { useEditorStores, useEditorUiState } from '../document/EditorStoresProvider';

/** Says why the opened recording has no cursor of its own. */
export function NativeCaptureUnavailableDialog() {
  const { t } = useI18n();
  // The same setter serves the dialog's own closing and the button. The dialog stays controlled,
  // so it disappears only once the flag in the store has changed.
  const { setNativeCaptureUnavailableModalOpen: setOpen } = useEditorStores().ui.getState();
  const open = useEditorUiState((state) => state.nativeCaptureUnavailableModalOpen);
  return (
    <Dialog
      open={open}
      onOpenChange={setOpen}
      title={t('editor.nativeCaptureUnavailable.title')}
      description={t('editor.nativeCaptureUnavailable.description')}
      footer={
        <Button variant="primary" onClick={() => setOpen(false)}>
          {t('editor.nativeCaptureUnavailable.confirm')}
        </Button>
      }
    />
  );
}
