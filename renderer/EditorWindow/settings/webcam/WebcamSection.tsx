import { PlusIcon, TrashIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import { useI18n } from '../../../locales/i18n';
import { getFileName } from '../../../project/fileNames';
import { DEFAULT_CROP_REGION } from '../../../project/frameDefaults';
import {
  type CropRegion,
  WEBCAM_PLACES,
  type WebcamOverlaySettings,
  type WebcamPositionPreset,
} from '../../../project/types';
import {
  getPositionPresetAnchor,
  MIN_WEBCAM_PERCENT,
  normalizeWebcamCorner,
  pickWebcamFootage,
} from '../../../project/webcamOverlay';
import type { Size } from '../../../scene/frame/frameLayout';
import { Button } from '../../../ui/Button';
import { SliderField } from '../../../ui/SliderField';
import { SwitchField } from '../../../ui/Switch';
import { useAppearanceState, useEditorStores } from '../../document/EditorStoresProvider';
import { useProjectController } from '../../editor/EditorProvider';
import { ChoiceButtons } from '../ChoiceButtons';
import { type NumberSetting, SettingSliders } from '../SettingSliders';
import { SettingsBlock, SettingsSection } from '../SettingsSection';
import { percent, pixels, share } from '../sliderUnits';
import { useStoredPreferences } from '../storedPreferences';
import { changeWebcamCrop } from './changeWebcamCrop';
import { WebcamCropEditor } from './WebcamCropEditor';

function useWebcam() {
  const { setWebcam } = useEditorStores().appearance.getState();
  const webcam = useAppearanceState((state) => state.webcam);
  const change = (changes: Partial<WebcamOverlaySettings>) =>
    setWebcam((current) => ({ ...current, ...changes }));
  return [webcam, change] as const;
}

const sizeSettings = [
  { field: 'width', name: 'settings.effects.webcamWidth', ...percent, min: MIN_WEBCAM_PERCENT },
  { field: 'height', name: 'settings.effects.webcamHeight', ...percent, min: MIN_WEBCAM_PERCENT },
] as const;
const marginSettings = [
  { field: 'margin', name: 'settings.effects.webcamMargin', ...pixels, max: 96 },
  { field: 'roundness', name: 'settings.effects.webcamRoundness', ...percent },
  { field: 'shadow', name: 'settings.effects.webcamShadow', ...share },
] as const;

type NumberField = (typeof sizeSettings | typeof marginSettings)[number]['field'];

function WebcamSliders({ settings }: { settings: readonly NumberSetting<NumberField>[] }) {
  const [webcam, change] = useWebcam();
  return (
    <SettingSliders
      settings={settings}
      values={webcam}
      onChange={(field, value) =>
        change({ [field]: value, ...(field === 'width' && { size: value }) })
      }
    />
  );
}

function Crop() {
  const { t } = useI18n();
  const { setWebcam } = useEditorStores().appearance.getState();
  const [webcam] = useWebcam();
  const source = useAppearanceState((state) => state.resolvedWebcamVideoUrl);
  const [footage, setFootage] = useState<Size | null>(null);
  const changeCrop = (crop: CropRegion) =>
    setWebcam((current) => changeWebcamCrop(current, crop, footage));
  return (
    <SettingsBlock
      title={t('settings.effects.webcamCrop')}
      onReset={() => changeCrop({ ...DEFAULT_CROP_REGION })}
    >
      <WebcamCropEditor
        cropRegion={webcam.cropRegion}
        mirrored={webcam.mirror}
        source={webcam.sourcePath ? source : null}
        timeOffsetMs={webcam.timeOffsetMs}
        size={footage}
        onSizeChange={setFootage}
        onCropChange={changeCrop}
      />
    </SettingsBlock>
  );
}

const placeArrows: Record<(typeof WEBCAM_PLACES)[number], string> = {
  'top-left': '↖',
  'top-center': '↑',
  'top-right': '↗',
  'center-left': '←',
  center: '•',
  'center-right': '→',
  'bottom-left': '↙',
  'bottom-center': '↓',
  'bottom-right': '↘',
};

function Position() {
  const { t } = useI18n();
  const [webcam, change] = useWebcam();
  const isCustom = webcam.positionPreset === 'custom';

  const choose = (positionPreset: WebcamPositionPreset) => {
    if (positionPreset === 'custom') {
      change({ positionPreset });
      return;
    }
    const { x, y } = getPositionPresetAnchor(positionPreset);
    const corner = normalizeWebcamCorner(positionPreset, webcam.corner);
    change({ positionPreset, positionX: x, positionY: y, corner });
  };
  const axis = (field: 'positionX' | 'positionY', label: string) => (
    <SliderField
      label={label}
      value={100 * webcam[field]}
      {...percent}
      onChange={(value) => change({ positionPreset: 'custom', [field]: value / 100 })}
    />
  );
  return (
    <SettingsBlock title={t('settings.effects.webcamPosition')}>
      <ChoiceButtons
        label={t('settings.effects.webcamPosition')}
        value={webcam.positionPreset}
        onChange={choose}
        options={WEBCAM_PLACES.map((value) => ({
          value,
          label: <span className="text-lg">{placeArrows[value]}</span>,
          name: t(`settings.effects.webcamPlaces.${value}`),
        }))}
        className="grid-cols-3"
      />
      <SwitchField
        label={t('settings.effects.webcamCustomPosition')}
        checked={isCustom}
        onChange={(value) => choose(value ? 'custom' : 'bottom-right')}
      />
      {isCustom && axis('positionX', t('settings.effects.webcamHorizontal'))}
      {isCustom && axis('positionY', t('settings.effects.webcamVertical'))}
    </SettingsBlock>
  );
}

function Footage() {
  const { t } = useI18n();
  const { handleUploadWebcam, handleClearWebcam } = useProjectController().lifecycle;
  const sourcePath = useAppearanceState((state) => state.webcam.sourcePath);
  return (
    <SettingsSection title={t('settings.effects.webcamFootage')}>
      <p
        className={`text-sm text-muted ${sourcePath ? 'truncate' : 'text-pretty'}`}
        title={sourcePath ?? undefined}
      >
        {sourcePath ? getFileName(sourcePath) : t('settings.effects.webcamFootageDescription')}
      </p>
      <div className="flex flex-wrap gap-2 *:grow">
        <Button icon={<PlusIcon size={16} />} onClick={handleUploadWebcam}>
          {sourcePath
            ? t('settings.effects.replaceWebcamFootage')
            : t('settings.effects.uploadWebcamFootage')}
        </Button>
        {sourcePath && (
          <Button variant="danger" icon={<TrashIcon size={16} />} onClick={handleClearWebcam}>
            {t('settings.effects.removeWebcamFootage')}
          </Button>
        )}
      </div>
    </SettingsSection>
  );
}

/** The bubble with the webcam. */
export function WebcamSection() {
  const { t } = useI18n();
  const stored = useStoredPreferences();
  const [webcam, change] = useWebcam();
  return (
    <>
      <SettingsSection
        title={t('settings.sections.webcam')}
        onReset={() => change({ ...stored.webcam, ...pickWebcamFootage(webcam) })}
      >
        <SwitchField
          label={t('settings.effects.show')}
          checked={webcam.enabled}
          onChange={(isShown) => change({ enabled: isShown })}
        />
        <SwitchField
          label={t('settings.effects.webcamReactToZoom')}
          checked={webcam.reactToZoom}
          onChange={(reactToZoom) => change({ reactToZoom })}
        />
        <SwitchField
          label={t('settings.effects.webcamMirror')}
          checked={webcam.mirror}
          onChange={(mirror) => change({ mirror })}
        />
        <WebcamSliders settings={sizeSettings} />
        <Crop />
        <Position />
        <WebcamSliders settings={marginSettings} />
      </SettingsSection>
      <Footage />
    </>
  );
}
