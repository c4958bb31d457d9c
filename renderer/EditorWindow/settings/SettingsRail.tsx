/*
 * Draws the column of section buttons and, beside it, the panel of the open section. A button
 * writes its section to the editor's UI store, and useShownSection reads it back, with the scene
 * as the fallback. The result picks a component from `panels`, or else SettingsPanel. A selected
 * annotation overrides this: no button is marked, and SettingsPanel is used whatever the section.
 * Without a video the rail stays and the panel is empty.
 */
import {
  ArticleIcon,
  ClosedCaptioningIcon,
  CursorIcon,
  GearSixIcon,
  type Icon,
  ImageSquareIcon,
  MicrophoneStageIcon,
  PuzzlePieceIcon,
  WebcamIcon,
} from '@phosphor-icons/react';
import { type ComponentType, useState } from 'react';
import { useCloudAccount } from '../../account/CloudAccountProvider';
import { readStoredSetting } from '../../appSettings';
import { useI18n } from '../../locales/i18n';
import { type KindSection, REGION_KINDS } from '../../project/regionKinds';
import { Button } from '../../ui/Button';
import { CrashGuard } from '../../ui/CrashGuard';
import { classNames } from '../../ui/classNames';
import { Tooltip } from '../../ui/Tooltip';
import { ArticlePanel } from '../article/ArticlePanel';
import {
  useEditorStores,
  useEditorUiState,
  useProjectState,
  useTimelineState,
} from '../document/EditorStoresProvider';
import type { EditorSection } from '../document/editorUiStore';
import type { TimelineValues } from '../document/timelineStore';
import { useDocumentStatus, useEditingController } from '../editor/EditorProvider';
import { ScriptPanel } from '../script/ScriptPanel';
import { AccountPopover } from './AccountPopover';
import { ExtensionsPanel } from './ExtensionsPanel';
import { SettingsPanel } from './SettingsPanel';

/**
 * The sections that can have a button. Those of a region kind are left out, because they depend on
 * a selection.
 */
type RailSection = Exclude<EditorSection, KindSection>;

interface RailEntry {
  id: RailSection;
  Icon: Icon;
  /**
   * Names the flag in `has` that must be true for the entry to show. An entry without it is shown
   * to everybody.
   */
  needs?: 'service' | 'extensions';
}

/**
 * The order here is the order of the buttons from top to bottom.
 */
const allEntries: readonly RailEntry[] = [
  { id: 'voiceover', Icon: MicrophoneStageIcon, needs: 'service' },
  { id: 'article', Icon: ArticleIcon, needs: 'service' },
  { id: 'scene', Icon: ImageSquareIcon },
  { id: 'cursor', Icon: CursorIcon },
  { id: 'webcam', Icon: WebcamIcon },
  { id: 'captions', Icon: ClosedCaptioningIcon },
  { id: 'settings', Icon: GearSixIcon },
  { id: 'extensions', Icon: PuzzlePieceIcon, needs: 'extensions' },
];

/** Panels that do more than change settings. */
const panels: Partial<Record<EditorSection, ComponentType>> = {
  voiceover: ScriptPanel,
  article: ArticlePanel,
  extensions: ExtensionsPanel,
};

/**
 * The filtered list is new on each render, but it holds the same entry objects, so SettingsRail
 * can compare them by identity.
 */
function useRailEntries(): readonly RailEntry[] {
  const { hasService } = useCloudAccount();
  // Earlier versions had some, and their users may look for them.
  const [hasExtensions] = useState(() => readStoredSetting('quillary.extensions') !== null);
  const has = { service: hasService, extensions: hasExtensions };
  // With neither the service nor the stored setting, three of the eight entries drop out, and
  // scene, cursor, webcam, captions and settings are left.
  return allEntries.filter(({ needs }) => !needs || has[needs]);
}

/** Whether a section of what is selected has something to set. */
const isOfSelection = (shown: EditorSection, timeline: TimelineValues) =>
  Object.values(REGION_KINDS).some(
    ({ section, selection }) => section === shown && timeline[selection] !== null,
  );

