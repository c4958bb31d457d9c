import {
  ClosedCaptioningIcon,
  CursorIcon,
  GearSixIcon,
  type Icon,
  ImageSquareIcon,
  WebcamIcon,
} from '@phosphor-icons/react';
import type { ComponentType } from 'react';
import { useI18n } from '../../locales/i18n';
import { classNames } from '../../ui/classNames';
import { Tooltip } from '../../ui/Tooltip';
import { useEditorStores, useEditorUiState } from '../document/EditorStoresProvider';
import type { EditorSection } from '../document/editorUiStore';
import { SettingsPanel } from './SettingsPanel';

interface RailEntry {
  id: EditorSection;
  /** In English; the catalogue has it under the id. */
  label: string;
  Icon: Icon;
  /** Another panel than that of the settings. */
  Panel?: ComponentType;
}

const entries: readonly RailEntry[] = [
  { id: 'scene', label: 'Scene', Icon: ImageSquareIcon },
  { id: 'cursor', label: 'Cursor', Icon: CursorIcon },
  { id: 'webcam', label: 'Webcam', Icon: WebcamIcon },
  { id: 'captions', label: 'Captions', Icon: ClosedCaptioningIcon },
  { id: 'settings', label: 'Settings', Icon: GearSixIcon },
];

/** The section that a new window starts with may have no panel. */
const FIRST_SECTION = entries[0]!.id;
const selectionSections: readonly EditorSection[] = ['zoom', 'clip', 'audio', 'caption'];

function useShownSection(): EditorSection {
  return useEditorUiState(({ activeEffectSection: section }) =>
    selectionSections.includes(section) || entries.some(({ id }) => id === section)
      ? section
      : FIRST_SECTION,
  );
}

function RailButton({ entry, isActive }: { entry: RailEntry; isActive: boolean }) {
  const { t } = useI18n();
  const { setActiveEffectSection } = useEditorStores().ui.getState();
  const label = t(`settings.sections.${entry.id}`, entry.label);
  return (
    <Tooltip label={label} side="right">
      <button
        type="button"
        aria-label={label}
        aria-pressed={isActive}
        onClick={() => setActiveEffectSection(entry.id)}
        className={classNames(
          'relative grid size-9 place-items-center rounded-[10px] transition-[color,opacity] duration-140',
          isActive ? 'text-accent-text' : 'text-ink opacity-55 hover:opacity-100',
        )}
      >
        <entry.Icon size={20} weight={isActive ? 'fill' : 'regular'} />
      </button>
    </Tooltip>
  );
}

/** The sections of the settings, and the panel of the one that is open. */
export function SettingsRail() {
  const section = useShownSection();
  const active = entries.findIndex(({ id }) => id === section);
  const Panel = entries[active]?.Panel ?? SettingsPanel;
  return (
    <div className="flex min-w-0 shrink-0 bg-panel">
      <nav className="relative flex w-13 shrink-0 flex-col items-center gap-1 border-r border-line py-2">
        {active >= 0 && (
          <span
            aria-hidden
            className="absolute top-2 size-9 rounded-[10px] bg-accent-soft transition-transform duration-200"
            style={{ transform: `translateY(${40 * active}px)` }}
          >
            <span className="absolute top-1/2 -right-1.5 size-1 -translate-y-1/2 rounded-full bg-accent-text" />
          </span>
        )}
        {entries.map((entry) => (
          <RailButton key={entry.id} entry={entry} isActive={entry.id === section} />
        ))}
      </nav>
      <aside className="w-[clamp(280px,24vw,332px)] border-r border-line">
        <Panel />
      </aside>
    </div>
  );
}
