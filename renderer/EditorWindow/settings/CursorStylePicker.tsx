/*
 * Offers the cursor styles as tiles and writes the chosen one to the appearance store. The tiles
 * follow the order of cursorStyles, and the look that CURSOR_STYLES holds for a style decides
 * which picture is drawn, at what size and whether inverted.
 */
import { useI18n } from '../../locales/i18n';
import { cursorPackImages, labelArrowImage } from '../../scene/cursor/cursorPackImages';
import { CURSOR_STYLES, type CursorStyleLook, cursorStyles } from '../../scene/cursor/cursorStyles';
import { classNames } from '../../ui/classNames';
import { useAppearanceState, useEditorStores } from '../document/EditorStoresProvider';
import { ChoiceTiles } from './ChoiceTiles';

/** The arrow of a style; the dot has no image of its own. */
function Arrow({ images, isInverted, previewSize }: CursorStyleLook) {
  // The dot has to be dealt with first: any value but 'label' is looked up in cursorPackImages
  // below, and the arrow found there is taken for granted, so a pack without one would throw.
  if (images === 'dot') return <Dot />;
  return (
    <img
      src={images === 'label' ? labelArrowImage.url : cursorPackImages[images].arrow!.url}
      alt=""
      width={previewSize}
      height={previewSize}
      draggable={false}
      className={classNames('max-w-none drop-shadow-sm', isInverted && 'invert')}
    />
  );
}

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
      options={cursorStyles.map((style) => ({
        value: style,
        name: t(`settings.effects.cursorStyleOptions.${style}`),
        picture: <Arrow {...CURSOR_STYLES[style]} />,
      }))}
    />
  );
}
