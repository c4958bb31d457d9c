import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import type { Film } from '../../mediaTiming/film';
import { isClickSample } from '../../scene/cursor/telemetryIndex';
import { rememberLatest } from '../document/timelineProjection';

type Samples = readonly CursorTelemetrySample[];

/** The times of the clicks that the film doesn't show, as one text that can be compared. */
function listCutClicks(samples: Samples, { stretches }: Film): string {
  const isShown = ({ timeMs }: CursorTelemetrySample) =>
    stretches.some(({ startMs, endMs }) => startMs <= timeMs && timeMs < endMs);
  return samples
    .filter((sample) => isClickSample(sample) && !isShown(sample))
    .map(({ timeMs }) => timeMs)
    .join();
}

function hide(samples: Samples, cutClicks: string): Samples {
  if (cutClicks === '') return samples;
  const hidden = new Set(cutClicks.split(',').map(Number));
  return samples.map((sample) =>
    hidden.has(sample.timeMs) && isClickSample(sample)
      ? { ...sample, interactionType: undefined }
      : sample,
  );
}

/**
 * The rings of a click last longer than the click itself, so those of a click that was cut out
 * would still be seen after the cut. The same list comes back until another click is cut out.
 */
export function createClickHider(): (samples: Samples, film: Film) => Samples {
  const list = rememberLatest(listCutClicks);
  const hideOnce = rememberLatest(hide);
  return (samples, film) => hideOnce(samples, list(samples, film));
}
