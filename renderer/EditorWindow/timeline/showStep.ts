import { REGION_KINDS } from '../../project/regionKinds';
import type { Region } from '../../project/types';
import type { TimelineValues } from '../document/timelineStore';
import type { Timeline } from './createTimeline';
import { listBlocks } from './items/timelineItems';
import { revealRow } from './view/revealRow';

/** The names of all regions that were changed, added or removed. */
function listChanged(before: TimelineValues, now: TimelineValues): Set<string> {
  const changed = Object.values(REGION_KINDS).flatMap(({ list }) => {
    const [old, present] = [new Set<Region>(before[list]), new Set<Region>(now[list])];
    return [...old, ...present].filter((region) => !(old.has(region) && present.has(region)));
  });
  return new Set(changed.map(({ id }) => id));
}

/** Undoes or redoes something, and shows it when all of it lies out of sight. */
export function showStep(
  { document, view, selection, surface, live }: Timeline,
  readRegions: () => TimelineValues,
  takeStep: () => void,
): void {
  const before = readRegions();
  const oldBlocks = listBlocks(document.readItems());
  takeStep();
  if (live.getState()) return;
  const changed = listChanged(before, readRegions());
  const blocks = new Map(
    [...oldBlocks, ...listBlocks(document.readItems())].map((block) => [block.id, block]),
  );
  const shown = [...changed].flatMap((id) => blocks.get(id) ?? []);
  const block = shown.find(({ span }) => view.isSeen(span)) ?? shown[0] ?? selection.findSelected();
  if (!block) return;
  view.reveal(block.span);
  // A row that comes with the step is there in a moment.
  setTimeout(() => surface.current && revealRow(surface.current, block.rowId));
}
