import { ArrowUpRightIcon, DropIcon, ImageIcon, TextTIcon, TrashIcon } from '@phosphor-icons/react';
import type { ComponentType, ReactNode } from 'react';
import { type MessageKeyUnder, useI18n } from '../../../locales/i18n';
import type { AnnotationType } from '../../../project/types';
import { Button } from '../../../ui/Button';
import { ScrollArea } from '../../../ui/ScrollArea';
import { SegmentedControl } from '../../../ui/SegmentedControl';
import { useEditingController } from '../../editor/EditorProvider';
import { SettingsSection } from '../SettingsSection';
import { useDeletion } from '../useDeletion';
import type { AnnotationControlsProps } from './AnnotationControlsProps';
import { ArrowControls } from './ArrowControls';
import { BlurControls } from './BlurControls';
import { ImageControls } from './ImageControls';
import { TextControls } from './TextControls';

const controls: Record<AnnotationType, ComponentType<AnnotationControlsProps>> = {
  text: TextControls,
  image: ImageControls,
  figure: ArrowControls,
  blur: BlurControls,
};

/** The selected annotation. It is moved and resized in the preview. */
export function AnnotationPanel({ annotation }: AnnotationControlsProps) {
  const { t } = useI18n();
  const { annotationCommands } = useEditingController();
  const deleteThenLeave = useDeletion();
  const say = (key: MessageKeyUnder<'editor.annotations'>) => t(`editor.annotations.${key}`);
  const type = (icon: ReactNode, text: string) => (
    <>
      {icon}
      {text}
    </>
  );
  const Controls = controls[annotation.type];
  return (
    <div className="flex h-full flex-col">
      <ScrollArea className="grow">
        <SettingsSection title={say('settings')} badge={say('active')}>
          <SegmentedControl<AnnotationType>
            label={say('settings')}
            value={annotation.type}
            onChange={(next) => annotationCommands.handleAnnotationTypeChange(annotation.id, next)}
            options={[
              { value: 'text', label: type(<TextTIcon size={18} />, say('text')) },
              { value: 'image', label: type(<ImageIcon size={18} />, say('image')) },
              {
                value: 'figure',
                label: type(<ArrowUpRightIcon size={18} />, say('arrow')),
              },
              { value: 'blur', label: type(<DropIcon size={18} />, say('blur')) },
            ]}
          />
          <div key={annotation.type} className="flex animate-section-in flex-col gap-3 pt-2">
            <Controls annotation={annotation} />
          </div>
        </SettingsSection>
        <SettingsSection title={say('shortcutsAndTips')}>
          <ul className="flex flex-col gap-1.5 text-sm text-pretty text-muted">
            <li>{say('tipSelectAnnotation')}</li>
            <li>{say('tipCycleForward')}</li>
            <li>{say('tipCycleBackward')}</li>
          </ul>
        </SettingsSection>
      </ScrollArea>
      <footer className="border-t border-line p-3">
        <Button
          variant="danger"
          icon={<TrashIcon size={16} />}
          className="w-full"
          onClick={() =>
            deleteThenLeave(() => annotationCommands.handleAnnotationDelete(annotation.id))
          }
        >
          {say('deleteAnnotation')}
        </Button>
      </footer>
    </div>
  );
}
