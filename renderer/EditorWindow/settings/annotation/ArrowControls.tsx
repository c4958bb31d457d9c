/*
 * Edits the direction, stroke width and colour of an arrow. The three fields read from one
 * completed figure and write through one function, which sends the whole figure to the annotation
 * command.
 */
import { useI18n } from '../../../locales/i18n';
import { DEFAULT_FIGURE_DATA } from '../../../project/annotationDefaults';
import { ARROW_DIRECTIONS, type ArrowDirection, type FigureData } from '../../../project/types';
import { ArrowIcon } from '../../../scene/annotations/ArrowIcon';
import { ColorField } from '../../../ui/ColorPicker';
import { SliderField } from '../../../ui/SliderField';
import { useEditingController } from '../../editor/EditorProvider';
import { ChoiceTiles } from '../ChoiceTiles';
import { annotationSwatches } from '../colorSwatches';
import { LabelledRow } from '../LabelledRow';
import { SettingsBlock } from '../SettingsSection';
import type { AnnotationControlsProps } from './AnnotationControlsProps';

export function ArrowControls({ annotation }: AnnotationControlsProps) {
  const { t } = useI18n();
  const { handleAnnotationFigureDataChange } = useEditingController().annotationCommands;
  // Fills in what the annotation lacks. Spreading undefined adds nothing, so an annotation without
  // figure data shows the defaults alone.
  const figure = { ...DEFAULT_FIGURE_DATA, ...annotation.figureData };
  // The changes are spread last so that they win. Moving the width from 4 to 6 sends `strokeWidth:
  // 6` with the direction and colour as shown. The first edit therefore stores the defaults of the
  // other fields too, and a field left out of `figure` would be missing from what is sent.
  const change = (changes: Partial<FigureData>) =>
    handleAnnotationFigureDataChange(annotation.id, { ...figure, ...changes });
  const title = t('editor.annotations.arrowDirection');
  // Used twice, as the visible label of the row and as the label of the field in it.
  const colorLabel = t('editor.annotations.arrowColor');
  return (
    <>
      <SettingsBlock title={title}>
        <ChoiceTiles<ArrowDirection>
          label={title}
          value={figure.arrowDirection}
          onChange={(arrowDirection) => change({ arrowDirection })}
          options={ARROW_DIRECTIONS.map((direction) => ({
            value: direction,
            name: t('editor.annotations.arrowDirectionOption', {
              direction: t(`editor.annotations.directions.${direction}`),
            }),
            picture: <ArrowIcon direction={direction} className="size-9" />,
          }))}
        />
      </SettingsBlock>
      <SliderField
        label={t('editor.annotations.strokeWidth', {
          width: figure.strokeWidth,
        })}
        value={figure.strokeWidth}
        min={1}
        max={6}
        formatValue={() => ''}
        onChange={(strokeWidth) => change({ strokeWidth })}
      />
      <LabelledRow label={colorLabel}>
        <ColorField
          label={colorLabel}
          value={figure.color}
          onChange={(color) => change({ color })}
          swatches={annotationSwatches}
          className="w-full"
        />
      </LabelledRow>
    </>
  );
}
