import type { FilmPlace } from '../../mediaTiming/film';
import type { Rect } from '../../scene/geometry';
import { type Cell, cell } from './valueStore';

/** What the rest of the editor asks of the live preview. */
export interface PreviewControls {
  /** The hidden media element: the editor's clock. */
  readonly video: HTMLVideoElement | null;
  /** Holds the element that contains the preview's canvas. */
  readonly containerRef?: Cell<HTMLElement | null>;
  /** What is seen, in percent of the film; null before there is a picture. */
  readonly seenArea?: Rect | null;
  seek(place: FilmPlace): void;
  /** Rejects when the element refuses to play. */
  play(): Promise<void>;
  pause(): void;
  /** Drops an open inline caption edit without saving it. */
  cancelCaptionEdit(): void;
  /** Presents the current frame anew. */
  refreshFrame(): Promise<void>;
}

export interface TimelineKeyframe {
  id: string;
  /** Timeline milliseconds. */
  time: number;
}

/** What the rest of the editor asks of the timeline. */
export interface TimelineControls {
  addZoom(): void;
  suggestZooms(): void;
  splitClip(): void;
  addAnnotation(trackIndex?: number): void;
  addAudio(trackIndex?: number): void;
  addCaption(): void;
  addKeyframe(): void;
  deleteSelected(): void;
  /** False when the key means nothing on the timeline. */
  handleKey(event: KeyboardEvent, isMac: boolean): boolean;
  /** Undoes or redoes something, and shows it when it lies out of sight. */
  showStep(takeStep: () => void): void;
  /** Brings a time into view, with what comes next: that is what lies before it for whoever goes back. */
  reveal(timeMs: number, isBack?: boolean): void;
  /** Gives the timeline the focus, so that the next keys act on the selection. */
  focus(): void;
  /** In the order in which they were made. */
  readonly keyframes: readonly TimelineKeyframe[];
}

/** Parts of the window that other parts use. Each is null while it isn't shown. */
export interface WindowParts {
  readonly videoPlaybackRef: Cell<PreviewControls | null>;
  readonly timelineRef: Cell<TimelineControls | null>;
  readonly projectBrowserTriggerRef: Cell<HTMLButtonElement | null>;
  readonly projectBrowserFallbackTriggerRef: Cell<HTMLButtonElement | null>;
  readonly projectNameInputRef: Cell<HTMLInputElement | null>;
  readonly projectSaveDialogInputRef: Cell<HTMLInputElement | null>;
  /** The text field of the selected annotation, when that is a text. */
  readonly annotationTextRef: Cell<HTMLTextAreaElement | null>;
  /** The annotation that has just been added, until its text field has taken the focus. */
  readonly addedAnnotationIdRef: Cell<string | null>;
}

export const createWindowParts = (): WindowParts => ({
  videoPlaybackRef: cell<PreviewControls | null>(null),
  timelineRef: cell<TimelineControls | null>(null),
  projectBrowserTriggerRef: cell<HTMLButtonElement | null>(null),
  projectBrowserFallbackTriggerRef: cell<HTMLButtonElement | null>(null),
  projectNameInputRef: cell<HTMLInputElement | null>(null),
  projectSaveDialogInputRef: cell<HTMLInputElement | null>(null),
  annotationTextRef: cell<HTMLTextAreaElement | null>(null),
  addedAnnotationIdRef: cell<string | null>(null),
});
