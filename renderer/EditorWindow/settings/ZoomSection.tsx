import { useI18n } from '../../locales/i18n';
import type { ZoomDepth, ZoomMode } from '../../projectPersistence/types';
import { SegmentedControl } from '../../ui/SegmentedControl';
import {
  useAppearanceState,
  useEditorStores,
  useTimelineState,
} from '../document/EditorStoresProvider';
import { pickFields } from '../document/lookFields';
import { useEditingController } from '../editing/EditorProvider';
import { AppearanceSwitch } from './appearanceFields';
import { SettingsSection } from './SettingsSection';
import { useStoredPreferences } from './storedPreferences';

const zoomDepthOptions: readonly { depth: ZoomDepth; label: string }[] = [
  { depth: 1, label: '1.25×' },
  { depth: 2, label: '1.5×' },
  { depth: 3, label: '1.8×' },
  { depth: 4, label: '2.2×' },
  { depth: 5, label: '3.5×' },
  { depth: 6, label: '5×' },
];

const MOTION_FIELDS = [
  'cameraSpringStiffnessMultiplier',
  'cameraSpringDampingMultiplier',
  'cameraSpringMassMultiplier',
  'zoomInDurationMs',
  'zoomOutDurationMs',
] as const;

function SelectedZoom() {
  const { t } = useI18n();
  const { zoomCommands } = useEditingController();
  const zoom = useTimelineState(({ zoomRegions, selectedZoomId }) =>
    zoomRegions.find(({ id }) => id === selectedZoomId),
  );
  if (!zoom) return null;
  const mode = zoom.mode ?? 'auto';
  const title = t('settings.sections.zoom', 'Zoom');
  return (
    <SettingsSection
      title={title}
      badge={zoomDepthOptions.find(({ depth }) => depth === zoom.depth)?.label}
    >
      <SegmentedControl<ZoomMode>
        label={title}
        value={mode}
        onChange={zoomCommands.handleZoomModeChange}
        options={[
          { value: 'auto', label: t('settings.zoom.modeAuto', 'Auto') },
          { value: 'manual', label: t('settings.zoom.modeManual', 'Manual') },
        ]}
      />
      <p className="text-sm text-pretty text-muted">
        {mode === 'manual'
          ? t('settings.zoom.modeManualDescription', 'Set a fixed focus point for this zoom')
          : t(
              'settings.zoom.modeAutoDescription',
              'Camera recenters when the cursor nears the edge of the zoomed view',
            )}
      </p>
      <SegmentedControl
        label={t('settings.zoom.level', 'Zoom Level')}
        value={String(zoom.depth)}
        onChange={(depth) => zoomCommands.handleZoomDepthChange(Number(depth) as ZoomDepth)}
        options={zoomDepthOptions.map(({ depth, label }) => ({ value: String(depth), label }))}
      />
    </SettingsSection>
  );
}

/** The selected zoom, and how the camera moves in all of them. */
export function ZoomSection() {
  const { t } = useI18n();
  const { appearance } = useEditorStores();
  const stored = useStoredPreferences();
  const isClassic = useAppearanceState((state) => state.zoomClassicMode);
  return (
    <>
      <SelectedZoom />
      <SettingsSection
        title={t('settings.zoom.globalSettings', 'Animation')}
        onReset={() =>
          appearance.setState({ ...pickFields(stored, MOTION_FIELDS), zoomClassicMode: false })
        }
      >
        <AppearanceSwitch
          field="zoomClassicMode"
          label={t('settings.effects.classicZoom', 'Classic Animation')}
        />
        {!isClassic && (
          <p className="text-sm text-faint">
            {t(
              'settings.effects.motionPresetsZoomHint',
              'Zoom motion presets are available in Settings.',
            )}
          </p>
        )}
      </SettingsSection>
    </>
  );
}
