import { ScrubReader } from '../../renderer/scene/media/ScrubReader';

/** Looks for moments one after another, and answers the brightness of the last picture at each. */
export async function scrub(url: string, momentsMs: readonly number[]): Promise<(number | null)[]> {
  let latest: number | null = null;
  const reader = new ScrubReader(url, ({ data }) => {
    latest = data[0]!;
  });
  const seen: (number | null)[] = [];
  for (const momentMs of momentsMs) {
    latest = null;
    reader.look(momentMs);
    await new Promise((resolve) => setTimeout(resolve, 1500));
    seen.push(latest);
  }
  reader.close();
  return seen;
}
