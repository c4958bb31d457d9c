/*
 * Edits one annotation: its type, the settings that suit the type, and its deletion. The `kinds`
 * table drives the panel, as the annotation's type picks the controls from it, and each option of
 * the type switch takes its icon and name from it. The panel keeps no state; edits leave through
 * the annotation commands with the annotation's id, and the result comes back in the prop.
 */
import {
  ArrowUpRightIcon,
  DropIcon,
  type Icon,
  ImageIcon,
  TextTIcon,
  TrashIcon,
} from '@phosphor-icons/react';
import type { ComponentType } from 'react';
import { type MessageKeyUnder, useI18n } from '../../../locales/i18n';
import { ANNOTATION_TYPES, type AnnotationType } from '../../../project/types';
import { Button } from '../../../ui/Button';
import { ScrollArea } from '../../../ui/ScrollArea';
import { SegmentedControl } from '../../../ui/SegmentedControl';
import { isTextField } from '../../document/textFields';
import { useEditingController } from '../../editor/EditorProvider';
import { SettingsSection } from '../SettingsSection';
import { useDeletion } from '../useDeletion';
import type { AnnotationControlsProps } from './AnnotationControlsProps';
import { ArrowControls } from './ArrowControls';
import { BlurControls } from './BlurControls';
import { ImageControls } from './ImageControls';
import { TextControls } from './TextControls';

interface AnnotationKind {
  icon: Icon;
  /**
   * A message key and not the text itself. It can differ from the type: 'figure' goes by the name
   * 'arrow'.
   */
  name: MessageKeyUnder<'editor.annotations'>;
  /**
   * Gets the annotation and nothing else, so the controls fetch the commands themselves.
   */
  Controls: ComponentType<AnnotationControlsProps>;
}

/**
 * The Record demands an entry for each type, so a new type without one doesn't compile, and the
 * lookups below need no fallback.
 */
const kinds: Record<AnnotationType, AnnotationKind> = {
  text: { icon: TextTIcon, name: 'text', Controls: TextControls },
  image: { icon: ImageIcon, name: 'image', Controls: ImageControls },
  figure: { icon: ArrowUpRightIcon, name: 'arrow', Controls: ArrowControls },
  blur: { icon: DropIcon, name: 'blur', Controls: BlurControls },
};

/** The selected annotation. It is moved and resized in the preview. */
export function AnnotationPanel({ annotation }: AnnotationControlsProps) {
  const { t } = useI18n();
  const { annotationCommands, playback } = useEditingController();
  const deleteThenLeave = useDeletion();
  // The parameter's type admits only keys under this prefix, so a misspelt key is an error at
  // compile time.
  const say = (key: MessageKeyUnder<'editor.annotations'>) => t(`editor.annotations.${key}`);
  // Another type brings another component here. The wrapper around it is keyed by the type as
  // well, so the entrance animation runs again on each switch.
  const { Controls } = kinds[annotation.type];
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only listens to the fields within
    <div
      className="flex h-full flex-col"
      // Typing pauses the film. If the film played on, the annotation would leave the screen, this
      // panel would close, and the next letters would act as shortcuts.
      onFocus={({ target }) => isTextField(target) && playback.pauseAtPlayhead()}
    >
      <ScrollArea className="grow">
        <SettingsSection title={say('settings')} badge={say('active')}>
          <SegmentedControl<AnnotationType>
            label={say('settings')}
            value={annotation.type}
            onChange={(next) => annotationCommands.handleAnnotationTypeChange(annotation.id, next)}
            options={ANNOTATION_TYPES.map((value) => {
              // Renamed with a capital, because JSX takes a lower-case tag for an HTML element.
              const { icon: KindIcon, name } = kinds[value];
              const label = (
                <>
                  <KindIcon size={18} />
                  {say(name)}
                </>
              );
              return { value, label };
            })}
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
