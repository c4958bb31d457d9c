import type { Ref } from 'react';
import type { computeExportSize } from '../../export/exportSize';
import type { InSource } from '../../mediaTiming/clocks';
import type { ByPassage, FilmStretch } from '../../mediaTiming/film';
import type {
  AnnotationPosition,
  AnnotationRegion,
  AnnotationSize,
  AutoCaptionSettings,
  CaptionCue,
  ZoomFocus,
} from '../../project/types';
import type { CaptionEditTarget } from '../../scene/captions/layoutCaptions';
import type { PreviewControls } from '../document/windowParts';
import type { PreviewSubject } from './painting/PreviewStage';

/** All times are source time. */
export interface PreviewPlayerProps extends Omit<PreviewSubject, 'isChoosingFocus'> {
  ref?: Ref<PreviewControls>;
  /** URLs that the page can play. Mount the player anew for another recording. */
  videoPath: string;
  webcamVideoPath: string | null;
  aspectRatio: string;
  /** Small letters take more of the picture in a smaller film. */
  exportSettings: Parameters<typeof computeExportSize>[1];
  /** The volume of the recording's own track; 1 is as loud as the file. */
  volume: number;
  annotationRegions: ByPassage<InSource<AnnotationRegion>>;
  autoCaptions: readonly CaptionCue[];
  autoCaptionSettings: AutoCaptionSettings;
  selectedZoomId: string | null;
  selectedAnnotationId: string | null;
  /** Where the editor stands when the recording has been loaded. Seconds. */
  getStartTime(): number;
  onDurationChange(seconds: number): void;
  onPreviewReadyChange(isReady: boolean): void;
  /** The stretch tells which part of the film that is. */
  onTimeUpdate(seconds: number, stretch: FilmStretch | null): void;
  onPlayStateChange(isPlaying: boolean): void;
  /** The recording can't be shown. */
  onError(message: string): void;
  /** The recording's file holds no more than what has been played. */
  onBreak(): void;
  /** The file has no picture that the browser can show. */
  onUnplayable(message: string): void;
  /** Something beside the recording can't be shown. */
  onWarning(message: string): void;
  onSelectZoom(id: string): void;
  onZoomFocusChange(id: string, focus: ZoomFocus): void;
  onSelectAnnotation(id: string): void;
  onEditAnnotation(): void;
  /** The time has moved on: the selected annotation is no longer on the screen. */
  onSelectedAnnotationGone?(): void;
  onAnnotationPositionChange(id: string, position: AnnotationPosition): void;
  onAnnotationSizeChange(id: string, size: AnnotationSize): void;
  /** Whether a caption is being changed here, so that its new text isn't in the edit yet. */
  onCaptionTyped?(isTyped: boolean): void;
  /** `cues` are those from which the target was read. */
  onEditAutoCaption?(target: CaptionEditTarget, text: string, cues: readonly CaptionCue[]): void;
}
