/*
 * Holds the controls that make captions: choosing or downloading a speech model, picking the
 * language, generating, clearing, and adding a caption by hand. The components pass almost nothing
 * to each other. Each reads the flags it needs from the editor's UI store and calls a command of
 * the controller; the changed flags then draw the right buttons, progress bars and hints. A model
 * path has to be present before captions can be generated.
 */
import { DownloadSimpleIcon, PlusIcon, SparkleIcon, TrashIcon, XIcon } from '@phosphor-icons/react';
import { useI18n } from '../../../locales/i18n';
import { nameLanguages } from '../../../locales/nameLanguages';
import { Button } from '../../../ui/Button';
import { IconButton } from '../../../ui/IconButton';
import { ProgressBar } from '../../../ui/ProgressBar';
import { Select } from '../../../ui/Select';
import {
  useEditorStores,
  useEditorUiState,
  useTimelineState,
} from '../../document/EditorStoresProvider';
import { useEditingController } from '../../editor/EditorProvider';
import { LabelledRow } from '../LabelledRow';
import { formatPercent } from '../sliderUnits';
import { useCaptionSettings } from './useCaptionSettings';

/**
 * Language codes; their names are worked out in the language of the interface.
 */
const CAPTION_LANGUAGES = ['en', 'es', 'fr', 'de', 'it', 'pt', 'zh', 'ja', 'ko'];

/**
 * Automatic detection comes first, then the named languages. The entry for "zh" keeps its value
 * but gets a translated label that says Simplified Chinese, which the bare code doesn't tell.
 */
function useCaptionLanguages() {
  const { t, locale } = useI18n();
  return [
    { value: 'auto', label: t('settings.captions.autoDetect') },
    ...nameLanguages(CAPTION_LANGUAGES, locale).map((language) =>
      language.value === 'zh'
        ? { ...language, label: t('settings.captions.simplifiedChinese') }
        : language,
    ),
  ];
}

/**
 * One place for three states, tested in this order: a running download shows its percentage on a
 * disabled button, the downloaded model in use can be deleted, and in any other case a download is
 * offered.
 */
function ModelButton() {
  const { t } = useI18n();
  const { autoCaption } = useEditingController();
  const status = useEditorUiState((state) => state.whisperModelDownloadStatus);
  const progress = useEditorUiState((state) => state.whisperModelDownloadProgress);
  // A model that the user has selected isn't the program's to delete. The program's own model can
  // still be downloaded then.
  const hasOurModel = useEditorUiState(
    (state) =>
      state.downloadedWhisperModelPath !== null &&
      state.whisperModelPath === state.downloadedWhisperModelPath,
  );
  // Also true for a model that the user has selected. The download button then stays, but as a
  // secondary one, because generating is possible already.
  const hasModel = useEditorUiState((state) => state.whisperModelPath !== null);
  if (status === 'downloading') {
    return (
      <Button disabled>
        {t('settings.captions.downloading')} {formatPercent(progress)}
      </Button>
    );
  }
  return hasOurModel ? (
    <Button icon={<TrashIcon size={16} />} onClick={autoCaption.handleDeleteWhisperSmallModel}>
      {t('settings.captions.deleteModel')}
    </Button>
  ) : (
    <Button
      // Without a model, downloading one is the next step.
      variant={hasModel ? 'secondary' : 'primary'}
      icon={<DownloadSimpleIcon size={16} />}
      onClick={autoCaption.handleDownloadWhisperSmallModel}
    >
      {t('settings.captions.downloadModel')}
    </Button>
  );
}

/**
 * Can be pressed once there is a model path. The label tests for a running generation first, so
 * that making captions anew says "generating" and not "regenerate", although the old captions may
 * still be in the timeline.
 */
function GenerateButton() {
  const { t } = useI18n();
  const { autoCaption } = useEditingController();
  const isGenerating = useEditorUiState((state) => state.isGeneratingCaptions);
  const hasModel = useEditorUiState((state) => state.whisperModelPath !== null);
  const hasCaptions = useTimelineState((state) => state.autoCaptions.length > 0);
  return (
    <Button
      variant="primary"
      icon={<SparkleIcon size={16} weight="fill" />}
      busy={isGenerating}
      disabled={!hasModel}
      onClick={autoCaption.handleGenerateAutoCaptions}
    >
      {isGenerating
        ? t('settings.captions.generating')
        : hasCaptions
          ? t('settings.captions.regenerateFull')
          : t('settings.captions.generateFull')}
    </Button>
  );
}

/**
 * A labelled bar with a cancel button. A `value` of null means that the share done isn't known:
 * the number is left out and the bar is told so as well. The test is against null and not for
 * truth, so a value of 0 still reads "0%".
 */
