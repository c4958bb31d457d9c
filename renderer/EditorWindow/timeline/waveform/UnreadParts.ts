/** Of a sound, in seconds. */
interface UnreadPart {
  start: number;
  end: number;
}

/** It takes as long to begin at another place as to read so much. */
const NEAR_SECONDS = 30;

/** What is still to be read of a sound; what somebody sees comes first. */
export class UnreadParts {
  private readonly parts: UnreadPart[];

  constructor(duration: number) {
    this.parts = [{ start: 0, end: duration }];
  }

  /** Where to read on for who sees the sound from this moment on; null when all of it is read. */
  choose(seenSeconds: number): UnreadPart | null {
    const { parts } = this;
    const part = parts.find(({ end }) => end > seenSeconds);
    if (!part) return parts[0] ?? null;
    if (seenSeconds < part.start + NEAR_SECONDS) return part;
    const seen = { start: seenSeconds, end: part.end };
    part.end = seenSeconds;
    parts.splice(parts.indexOf(part) + 1, 0, seen);
    return seen;
  }

  /** It has been read up to there. */
  advance(part: UnreadPart, seconds: number): void {
    part.start = seconds;
    if (part.start >= part.end) this.parts.splice(this.parts.indexOf(part), 1);
  }
}
