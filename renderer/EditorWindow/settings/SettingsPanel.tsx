/*
 * Draws the settings of one section, with a delete button below them if the section is about a
 * selected region. The section prop chooses both the component and the deletion, while the id to
 * delete comes from the timeline's selection. SettingsPanel keeps the preferences and the removed
 * frame in its own state and passes them down through a context, so they outlive a change of
 * section. ChangingSection holds the old and the new section side by side until the old one has
 * faded.
 */
import { TrashIcon } from '@phosphor-icons/react';
import { type ComponentType, useState } from 'react';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { classNames } from '../../ui/classNames';
import { ScrollArea } from '../../ui/ScrollArea';
import { useEditorStores, useTimelineState } from '../document/EditorStoresProvider';
import { loadEditorPreferences } from '../document/editorPreferences';
import type { EditorSection } from '../document/editorUiStore';
import { readPreferences } from '../document/rememberPreferences';
import { useEditingController } from '../editor/EditorProvider';
import { AudioSection } from './AudioSection';
import { AnnotationPanel } from './annotation/AnnotationPanel';
import { ClipSection } from './ClipSection';
import { CursorSection } from './CursorSection';
import { CaptionEditSection } from './captions/CaptionEditSection';
import { CaptionsSection } from './captions/CaptionsSection';
import { GeneralSettingsSection } from './GeneralSettingsSection';
import { SceneSection } from './scene/SceneSection';
import { type RemovedFrame, StoredPreferencesContext } from './storedPreferences';
import { useDeletion } from './useDeletion';
import { WebcamSection } from './webcam/WebcamSection';
import { ZoomSection } from './ZoomSection';

/** Whatever isn't here shows the scene. */
const sections: Partial<Record<EditorSection, ComponentType>> = {
  cursor: CursorSection,
  webcam: WebcamSection,
  captions: CaptionsSection,
  settings: GeneralSettingsSection,
  zoom: ZoomSection,
  clip: ClipSection,
  audio: AudioSection,
  caption: CaptionEditSection,
};

interface Deletion {
  /**
   * Null while nothing of this kind is selected, and then no button is drawn.
   */
  id: string | null;
  label: string;
  remove(id: string): void;
}

/** Deletes what the section is about. */
function DeleteButton({ section }: { section: EditorSection }) {
  const { t } = useI18n();
  const { clipCommands, zoomCommands, audioCommands } = useEditingController();
  const deleteThenLeave = useDeletion();
  const clipId = useTimelineState((state) => state.selectedClipId);
  const zoomId = useTimelineState((state) => state.selectedZoomId);
  const audioId = useTimelineState((state) => state.selectedAudioId);
  const deletions: Partial<Record<EditorSection, Deletion>> = {
    clip: {
      id: clipId,
      label: t('settings.clip.delete'),
      remove: clipCommands.handleClipDelete,
    },
    zoom: {
      id: zoomId,
      label: t('settings.zoom.deleteZoom'),
      remove: zoomCommands.handleZoomDelete,
    },
    audio: {
      id: audioId,
      label: t('settings.audio.deleteRegion'),
      remove: audioCommands.handleAudioDelete,
    },
  };
  const deletion = deletions[section];
  // Covers two cases: a section such as 'cursor' has no entry at all, and an entry without a
  // selected region has a null id.
  if (!deletion?.id) return null;
  // The command is called without the object it came from, so it must not rely on `this`.
  const { id, label, remove } = deletion;
  return (
    <footer className="border-t border-line p-3">
      <Button
        variant="danger"
        icon={<TrashIcon size={16} />}
        className="w-full"
        onClick={() => deleteThenLeave(() => remove(id))}
      >
        {label}
      </Button>
    </footer>
  );
}

/**
 * The old section fades out before the new one is seen. The new one is there at once, because it may
 * take the focus for what is typed next.
 */
function ChangingSection({ section }: { section: EditorSection }) {
  // The three values change together. `isFirst` holds until the first change of section, and
  // spares the section that opens the panel the 180 ms delay.
  const [{ shown, leaving, isFirst }, change] = useState({
    shown: section,
    leaving: null as EditorSection | null,
    isFirst: true,
  });
  // Setting state while rendering makes React render again at once, and the condition ends that,
  // since `shown` then equals `section`. From 'cursor' to 'zoom' the state becomes shown 'zoom',
  // leaving 'cursor'. If 'clip' follows before the fade is over, 'zoom' becomes the leaving one
  // and 'cursor' is dropped at once.
  if (shown !== section) change({ shown: section, leaving: shown, isFirst: false });
  return (
    <div className="relative grow">
      {[leaving, shown].map((id) => {
        if (!id) return null;
        const Section = sections[id] ?? SceneSection;
        // `leaving` and `shown` are never the same section, so the keys are unique and just one of
        // the two is inert.
        const isLeaving = id === leaving;
        return (
          <div
            // Each section starts at its top.
            key={id}
            inert={isLeaving}
            aria-hidden={isLeaving}
            onAnimationEnd={({ target, currentTarget }) => {
              // Ends of animations bubble up from inside the section, so only the wrapper's own
              // may finish the fade.
              if (isLeaving && target === currentTarget) {
                change({ shown, leaving: null, isFirst: false });
              }
            }}
            className={classNames(
              'absolute inset-0 flex flex-col',
              isLeaving ? 'animate-section-out' : 'animate-section-in',
              !isLeaving &&
                !isFirst &&
                'motion-safe:[animation-delay:180ms] [animation-fill-mode:backwards]',
            )}
          >
            <ScrollArea className="grow">
              <Section />
            </ScrollArea>
          </div>
        );
      })}
    </div>
  );
}

/**
 * The settings of what the editor is busy with; a selected annotation takes the whole panel. Each
 * document needs a panel of its own, which remembers the look that the document came with.
 */
export function SettingsPanel({ section }: { section: EditorSection }) {
  const annotation = useTimelineState(({ annotationRegions, selectedAnnotationId }) =>
    annotationRegions.find(({ id }) => id === selectedAnnotationId),
  );
  const stores = useEditorStores();
  // The function runs once for each mount, so later edits to the document don't alter these
  // values. Where both sources have a field, the document's wins.
  const [preferences, setPreferences] = useState(() => ({
    ...loadEditorPreferences(),
    // The look of a document that was just opened is stored a moment later.
    ...readPreferences(stores),
  }));
  const [removedFrame, setRemovedFrame] = useState<RemovedFrame | null>(null);
  // This return has to stay below the hooks, because React needs the same hooks on each render.
  // The key gives another annotation a fresh panel.
  if (annotation) return <AnnotationPanel key={annotation.id} annotation={annotation} />;
  return (
    <StoredPreferencesContext
      value={{ preferences, setPreferences, removedFrame, setRemovedFrame }}
    >
      <div className="flex h-full flex-col">
        <ChangingSection section={section} />
        <DeleteButton section={section} />
      </div>
    </StoredPreferencesContext>
  );
}
