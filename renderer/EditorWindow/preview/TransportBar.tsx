/*
 * Offers the tools that add to the edit, the playback buttons with the clock, and the volume.
 * Additions and zoom suggestions go to the timeline through its ref, zooming and splitting come
 * from the shared commands, and playback goes through the editing controller. The buttons keep no
 * state: what they show comes back from the stores and the timeline's projection.
 */
import {
  CaretDownIcon,
  MagicWandIcon,
  MagnifyingGlassPlusIcon,
  MusicNotesIcon,
  PauseIcon,
  PlayIcon,
  ScissorsIcon,
  SkipBackIcon,
  SkipForwardIcon,
  StackPlusIcon,
  TextTIcon,
} from '@phosphor-icons/react';
import { formatClock } from '../../locales/formatClock';
import { useI18n } from '../../locales/i18n';
import { type Film, getFilmDurationMs, timelineMsToOutputMs } from '../../mediaTiming/film';
import { Button } from '../../ui/Button';
import { classNames } from '../../ui/classNames';
import { DropdownMenu, MenuItem } from '../../ui/DropdownMenu';
import { IconButton } from '../../ui/IconButton';
import { Tooltip } from '../../ui/Tooltip';
import { useEditorStores, useEditorUiState } from '../document/EditorStoresProvider';
import { useEditingController, useTimelineProjection } from '../editor/EditorProvider';
import { useCommand } from '../shortcuts/useCommand';
import { VolumeControl } from './VolumeControl';

/** What is added to the edit, how it is played and how loud, under the preview. */
export function TransportBar() {
  return (
    <div className="flex min-h-14 shrink-0 flex-wrap items-center justify-center gap-x-2 px-2 py-1 @2xl:grid @2xl:gap-x-4 @2xl:px-4 @2xl:grid-cols-[1fr_auto_1fr]">
      <EditingTools />
      <PlaybackControls />
      <div className="flex justify-end">
        <VolumeControl />
      </div>
    </div>
  );
}

/** A row of its own for each addition. */
export function nextTrackIndex(regions: readonly { trackIndex?: number }[]): number {
  // Rows 0 and 2 give 3: the highest row counts, and gaps aren't filled. A region without an index
  // counts as row 0, so it alone gives 1. The -1 makes an empty list give 0, where `Math.max()`
  // without arguments would be -Infinity.
  return Math.max(-1, ...regions.map((region) => region.trackIndex ?? 0)) + 1;
}

function EditingTools() {
  const { t } = useI18n();
  const { timeline, parts } = useEditorStores();
  // A function, so that the ref is read at the click and not at the render, when the timeline may
  // not be mounted yet. If it isn't there at the click either, nothing happens.
  const tools = () => parts.timelineRef.current;
  return (
    <div className="flex items-center gap-1">
      <DropdownMenu
        side="top"
        trigger={
          <Button variant="ghost" icon={<StackPlusIcon size={18} />}>
            {t('editor.toolbar.addLayer')}
            <CaretDownIcon size={12} />
          </Button>
        }
      >
        <MenuItem
          icon={<TextTIcon size={16} />}
          onSelect={() =>
            tools()?.addAnnotation(nextTrackIndex(timeline.getState().annotationRegions))
          }
        >
          {t('timeline.annotation.label')}
        </MenuItem>
        <MenuItem
          icon={<MusicNotesIcon size={16} />}
          onSelect={() => tools()?.addAudio(nextTrackIndex(timeline.getState().audioRegions))}
        >
          {t('timeline.audio.label')}
        </MenuItem>
      </DropdownMenu>
      <span className="mx-1 h-4 w-px bg-line" />
      <IconButton icon={<MagnifyingGlassPlusIcon size={18} />} {...useCommand('addZoom')} />
      <IconButton
        label={t('timeline.zoom.suggestZooms')}
        icon={<MagicWandIcon size={18} />}
        onClick={() => tools()?.suggestZooms()}
      />
      <IconButton icon={<ScissorsIcon size={18} />} {...useCommand('splitClip')} />
    </div>
  );
}

/** A film of less than a second has tenths, too. */
function formatFilmTime(film: Film, ms: number): string {
  // The length of the whole film decides, not `ms`, so playhead and duration have the same form. A
  // film of 750 ms gets tenths for both; one of exactly 1000 ms doesn't.
  return formatClock(ms, getFilmDurationMs(film) < 1000 ? 1 : 0);
}

function PlaybackControls() {
  const { t } = useI18n();
  const { playback } = useEditingController();
  const isPlaying = useEditorUiState((state) => state.isPlaying);
  // Whole seconds, so that the bar is drawn once a second and not with every frame.
  const playhead = useTimelineProjection(({ film, timelinePlayheadTime }) =>
    formatFilmTime(film, timelineMsToOutputMs(film, 1000 * timelinePlayheadTime)),
  );
  // The playhead is turned from timeline seconds into output milliseconds before it is formatted,
  // for instance 2.5 into 2500 and then through the film. Both numbers therefore count in the
  // film's output time.
  const duration = useTimelineProjection(({ film }) =>
    formatFilmTime(film, getFilmDurationMs(film)),
  );
  // Label and icon follow the store and not the click, so they stay as they are when playback
  // doesn't start.
  const label = isPlaying ? t('editor.playback.pause') : t('editor.playback.play');
  return (
    <div data-editor-playback className="flex items-center gap-2">
      <span className="min-w-10 text-right text-sm text-ink tabular-nums">{playhead}</span>
      <IconButton
        label={t('editor.playback.skipBack')}
        icon={<SkipBackIcon size={18} weight="fill" />}
        onClick={playback.handlePreviewSkipBack}
      />
      <Tooltip label={label}>
        <button
          type="button"
          aria-label={label}
          onClick={playback.togglePlayPause}
          className={classNames(
            'grid size-10 place-items-center rounded-full transition-[background-color,color,transform] active:scale-95',
            isPlaying
              ? 'bg-control-active text-ink hover:bg-control-hover'
              : 'bg-ink text-canvas hover:bg-ink/85',
          )}
        >
          {isPlaying ? <PauseIcon size={18} weight="fill" /> : <PlayIcon size={18} weight="fill" />}
        </button>
      </Tooltip>
      <IconButton
        label={t('editor.playback.skipForward')}
        icon={<SkipForwardIcon size={18} weight="fill" />}
        onClick={playback.handlePreviewSkipForward}
      />
      <span className="min-w-10 text-sm text-muted tabular-nums">{duration}</span>
    </div>
  );
}
