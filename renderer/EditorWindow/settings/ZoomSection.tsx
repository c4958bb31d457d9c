/*
 * Shows the mode and level of the selected zoom, and below them the settings that all zooms share.
 * The first group reads the timeline and sends its edits through the zoom commands, while the
 * second works on the appearance store directly.
 */
import { useI18n } from '../../locales/i18n';
import { pickFields } from '../../project/pickFields';
import { ZOOM_DEPTHS, type ZoomDepth, type ZoomMode } from '../../project/types';
import { SegmentedControl } from '../../ui/SegmentedControl';
import {
  useAppearanceState,
  useEditorStores,
  useTimelineState,
} from '../document/EditorStoresProvider';
import { useEditingController } from '../editor/EditorProvider';
import { zoomDepthLabel } from '../timeline/items/blockTexts';
import { AppearanceSwitch } from './appearanceFields';
import { SettingsSection } from './SettingsSection';
import { useStoredPreferences } from './storedPreferences';

/**
 * What a reset takes from the stored preferences. Classic mode isn't among them, because the reset
 * turns it off whatever was stored.
 */
const CAMERA_FIELDS = [
  'cameraSpringStiffnessMultiplier',
  'cameraSpringDampingMultiplier',
  'cameraSpringMassMultiplier',
] as const;

/**
 * The level passes through the control as a string: a depth of 2 goes in as "2", and Number makes
 * it 2 again. The options come from ZOOM_DEPTHS alone, which is what makes the cast to ZoomDepth
 * hold.
 */
function SelectedZoom() {
  const { t } = useI18n();
  const { zoomCommands } = useEditingController();
  const zoom = useTimelineState(({ zoomRegions, selectedZoomId }) =>
    zoomRegions.find(({ id }) => id === selectedZoomId),
  );
  // Without a selected zoom, or with an id that matches none, only the shared settings are left.
  if (!zoom) return null;
  // A zoom without a mode counts as 'auto' in both the control and the description, but nothing is
  // written to it.
  const mode = zoom.mode ?? 'auto';
  const title = t('settings.sections.zoom');
  return (
    <SettingsSection title={title} badge={zoomDepthLabel(zoom.depth)}>
      <SegmentedControl<ZoomMode>
        label={title}
        value={mode}
        onChange={zoomCommands.handleZoomModeChange}
        options={[
          { value: 'auto', label: t('settings.zoom.modeAuto') },
          { value: 'manual', label: t('settings.zoom.modeManual') },
        ]}
      />
      <p className="text-sm text-pretty text-muted">
        {mode === 'manual'
          ? t('settings.zoom.modeManualDescription')
          : t('settings.zoom.modeAutoDescription')}
      </p>
      <SegmentedControl
        label={t('settings.zoom.level')}
        value={String(zoom.depth)}
        onChange={(depth) => zoomCommands.handleZoomDepthChange(Number(depth) as ZoomDepth)}
        options={ZOOM_DEPTHS.map((depth) => ({
          value: String(depth),
          label: zoomDepthLabel(depth),
        }))}
      />
    </SettingsSection>
  );
}

/** The selected zoom, and how the camera moves in all of them. */
export function ZoomSection() {
  const { t } = useI18n();
  const { appearance } = useEditorStores();
  // Needed for the reset alone.
  const stored = useStoredPreferences();
  const isClassic = useAppearanceState((state) => state.zoomClassicMode);
  return (
    <>
      <SelectedZoom />
      <SettingsSection
        title={t('settings.zoom.globalSettings')}
        onReset={() =>
          appearance.setState({ ...pickFields(stored, CAMERA_FIELDS), zoomClassicMode: false })
        }
      >
        <AppearanceSwitch field="zoomClassicMode" label={t('settings.effects.classicZoom')} />
        {!isClassic && (
          <p className="text-sm text-faint">{t('settings.effects.motionPresetsZoomHint')}</p>
        )}
      </SettingsSection>
    </>
  );
}
