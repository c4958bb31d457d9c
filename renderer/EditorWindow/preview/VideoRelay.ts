import type { Cell } from '../document/valueStore';

/** So near to a position an element stands on it. */
const TOLERANCE_SECONDS = 0.005;

/**
 * Lets two media elements play one recording in turn. While one plays, the other waits where the film
 * jumps to next: looking for a place takes an element long enough to be seen and heard.
 */
export class VideoRelay {
  /** Made when the film first jumps. */
  private created: HTMLVideoElement | null = null;
  private other: HTMLVideoElement | null = null;
  private awaited: number | null = null;

  constructor(
    /** The one that plays; it has to be there. */
    private readonly videoRef: Cell<HTMLVideoElement | null>,
    private readonly options: {
      /** Listens to an element for as long as it lives. */
      onCreated(video: HTMLVideoElement): void;
      /** Another element has taken over. */
      onChanged(video: HTMLVideoElement): void;
    },
  ) {}

  get current(): HTMLVideoElement {
    return this.videoRef.current!;
  }

  /** Where the film will jump to, in seconds. */
  await(seconds: number): void {
    if (this.awaited === seconds) return;
    this.awaited = seconds;
    this.other ??= this.createOther();
    this.other.currentTime = seconds;
  }

  /** Plays on from a place if the other element waits there, else nothing happens. */
  jumpTo(seconds: number): boolean {
    const { current, other } = this;
    const isThere =
      other !== null &&
      this.awaited === seconds &&
      !other.seeking &&
      other.readyState >= other.HAVE_FUTURE_DATA &&
      Math.abs(other.currentTime - seconds) < TOLERANCE_SECONDS;
    if (!isThere) return false;
    const { volume, muted, paused } = current;
    Object.assign(other, { volume, muted });
    // Refused only while the page is being left.
    if (!paused) other.play().catch(() => {});
    current.pause();
    this.videoRef.current = other;
    this.other = current;
    this.awaited = null;
    this.options.onChanged(other);
    return true;
  }

  destroy(): void {
    const { created } = this;
    if (!created) return;
    if (this.videoRef.current === created) this.videoRef.current = this.other;
    created.remove();
    created.removeAttribute('src');
    created.load();
  }

  private createOther(): HTMLVideoElement {
    const created = this.current.cloneNode() as HTMLVideoElement;
    created.removeAttribute('style');
    this.options.onCreated(created);
    this.current.before(created);
    this.created = created;
    return created;
  }
}
