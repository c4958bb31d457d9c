import { type Film, type FilmStretch, listPassages } from '../../mediaTiming/film';
import type { FilmFrame } from '../../mediaTiming/filmFrames';
import type { Span } from '../../project/types';
import { FramePicker, type FrameQueue, type TimedFrame } from './FramePicker';

/** A decoder needs a moment until it gives the first picture of a place. */
const LEAD_MS = 1000;

/**
 * Finds the pictures of a film's frames, which have to be asked for in their order. Where the film goes
 * back in the recording, the next decoder is ready before it is needed.
 */
export class FilmReader<Frame extends TimedFrame = VideoFrame> {
  private readonly passages: readonly FilmStretch[][];
  private readonly open = new Map<
    number,
    { reader: FrameQueue<Frame>; picker: FramePicker<Frame> }
  >();
  private isCancelled = false;

  constructor(
    /** Starts to read these spans of the recording. */
    private readonly openReader: (spans: readonly Span[]) => FrameQueue<Frame>,
    film: Film,
  ) {
    this.passages = listPassages(film);
  }

  /** The picture stays this reader's, until the next one is asked for. Null when there is none. */
  async pick({ sourceMs, outputMs, durationMs, stretch }: FilmFrame): Promise<Frame | null> {
    const { passage, speed } = stretch;
    for (const opened of this.open.keys()) if (opened < passage) this.closePassage(opened);
    const picker = this.openPassage(passage);
    const next = this.passages[passage + 1]?.[0];
    if (next && next.outputStartMs < outputMs + LEAD_MS) this.openPassage(passage + 1);
    const picture = await picker?.pick(sourceMs, { ...stretch, stepMs: durationMs * speed });
    return picture ?? null;
  }

  /** Stops reading. The picture that was handed out last stays valid until `close`. */
  cancel(): void {
    this.isCancelled = true;
    for (const { reader } of this.open.values()) reader.close();
  }

  /** Must not be called while `pick` is waiting. */
  close(): void {
    this.cancel();
    for (const passage of this.open.keys()) this.closePassage(passage);
  }

  private openPassage(passage: number): FramePicker<Frame> | null {
    const known = this.open.get(passage);
    if (known || this.isCancelled) return known?.picker ?? null;
    const reader = this.openReader(this.passages[passage]!);
    const picker = new FramePicker(reader);
    this.open.set(passage, { reader, picker });
    return picker;
  }

  private closePassage(passage: number): void {
    const { picker, reader } = this.open.get(passage)!;
    this.open.delete(passage);
    picker.close();
    reader.close();
  }
}
