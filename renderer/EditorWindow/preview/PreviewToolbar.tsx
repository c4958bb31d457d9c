/*
 * Shows the current shape of the picture with a menu to change it, and a button that opens the
 * crop editor. Both act on the editor's UI store, and the new shape comes back through the
 * subscription. A dot on the crop button tells that the picture is cropped.
 */
import { CaretDownIcon, CropIcon } from '@phosphor-icons/react';
import { useI18n } from '../../locales/i18n';
import { ASPECT_RATIO_PRESETS, isCustomAspectRatio } from '../../project/aspectRatio';
import { Button } from '../../ui/Button';
import { DropdownMenu, MenuItem } from '../../ui/DropdownMenu';
import {
  useAppearanceState,
  useEditorStores,
  useEditorUiState,
} from '../document/EditorStoresProvider';
import { isCropped } from '../document/editorUiStore';

/** The shape of the picture, above the preview. */
export function PreviewToolbar() {
  const { t } = useI18n();
  const { ui } = useEditorStores();
  const { setAspectRatio, handleOpenCropEditor } = ui.getState();
  const aspectRatio = useEditorUiState((state) => state.aspectRatio);
  // The selector returns a boolean, so a changed crop renders the toolbar only when it turns from
  // cropped to whole or back.
  const isCropVisible = useAppearanceState((state) => isCropped(state.cropRegion));
  // Used for the button and the menu, so a shape has one name in both. A custom shape appears only
  // on the button unless it is among the presets; other shapes are shown as they are stored.
  const nameShape = (shape: string) => {
    if (shape === 'native') return t('editor.toolbar.nativeShape');
    return isCustomAspectRatio(shape) ? t('editor.toolbar.customShape', { shape }) : shape;
  };
  return (
    <div className="flex h-11 shrink-0 items-center justify-center gap-1">
      <DropdownMenu
        align="center"
        trigger={
          <Button variant="ghost" size="sm" className="tabular-nums">
            {nameShape(aspectRatio)}
            <CaretDownIcon size={12} />
          </Button>
        }
      >
        {ASPECT_RATIO_PRESETS.map((preset) => (
          <MenuItem
            key={preset}
            selected={preset === aspectRatio}
            onSelect={() => setAspectRatio(preset)}
          >
            {nameShape(preset)}
          </MenuItem>
        ))}
      </DropdownMenu>
      <span className="mx-1 h-4 w-px bg-line" />
      <Button
        variant="ghost"
        size="sm"
        icon={<CropIcon size={16} />}
        onClick={() => handleOpenCropEditor()}
      >
        {t('settings.crop.title')}
        {isCropVisible && <span data-cropped className="size-1.5 rounded-full bg-accent" />}
      </Button>
    </div>
  );
}
