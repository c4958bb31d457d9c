/**
 * Every record of the edit, as the editor keeps it and as a project file stores it.
 *
 * Zooms, clips, annotations and added sound lie on the timeline; trims, speeds and caption cues lie
 * in the recording. `renderer/mediaTiming` converts between the two clocks. Region times are whole
 * milliseconds.
 */

import type { WebcamGap } from '../../bridge/records/recording';

export interface Span {
  startMs: number;
  endMs: number;
}

export interface Region extends Span {
  id: string;
}

// ---- Regions -------------------------------------------------------------------------------------

// What a project may say, in the order in which it is offered, and the types of it.

export const ZOOM_DEPTHS = [1, 2, 3, 4, 5, 6] as const;

export type ZoomDepth = (typeof ZOOM_DEPTHS)[number];

/** "auto" follows the cursor, "manual" stays on the focus. Absent counts as "auto". */
export const ZOOM_MODES = ['auto', 'manual'] as const;

export type ZoomMode = (typeof ZOOM_MODES)[number];

/** Fractions 0 to 1 of the frame. */
export interface ZoomFocus {
  cx: number;
  cy: number;
}

/** Timeline time. */
export interface ZoomRegion extends Region {
  depth: ZoomDepth;
  focus: ZoomFocus;
  /**
   * How the recording was cropped when the focus was set. The focus counts in that cropped picture.
   */
  placedIn: CropRegion;
  mode?: ZoomMode;
}

/** Source time: a stretch of the recording that no clip shows. Derived from the clips. */
export interface TrimRegion extends Region {}

/** Timeline time: a stretch of the recording, placed on the timeline at a speed. */
export interface ClipRegion extends Region {
  /** Source time. Absent means equal to `startMs`. */
  sourceStartMs?: number;
  /** Read it with `getClipSpeed`: a value that isn't above 0 counts as 1. */
  speed: number;
  muted?: boolean;
  /** Absent counts as true. */
  showSourceAudio?: boolean;
}

/** Source time. */
export interface SpeedRegion extends Region {
  speed: number;
}

export const ANNOTATION_TYPES = ['text', 'image', 'figure', 'blur'] as const;

export type AnnotationType = (typeof ANNOTATION_TYPES)[number];

/** Percent of the picture that the annotation was made in. */
export interface AnnotationPosition {
  x: number;
  y: number;
}

/** Percent, as the position. */
export interface AnnotationSize {
  width: number;
  height: number;
}

export interface AnnotationStyle {
  color: string;
  backgroundColor: string;
  fontSize: number;
  fontFamily: string;
  fontWeight: 'normal' | 'bold';
  fontStyle: 'normal' | 'italic';
  textDecoration: 'none' | 'underline';
  textAlign: 'left' | 'center' | 'right';
  borderRadius: number;
}

export const ARROW_DIRECTIONS = [
  'up',
  'down',
  'left',
  'right',
  'up-right',
  'up-left',
  'down-right',
  'down-left',
] as const;

export type ArrowDirection = (typeof ARROW_DIRECTIONS)[number];

export interface FigureData {
  arrowDirection: ArrowDirection;
  color: string;
  strokeWidth: number;
}

/** Timeline time. */
export interface AnnotationRegion extends Region {
  type: AnnotationType;
  /** The text, or the image as a data URL. */
  content: string;
  /** The contents of the other types, for when the user switches back. */
  textContent?: string;
  imageContent?: string;
  position: AnnotationPosition;
  size: AnnotationSize;
  style: AnnotationStyle;
  /**
   * How the recording was cropped when the annotation was made. Its place, and the pixels of its
   * style, are meant for that picture: another crop never moves it off what it lies over.
   */
  placedIn: CropRegion;
  /** Higher draws above. */
  zIndex: number;
  figureData?: FigureData;
  /** 1 to 100. Absent counts as 20. */
  blurIntensity?: number;
  blurColor?: string;
  trackIndex: number;
}