/** The scene takes the place of a section that has no panel, or nothing to set any more. */
function useShownSection(entries: readonly RailEntry[]): EditorSection {
  const section = useEditorUiState((state) => state.activeEffectSection);
  const isOpen = useTimelineState((state) => isOfSelection(section, state));
  // A region's section is shown only while its selection is not null, since no rail entry stands
  // for it. A section whose button is filtered out, such as 'article' without the service, gives
  // 'scene' too. The store itself isn't changed, so the stored section shows again as soon as it
  // qualifies.
  return isOpen || entries.some(({ id }) => id === section) ? section : 'scene';
}

function RailButton({ entry, isActive }: { entry: RailEntry; isActive: boolean }) {
  const { t } = useI18n();
  // Only the setter is needed, so it is read without subscribing; whether the button is active
  // comes in as a prop.
  const { setActiveEffectSection } = useEditorStores().ui.getState();
  const { handleSelectAnnotation } = useEditingController();
  // The button holds nothing but an icon, so this text is both its tooltip and its accessible
  // name.
  const label = t(`settings.sections.${entry.id}`);
  return (
    <Tooltip label={label} side="right">
      <button
        type="button"
        aria-label={label}
        aria-pressed={isActive}
        onClick={() => {
          // A selected annotation takes the whole panel, so it is deselected first.
          handleSelectAnnotation(null);
          setActiveEffectSection(entry.id);
        }}
        className={classNames(
          'relative grid size-9 place-items-center rounded-tile transition-[color,opacity] duration-140',
          isActive ? 'text-accent-text' : 'text-muted hover:text-ink',
        )}
      >
        <entry.Icon size={20} weight={isActive ? 'fill' : 'regular'} />
      </button>
    </Tooltip>
  );
}

/** Takes the place of a panel that has crashed, while the rest of the editor goes on working. */
function CrashedPanel({ onGoOn }: { onGoOn(): void }) {
  const { t } = useI18n();
  return (
    <div role="alert" className="flex flex-col items-start gap-3 p-4">
      <p className="text-base text-pretty text-muted">{t('editor.crash.panel')}</p>
      <Button onClick={onGoOn}>{t('editor.actions.tryAgain')}</Button>
    </div>
  );
}

/** The sections of the settings, and the panel of the one that is open. */
export function SettingsRail() {
  const { hasService } = useCloudAccount();
  const entries = useRailEntries();
  const section = useShownSection(entries);
  const isOpen = useProjectState((state) => state.videoPath !== null);
  // Serves as the key of SettingsPanel, so another document mounts a new panel, which reads its
  // preferences afresh.
  const documentId = useDocumentStatus((status) => status.documentId);
  const isAnnotating = useTimelineState((state) => state.selectedAnnotationId !== null);
  // Undefined leads to SettingsPanel, the one that can show an annotation, even if the stored
  // section is 'article'.
  const Panel = isAnnotating ? undefined : panels[section];
  // The value -1 hides the highlight, and `entries[-1]` is undefined, so no button counts as
  // active. Otherwise the highlight moves 40 px for each entry, a button of 36 and a gap of 4:
  // index 2 puts it 80 px down. Changing the size or the gap of the buttons means changing that
  // factor.
  const active = isAnnotating ? -1 : entries.findIndex(({ id }) => id === section);
  return (
    <div className="flex min-w-0 shrink-0 bg-panel">
      <nav className="relative flex w-13 shrink-0 flex-col items-center gap-1 overflow-y-auto border-r border-line py-2 [scrollbar-width:none] *:shrink-0">
        {active >= 0 && (
          <span
            aria-hidden
            className="absolute top-2 size-9 rounded-tile bg-accent-soft transition-transform duration-200"
            style={{ transform: `translateY(${40 * active}px)` }}
          />
        )}
        {entries.map((entry) => (
          <RailButton key={entry.id} entry={entry} isActive={entry === entries[active]} />
        ))}
        <span className="grow" />
        {hasService && <AccountPopover />}
      </nav>
      <aside className="w-[clamp(280px,0.24*var(--window-width),332px)] border-r border-line">
        <CrashGuard content={section} renderCrash={(goOn) => <CrashedPanel onGoOn={goOn} />}>
          {isOpen && (Panel ? <Panel /> : <SettingsPanel key={documentId} section={section} />)}
        </CrashGuard>
      </aside>
    </div>
  );
}
