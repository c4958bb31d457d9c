/*
 * Shows the editor for the selected caption, or a hint to select one on the timeline. The store
 * keeps just the selected id, so the caption is looked up at each render, and an id that no longer
 * matches leads to the hint.
 */
import { useI18n } from '../../../locales/i18n';
import { useTimelineState } from '../../document/EditorStoresProvider';
import { SettingsSection } from '../SettingsSection';
import { CaptionCueEditor } from './CaptionCueEditor';

/** The selected caption. */
export function CaptionEditSection() {
  const { t } = useI18n();
  const cues = useTimelineState((state) => state.autoCaptions);
  const selectedId = useTimelineState((state) => state.selectedCaptionId);
  // Without a match this is -1, and `cues[-1]` is undefined. For the last caption, `index + 1` is
  // past the end, so there is no next id and merging is disabled.
  const index = cues.findIndex(({ id }) => id === selectedId);
  const cue = cues[index];
  return (
    <SettingsSection title={t('settings.sections.caption')}>
      {cue ? (
        <CaptionCueEditor cue={cue} nextId={cues[index + 1]?.id} />
      ) : (
        <p className="rounded-control border border-dashed border-line-strong px-4 py-5 text-center text-sm text-faint">
          {t('settings.captions.selectOnTimeline')}
        </p>
      )}
    </SettingsSection>
  );
}
