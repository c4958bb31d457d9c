/*
 * Lets the user choose how a recording is exported, as MP4 or as GIF, and starts the export. The
 * stored format decides which group of choices is drawn and what the start button says. The
 * components here hold no state of their own: values come from the export settings store through
 * subscribing hooks, and a change goes back through the store's setters, which redraws whatever
 * reads that value. Output sizes and the availability of the CUDA switch come from the export
 * controller, by way of the hooks in useExport.
 */
import { ExportIcon, FilmStripIcon, ImagesIcon } from '@phosphor-icons/react';
import type { ReactNode } from 'react';
import { EXPORT_FORMATS, type ExportFormat } from '../../../bridge/records/nativeExport';
import { useI18n } from '../../locales/i18n';
import type {
  ExportEncodingMode,
  ExportQuality,
  GifFrameRate,
  GifSizePresetId,
  Mp4FrameRate,
} from '../../project/exportOptions';
import {
  EXPORT_ENCODING_MODES,
  EXPORT_QUALITIES,
  GIF_FRAME_RATES,
  MP4_FRAME_RATES,
} from '../../project/exportOptions';
import { Button } from '../../ui/Button';
import { SegmentedControl } from '../../ui/SegmentedControl';
import { EndSwitch, SwitchField } from '../../ui/Switch';
import {
  useEditorStores,
  useExportSettingsState,
  useTimelineState,
} from '../document/EditorStoresProvider';
import { useExportController } from '../editor/EditorProvider';
import { hasCaptionsForSidecar } from '../exportSession/captionSidecar';
import { useExportDimensions, useNvidiaCudaExport } from './useExport';

/**
 * The text is a plain span and is not tied to the control beside it. A control put in here
 * therefore needs its own label, which is why VideoChoices passes the same title both here and to
 * the SegmentedControl.
 */
function Labelled({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="grid grid-cols-[72px_1fr] items-center">
      <span className="text-sm text-muted">{label}</span>
      {children}
    </div>
  );
}

/**
 * The segmented control gets strings, so a number makes the round trip as text: 30 becomes {
 * value: '30', label: '30' }, and the caller turns '30' back with Number(). The casts at the
 * callers hold because the options are built from the same list of rates that the type stands for.
 */
function toOptions<Value extends number>(values: readonly Value[]) {
  return values.map((value) => ({ value: String(value), label: String(value) }));
}

function FormatChoice() {
  const { t } = useI18n();
  const { exportSettings } = useEditorStores();
  const format = useExportSettingsState((state) => state.exportFormat);
  // Typed as a Record over ExportFormat, so a format added to that type does not compile until it
  // has an icon here. FormatChoice draws one segment for each entry of EXPORT_FORMATS, in that
  // order.
  const icons: Record<ExportFormat, ReactNode> = {
    mp4: <FilmStripIcon size={16} />,
    gif: <ImagesIcon size={16} />,
  };
  return (
    <SegmentedControl<ExportFormat>
      label={t('settings.export.title')}
      value={format}
      onChange={exportSettings.getState().setExportFormat}
      options={EXPORT_FORMATS.map((value) => ({
        value,
        label: (
          <span className="flex items-center gap-1.5 py-0.5">
            {icons[value]}
            {t(`settings.export.${value}`)}
          </span>
        ),
      }))}
    />
  );
}

function VideoChoices() {
  const { t } = useI18n();
  // Read without subscribing, so use it for the setters only: a value taken from this snapshot
  // would not redraw the component when it changes. The setters are handed on as bare functions
  // and must work without `this`.
  const settings = useEditorStores().exportSettings.getState();
  const quality = useExportSettingsState((state) => state.exportQuality);
  const encodingMode = useExportSettingsState((state) => state.exportEncodingMode);
  const frameRate = useExportSettingsState((state) => state.mp4FrameRate);
  // Holds one size for each quality, so that every segment can show what it would produce and not
  // just the chosen one. It must have an entry for each value in EXPORT_QUALITIES, as the width
  // and height are read without a check.
  const { mp4OutputDimensions, isSmallRecording } = useExportDimensions();

  // The names count up from the smallest, whatever the stored values are called.
  const qualityNames: Record<ExportQuality, string> = {
    medium: t('settings.export.quality.low'),
    good: t('settings.export.quality.medium'),
    high: t('settings.export.quality.high'),
    source: t('settings.export.quality.original'),
  };
  const encodingNames: Record<ExportEncodingMode, string> = {
    fast: t('settings.export.encoding.fast'),
    balanced: t('settings.export.encoding.balanced'),
    quality: t('settings.export.encoding.quality'),
  };
  const encodingTitle = t('settings.export.encodingTitle');
  const fpsTitle = t('settings.export.fpsTitle');
  return (
    <>
      <SegmentedControl<ExportQuality>
        label={t('settings.export.encoding.quality')}
        value={quality}
        onChange={settings.setExportQuality}
        options={EXPORT_QUALITIES.map((value) => ({
          value,
          label: (
            <>
              {qualityNames[value]}
              <span className="text-xs leading-3 font-normal whitespace-nowrap text-muted tabular-nums">
                {mp4OutputDimensions[value].width} x {mp4OutputDimensions[value].height}
              </span>
            </>
          ),
        }))}
      />
      {isSmallRecording && (
        <p className="text-xs text-pretty text-muted">{t('settings.export.sizeHint')}</p>
      )}
      <Labelled label={encodingTitle}>
        <SegmentedControl<ExportEncodingMode>
          label={encodingTitle}
          value={encodingMode}
          onChange={settings.setExportEncodingMode}
          options={EXPORT_ENCODING_MODES.map((value) => ({ value, label: encodingNames[value] }))}
        />
      </Labelled>
      <Labelled label={fpsTitle}>
        <SegmentedControl
          label={fpsTitle}
          value={String(frameRate)}
          onChange={(value) => settings.setMp4FrameRate(Number(value) as Mp4FrameRate)}
          options={toOptions(MP4_FRAME_RATES)}
        />
      </Labelled>
      <NvidiaCudaSwitch />
      <CaptionFilesSwitch />
    </>
  );
}