function Progress({
  label,
  value,
  onCancel,
}: {
  label: string;
  value: number | null;
  onCancel(): void;
}) {
  const { t } = useI18n();
  return (
    <div className="flex items-center gap-1.5">
      <div className="flex grow flex-col gap-1.5">
        <p className="flex justify-between text-sm text-muted tabular-nums">
          {label}
          {value !== null && <span>{formatPercent(value)}</span>}
        </p>
        <ProgressBar label={label} value={value} />
      </div>
      <IconButton
        label={t('common.actions.cancel')}
        icon={<XIcon size={14} />}
        size="sm"
        onClick={onCancel}
      />
    </div>
  );
}

/** The progress of the model's download and of the captions. */
function CaptionProgress() {
  const { t } = useI18n();
  const { autoCaption } = useEditingController();
  // Generating and downloading are separate flags, so none, one or both of the bars can be on
  // screen, each with its own cancel command.
  const isGenerating = useEditorUiState((state) => state.isGeneratingCaptions);
  // Can be null while captions are being generated. The label then falls back to a general one,
  // and the bar gets null for its value. Once there is a step, its name selects the translated
  // label.
  const generation = useEditorUiState((state) => state.captionProgress);
  const isDownloading = useEditorUiState(
    (state) => state.whisperModelDownloadStatus === 'downloading',
  );
  const downloaded = useEditorUiState((state) => state.whisperModelDownloadProgress);
  return (
    <>
      {isGenerating && (
        <Progress
          label={
            generation
              ? t(`settings.captions.progress.${generation.step}`)
              : t('settings.captions.generatingStatus')
          }
          value={generation?.percent ?? null}
          onCancel={autoCaption.handleCancelAutoCaptions}
        />
      )}
      {isDownloading && (
        <Progress
          label={t('settings.captions.downloading')}
          value={downloaded}
          onCancel={autoCaption.handleCancelModelDownload}
        />
      )}
    </>
  );
}

/** Shown when the program that recognises speech is missing: it has to be chosen or built first. */
function MissingRuntime() {
  const { t } = useI18n();
  const { autoCaption } = useEditingController();
  // The flag lives in the store, so the notice goes away by itself as soon as something clears it;
  // the two buttons don't hide it themselves.
  const isMissing = useEditorUiState((state) => state.isCaptionRuntimeMissing);
  if (!isMissing) return null;
  return (
    <div role="alert" className="flex flex-col gap-2.5 rounded-control bg-accent-soft p-3">
      <p className="text-sm text-pretty">{t('settings.captions.missingRuntime')}</p>
      <div className="flex flex-wrap gap-2 *:grow">
        <Button size="sm" onClick={autoCaption.handlePickWhisperExecutable}>
          {t('settings.captions.selectRuntime')}
        </Button>
        <Button size="sm" variant="primary" onClick={autoCaption.handleBuildWhisperRuntime}>
          {t('settings.captions.buildRuntime')}
        </Button>
      </div>
    </div>
  );
}

/**
 * Disappears for any model path, whether the model was downloaded or selected by the user. This is
 * the same condition that enables the generate button.
 */
function ModelHint() {
  const { t } = useI18n();
  const hasModel = useEditorUiState((state) => state.whisperModelPath !== null);
  return hasModel ? null : (
    <p className="text-sm text-pretty text-faint">{t('settings.captions.modelHint')}</p>
  );
}

/** The ways to get captions, and to remove them. */
export function CaptionGeneration() {
  const { t } = useI18n();
  const languages = useCaptionLanguages();
  const { autoCaption, captionCommands } = useEditingController();
  const { timelineRef } = useEditorStores().parts;
  // The language belongs to the caption settings in the timeline store, unlike the model and the
  // progress, which are in the UI store. When no language is set, the select below shows "auto";
  // nothing is written until the user chooses.
  const [{ language }, change] = useCaptionSettings();
  const hasCaptions = useTimelineState((state) => state.autoCaptions.length > 0);
  const languageLabel = t('settings.captions.language');
  return (
    <>
      <Button onClick={autoCaption.handlePickWhisperModel}>
        {t('settings.captions.selectModel')}
      </Button>
      <LabelledRow label={languageLabel}>
        <Select
          label={languageLabel}
          value={language || 'auto'}
          options={languages}
          onChange={(value) => change({ language: value })}
          className="w-full"
        />
      </LabelledRow>
      <div className="flex flex-wrap gap-2 *:grow">
        <ModelButton />
        <Button disabled={!hasCaptions} onClick={captionCommands.handleClearAutoCaptions}>
          {t('settings.captions.clearFull')}
        </Button>
      </div>
      <GenerateButton />
      <CaptionProgress />
      <MissingRuntime />
      <ModelHint />
      <Button
        icon={<PlusIcon size={16} />}
        onClick={() => {
          // Adding a caption by hand also turns captions on, which is the same setting as the
          // switch in the section's header.
          change({ enabled: true });
          // The timeline does the adding, reached through a shared ref. While no timeline is
          // mounted the ref is null, and no caption is added.
          timelineRef.current?.addCaption();
        }}
      >
        {t('settings.captions.add')}
      </Button>
    </>
  );
}
