/*
 * Edits the strength and the solid colour of a blur, each through a command of its own.
 */
import { useI18n } from '../../../locales/i18n';
import { DEFAULT_BLUR_INTENSITY } from '../../../project/annotationDefaults';
import { SliderField } from '../../../ui/SliderField';
import { useEditingController } from '../../editor/EditorProvider';
import { SwatchRow } from '../SwatchRow';
import type { AnnotationControlsProps } from './AnnotationControlsProps';

/**
 * Upper case, as SwatchRow expects. The naming of the swatches compares with it and calls any
 * other colour white, so a third swatch would need a name of its own.
 */
const BLACK = '#000000';

export function BlurControls({ annotation }: AnnotationControlsProps) {
  const { t } = useI18n();
  const { annotationCommands } = useEditingController();
  const { id, blurIntensity, blurColor } = annotation;
  const changeColor = (color: string) =>
    annotationCommands.handleAnnotationBlurColorChange(id, color);
  // Only a missing strength takes the default; a stored 0 would be kept.
  const strength = blurIntensity ?? DEFAULT_BLUR_INTENSITY;
  // A missing, empty or 'transparent' colour all reach SwatchRow as "", which marks its swatch for
  // none. Passed on as it is, 'transparent' would count as a custom colour.
  const isClear = !blurColor || blurColor === 'transparent';
  return (
    <>
      <SliderField
        label={t('editor.annotations.blurStrength', { strength })}
        formatValue={() => ''}
        value={strength}
        min={1}
        onChange={(value) => annotationCommands.handleAnnotationBlurIntensityChange(id, value)}
      />
      <SwatchRow
        label={t('editor.annotations.solidColor')}
        colors={[BLACK, '#FFFFFF']}
        value={isClear ? '' : blurColor}
        onChange={changeColor}
        nameColor={(color) =>
          t(color === BLACK ? 'editor.annotations.black' : 'editor.annotations.white')
        }
        pickerName={t('editor.annotations.customColor')}
        none={{ name: t('editor.annotations.none'), onChoose: () => changeColor('') }}
      />
    </>
  );
}
