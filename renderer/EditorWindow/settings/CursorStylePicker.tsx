import type { CSSProperties } from 'react';
import { useI18n } from '../../locales/i18n';
import { cursorPackImages, labelArrowImage } from '../../scene/cursor/cursorPackImages';
import { useAppearanceState, useEditorStores } from '../document/EditorStoresProvider';
import { ChoiceTiles } from './ChoiceTiles';

interface CursorPreview {
  src: string;
  /** Makes up for the margins of the image. */
  size: number;
  style?: CSSProperties;
}

const arrowOf = (pack: keyof typeof cursorPackImages) => cursorPackImages[pack].arrow!.url;

const cursorStyleOptions: readonly { value: string; label: string; preview?: CursorPreview }[] = [
  { value: 'macos', label: 'macOS', preview: { src: arrowOf('macos'), size: 60 } },
  { value: 'tahoe', label: 'Tahoe', preview: { src: arrowOf('tahoe'), size: 27 } },
  {
    value: 'tahoe-inverted',
    label: 'Tahoe Inverted',
    preview: { src: arrowOf('tahoe'), size: 27, style: { filter: 'invert(1)' } },
  },
  { value: 'windows11', label: 'Windows 11', preview: { src: arrowOf('windows11'), size: 58 } },
  { value: 'dot', label: 'Dot' },
  { value: 'figma', label: 'Minimal', preview: { src: labelArrowImage.url, size: 34 } },
];

function Dot() {
  return (
    <span className="size-3.5 rounded-full border-[2.5px] border-black/80 bg-white shadow-[0_1px_4px_oklch(0_0_0/0.5)]" />
  );
}

export function CursorStylePicker() {
  const { t } = useI18n();
  const { setCursorStyle } = useEditorStores().appearance.getState();
  const cursorStyle = useAppearanceState((state) => state.cursorStyle);
  return (
    <ChoiceTiles
      label={t('settings.effects.cursorStyle')}
      value={cursorStyle}
      onChange={setCursorStyle}
      options={cursorStyleOptions.map(({ value, label, preview }) => ({
        value,
        name: label,
        picture: preview ? (
          <img
            src={preview.src}
            alt=""
            width={preview.size}
            height={preview.size}
            draggable={false}
            className="max-w-none drop-shadow-sm"
            style={preview.style}
          />
        ) : (
          <Dot />
        ),
      }))}
    />
  );
}
