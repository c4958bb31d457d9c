/** An element that is this near to a position stands on it. */
const EXACT_SECONDS = 0.005;

/**
 * Lets two media elements play one file in turn. While one plays, the other waits where the film jumps
 * to next: looking for a place takes an element long enough to be seen and heard.
 */
export class MediaRelay<Element extends HTMLMediaElement> {
  /** The one that plays. */
  current: Element;
  /** Made when the film first jumps. */
  private second: Element | null = null;
  private awaited: number | null = null;

  constructor(
    private readonly first: Element,
    private readonly options: {
      /** An element for the same file. */
      createOther(): Element;
      /** Another element has taken over. */
      onChanged?(current: Element, before: Element): void;
    },
  ) {
    this.current = first;
  }

  private get other(): Element | null {
    return this.current === this.first ? this.second : this.first;
  }

  /** Where the film will jump to, in seconds. */
  await(seconds: number): void {
    if (this.awaited === seconds) return;
    this.awaited = seconds;
    this.second ??= this.options.createOther();
    this.other!.currentTime = seconds;
  }

  /** Plays on from a place if the other element waits there, else nothing happens. */
  jumpTo(seconds: number, toleranceSeconds = EXACT_SECONDS): boolean {
    const { current, other } = this;
    const isThere =
      other !== null &&
      !other.seeking &&
      other.readyState >= other.HAVE_FUTURE_DATA &&
      Math.abs(other.currentTime - seconds) <= toleranceSeconds;
    if (!isThere) return false;
    const { volume, muted, playbackRate, paused } = current;
    Object.assign(other, { volume, muted, playbackRate });
    // Refused only while the page is being left.
    if (!paused) other.play().catch(() => {});
    current.pause();
    this.current = other;
    this.awaited = null;
    this.options.onChanged?.(other, current);
    return true;
  }

  /** Only the first element is left, for another file or for none. */
  reset(): void {
    if (this.second) releaseMedia(this.second);
    this.second = null;
    this.awaited = null;
    this.current = this.first;
  }
}

/** An element that plays the same file, below the given one. */
export function duplicateVideo(video: HTMLVideoElement): HTMLVideoElement {
  const duplicate = video.cloneNode() as HTMLVideoElement;
  duplicate.removeAttribute('style');
  video.before(duplicate);
  return duplicate;
}

/**
 * Makes the element release its file. Browsers otherwise keep the file open until the element is
 * collected.
 */
function releaseMedia(element: HTMLMediaElement): void {
  element.pause();
  element.remove();
  element.removeAttribute('src');
  element.load();
}
