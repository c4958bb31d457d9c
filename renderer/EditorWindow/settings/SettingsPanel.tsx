import { TrashIcon } from '@phosphor-icons/react';
import { type ComponentType, useState } from 'react';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { ScrollArea } from '../../ui/ScrollArea';
import { useEditorUiState, useTimelineState } from '../document/EditorStoresProvider';
import { loadEditorPreferences } from '../document/editorPreferences';
import type { EditorSection } from '../document/editorUiStore';
import { useEditingController } from '../editing/EditorProvider';
import { AudioSection } from './AudioSection';
import { AnnotationPanel } from './annotation/AnnotationPanel';
import { ClipSection } from './ClipSection';
import { CursorSection } from './CursorSection';
import { CaptionEditSection } from './captions/CaptionEditSection';
import { CaptionsSection } from './captions/CaptionsSection';
import { GeneralSettingsSection } from './GeneralSettingsSection';
import { SceneSection } from './scene/SceneSection';
import { StoredPreferencesContext } from './storedPreferences';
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

/** Deletes what the section is about. */
function DeleteButton({ section }: { section: EditorSection }) {
  const { t } = useI18n();
  const { clipCommands, zoomCommands, audioCommands } = useEditingController();
  const clipId = useTimelineState((state) => state.selectedClipId);
  const zoomId = useTimelineState((state) => state.selectedZoomId);
  const audioId = useTimelineState((state) => state.selectedAudioId);
  const deletions: Partial<Record<EditorSection, [string | null, string, (id: string) => void]>> = {
    clip: [clipId, t('settings.clip.delete', 'Delete Clip'), clipCommands.handleClipDelete],
    zoom: [zoomId, t('settings.zoom.deleteZoom', 'Delete Zoom'), zoomCommands.handleZoomDelete],
    audio: [
      audioId,
      t('settings.audio.deleteRegion', 'Delete Audio'),
      audioCommands.handleAudioDelete,
    ],
  };
  const [id, label, remove] = deletions[section] ?? [null];
  if (!id) return null;
  return (
    <footer className="border-t border-line p-3">
      <Button
        variant="danger"
        icon={<TrashIcon size={16} />}
        className="w-full"
        onClick={() => remove?.(id)}
      >
        {label}
      </Button>
    </footer>
  );
}

/** The settings of what the editor is busy with; a selected annotation takes the whole panel. */
export function SettingsPanel() {
  const annotation = useTimelineState(({ annotationRegions, selectedAnnotationId }) =>
    annotationRegions.find(({ id }) => id === selectedAnnotationId),
  );
  const [preferences, setPreferences] = useState(loadEditorPreferences);
  const active = useEditorUiState((state) => state.activeEffectSection);
  const section = sections[active] ? active : 'scene';
  const Section = sections[section] ?? SceneSection;
  if (annotation) return <AnnotationPanel key={annotation.id} annotation={annotation} />;
  return (
    <StoredPreferencesContext value={{ preferences, setPreferences }}>
      <div className="flex h-full flex-col">
        <ScrollArea className="grow">
          <div key={section} className="animate-section-in">
            <Section />
          </div>
        </ScrollArea>
        <DeleteButton section={section} />
      </div>
    </StoredPreferencesContext>
  );
}
