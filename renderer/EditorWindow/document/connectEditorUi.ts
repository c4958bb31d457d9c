import { findBridge } from '../../../bridge/page';
import type { EditorStores } from './editorStores';
import type { EditorSection } from './editorUiStore';

const OPENABLE_SECTIONS: readonly unknown[] = [
  'scene',
  'cursor',
  'webcam',
  'captions',
  'settings',
  'extensions',
] satisfies EditorSection[];

/** Whether the value names a panel that announcements may open. */
export function isOpenableSection(section: unknown): section is EditorSection {
  return OPENABLE_SECTIONS.includes(section);
}

export const OPEN_EDITOR_SECTION_EVENT = 'quillary:open-editor-section';

/** Keeps the stores in step with the window while it is open; returns the way to stop. */
export function connectEditorUi({
  ui,
  timeline,
}: Pick<EditorStores, 'ui' | 'timeline'>): () => void {
  findBridge()
    .getPlatform?.()
    .then((appPlatform) => ui.setState({ appPlatform }))
    .catch(() => {});
  const openSection = (event: Event) => {
    const section = event instanceof CustomEvent ? event.detail : null;
    if (!isOpenableSection(section)) return;
    // A selected annotation keeps the panel, so it is deselected first.
    timeline.setState({ selectedAnnotationId: null });
    ui.getState().setActiveEffectSection(section);
  };
  window.addEventListener(OPEN_EDITOR_SECTION_EVENT, openSection);
  return () => window.removeEventListener(OPEN_EDITOR_SECTION_EVENT, openSection);
}
