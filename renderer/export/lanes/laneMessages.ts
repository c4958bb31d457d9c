import type { CursorType } from '../../../bridge/records/recording';
import type { CursorImage } from '../../scene/cursor/CursorPicture';
import type { SharedMedia } from '../../scene/media/MediaDemuxer';
import type { EncoderSettings } from '../encode/videoRoute';
import type { FrameScript, FrameTimes } from '../picture/frameContent';
import type { SharedLayers } from '../picture/SceneLayers';
import type { SceneLook } from '../types';

/** All that a lane needs to draw any frame of the export. */
export interface LaneSetup {
  look: SceneLook;
  layers: SharedLayers;
  /** Empty when the cursor isn't shown. */
  cursorImages: ReadonlyMap<CursorType, CursorImage>;
  recording: SharedMedia;
  encoder: LaneEncoderSetup;
}

/** The lane's own encoder, or where its frames go instead; see `FrameSender`. */
export type LaneEncoderSetup = EncoderSettings | { port: MessagePort };

/** Frames that follow each other. */
export interface Stretch {
  /** From 0 on. */
  index: number;
  frames: readonly LaneFrame[];
}

export interface LaneFrame extends FrameTimes {
  /** The time of the shown picture in the recording. */
  pictureMs: number;
  script: FrameScript;
}

/** What the page asks of a lane, one after another. */
export interface LaneCalls {
  open(setup: LaneSetup): void;
  /** Answered when the last frame is nearly on its way to the encoder. */
  draw(stretch: Stretch): void;
  /** Answered after the last packet. */
  finish(nothing?: undefined): void;
}

export type LaneCall = {
  [Name in keyof LaneCalls]: { name: Name; argument: Parameters<LaneCalls[Name]>[0] };
}[keyof LaneCalls];

/** An encoded frame. */
export interface LanePacket extends EncodedVideoChunkInit {
  data: ArrayBuffer;
  metadata?: EncodedVideoChunkMetadata;
}

export type LaneAnswer =
  | { status: 'done' }
  | { status: 'failed'; message: string }
  | { status: 'encoded'; packet: LanePacket };