/** Timeline time: a sound file that the user added. */
export interface AudioRegion extends Region {
  /** A local path. */
  audioPath: string;
  /** 0 to 1. */
  volume: number;
  normalize: boolean;
  trackIndex: number;
}

/** Source time: what lay over footage that was cut off. It returns with the footage. */
export interface CutOffRegions {
  zoomRegions: ZoomRegion[];
  annotationRegions: AnnotationRegion[];
  /** As long as they were on the timeline. */
  audioRegions: AudioRegion[];
}

export interface CaptionWord extends Span {
  text: string;
  /** Present only when true. */
  leadingSpace?: boolean;
  /** The user has put it on a new line. Present only when true. */
  startsLine?: boolean;
}

/** Source time. */
export interface CaptionCue extends Region {
  text: string;
  /** Never an empty list. */
  words?: CaptionWord[];
}

// ---- Settings ------------------------------------------------------------------------------------

export const CAPTION_ANIMATION_STYLES = ['none', 'fade', 'rise', 'pop'] as const;

export type CaptionAnimationStyle = (typeof CAPTION_ANIMATION_STYLES)[number];

export interface AutoCaptionSettings {
  enabled: boolean;
  timelineQuickAdd: boolean;
  language: string;
  fontFamily: string;
  fontSize: number;
  /** Percent of the frame height. */
  bottomOffset: number;
  /** Percent of the frame width. */
  maxWidth: number;
  maxRows: number;
  animationStyle: CaptionAnimationStyle;
  boxRadius: number;
  textColor: string;
  inactiveTextColor: string;
  backgroundOpacity: number;
}

/** Fractions of the source frame. */
export interface CropRegion {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Percent. */
export interface FramePadding {
  top: number;
  bottom: number;
  left: number;
  right: number;
  /** All four sides change together. */
  linked: boolean;
}

export const WEBCAM_CORNERS = ['top-left', 'top-right', 'bottom-left', 'bottom-right'] as const;

export type WebcamCorner = (typeof WEBCAM_CORNERS)[number];

export const WEBCAM_PLACES = [
  'top-left',
  'top-center',
  'top-right',
  'center-left',
  'center',
  'center-right',
  'bottom-left',
  'bottom-center',
  'bottom-right',
] as const;

/** "custom" is where the user has dragged it. */
export type WebcamPositionPreset = (typeof WEBCAM_PLACES)[number] | 'custom';

export interface WebcamOverlaySettings {
  enabled: boolean;
  /** A local path. */
  sourcePath: string | null;
  mirror: boolean;
  cropRegion: CropRegion;
  positionPreset: WebcamPositionPreset;
  /** Fractions of the free space, used by the preset "custom". */
  positionX: number;
  positionY: number;
  /** Older projects know only the four corners. */
  corner: WebcamCorner;
  /** Percent of the smaller side of the frame. */
  size: number;
  width: number;
  height: number;
  reactToZoom: boolean;
  /** 0 is a rectangle, 100 a circle. */
  roundness: number;
  shadow: number;
  /** Webcam start minus screen start. */
  timeOffsetMs: number;
  /** It isn't shown there. */
  gaps: readonly WebcamGap[];
  /** Pixels of the 1920 pixels wide reference frame. */
  margin: number;
}

export interface ZoomMotionBlurTuning {
  panVelocityThreshold: number;
  zoomVelocityThreshold: number;
  maxDirectionalBlurPx: number;
  maxRadialBlurStrength: number;
  panResponsePerSecond: number;
  zoomResponsePerSecond: number;
  zoomSafeZoneRadiusPx: number;
}

/** The recording's own sound tracks. */
export type SourceAudioTrackId = 'mic' | 'system' | 'mixed';

export interface SourceTrackLevel {
  /** 0 to 1. */
  volume: number;
  normalize: boolean;
}

/** A track without a level plays at volume 1, not normalised. */
export type SourceAudioTrackSettings = Partial<Record<SourceAudioTrackId, SourceTrackLevel>>;