function NvidiaCudaSwitch() {
  const { t } = useI18n();
  const nvidiaCuda = useNvidiaCudaExport();
  // Comes after the hooks, which must run in the same order on each draw. Hiding the switch
  // changes nothing in the stored choice.
  if (!nvidiaCuda.nvidiaCudaExportAvailable) return null;
  return (
    <SwitchField
      label={
        <>
          {t('settings.export.nvidiaCuda.title')}
          <span className="ml-2 rounded-tag bg-warning-soft px-1.5 text-xs text-warning">
            {t('settings.export.nvidiaCuda.badge')}
          </span>
        </>
      }
      description={t('settings.export.nvidiaCuda.hint')}
      checked={nvidiaCuda.experimentalNvidiaCudaExport}
      onChange={nvidiaCuda.setExperimentalNvidiaCudaExport}
    />
  );
}

function CaptionFilesSwitch() {
  const { t } = useI18n();
  const { setIncludeCaptionSidecar } = useEditorStores().exportSettings.getState();
  const isIncluded = useExportSettingsState((state) => state.includeCaptionSidecar);
  // The selector is a function of its module, so it is the same one on each draw. The switch
  // appears or goes away as soon as an edit on the timeline changes its answer.
  const hasCaptions = useTimelineState(hasCaptionsForSidecar);
  // Without captions there is nothing to write beside the video, so the switch is left out. The
  // stored choice is kept and shows again when captions come back.
  if (!hasCaptions) return null;
  return (
    <SwitchField
      label={t('settings.export.captionSidecar.title')}
      description={t('settings.export.captionSidecar.hint')}
      checked={isIncluded}
      onChange={setIncludeCaptionSidecar}
    />
  );
}

function GifChoices() {
  const { t } = useI18n();
  const settings = useEditorStores().exportSettings.getState();
  const frameRate = useExportSettingsState((state) => state.gifFrameRate);
  const sizePreset = useExportSettingsState((state) => state.gifSizePreset);
  const isLooping = useExportSettingsState((state) => state.gifLoop);
  // A single size, unlike the one per quality for MP4: it is shown once below the controls.
  const { width, height } = useExportDimensions().gifOutputDimensions;
  const fpsTitle = t('settings.export.fpsTitle');
  // Both titles serve only as labels of the controls. The two stand side by side in a grid,
  // without the visible text that Labelled gives the MP4 rows. The size options are written out by
  // hand: the type rejects an unknown id, but a preset added to GifSizePresetId has to be added to
  // the list too.
  const sizeTitle = t('editor.annotations.size');
  return (
    <>
      <div className="grid grid-cols-2 gap-2.5">
        <SegmentedControl
          label={fpsTitle}
          value={String(frameRate)}
          onChange={(value) => settings.setGifFrameRate(Number(value) as GifFrameRate)}
          options={toOptions(GIF_FRAME_RATES)}
        />
        <SegmentedControl<GifSizePresetId>
          label={sizeTitle}
          value={sizePreset}
          onChange={settings.setGifSizePreset}
          options={[
            { value: 'medium', label: t('settings.export.sizePresetMediumShort') },
            { value: 'large', label: t('settings.export.sizePresetLargeShort') },
            { value: 'original', label: t('settings.export.sizePresetOriginalShort') },
          ]}
        />
      </div>
      <div className="flex items-center justify-between">
        <span className="text-sm text-muted tabular-nums">
          {width} × {height}px
        </span>
        <EndSwitch
          label={t('settings.export.loop')}
          checked={isLooping}
          onChange={settings.setGifLoop}
        />
      </div>
    </>
  );
}

/** What the export becomes, and the button that starts it. */
export function ExportSettingsPanel() {
  const { t } = useI18n();
  const { dialogActions } = useExportController();
  const format = useExportSettingsState((state) => state.exportFormat);
  // Both elements are created on each draw, but only the one picked by the format is put on the
  // page. The hooks of the other group do not run, and switching the format mounts its group
  // afresh; nothing is lost by that, as the choices live in the store.
  const choices: Record<ExportFormat, ReactNode> = { mp4: <VideoChoices />, gif: <GifChoices /> };
  const startLabels: Record<ExportFormat, string> = {
    mp4: t('settings.export.exportMp4'),
    gif: t('settings.export.exportVideo', { format: 'GIF' }),
  };
  return (
    <div className="flex flex-col gap-2.5">
      <h2 className="text-lg font-semibold">{t('settings.export.title')}</h2>
      <FormatChoice />
      {choices[format]}
      <Button
        variant="primary"
        size="lg"
        icon={<ExportIcon size={18} />}
        className="mt-1.5 w-full"
        onClick={dialogActions.handleStartExportFromDropdown}
      >
        {startLabels[format]}
      </Button>
    </div>
  );
}
