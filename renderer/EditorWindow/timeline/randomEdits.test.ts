// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { getClipSourceEndMs, getClipSourceStartMs, sortByStartMs } from '../../mediaTiming/clips';
import { toClipTimelineMs } from '../../mediaTiming/timeMapping';
import { normalizeEditorState } from '../../project/normalizeEditorState';
import { createProjectFile, readProjectFile } from '../../project/projectFile';
import type { AnnotationRegion, ZoomRegion } from '../../project/types';
import { createTestDocument } from '../document/testing';
import type { TimelineValues } from '../document/timelineStore';
import { toStoredProject } from '../document/toStoredProject';
import { createEditingController } from '../editing/editingController';
import { createTimeline, type Timeline } from './createTimeline';
import { resolveResizeSpan } from './placement/resizeBlock';
import { resolveDragSpan } from './placement/resolveDragSpan';

const CHAINS = 40;
const EDITS = 12;
const RECORDING_MS = 12_000;
/** The recording is looked at once in this time. */
const CELL_MS = 40;
const CELLS = Array.from({ length: RECORDING_MS / CELL_MS }, (_, cell) => (cell + 0.5) * CELL_MS);
const SPEEDS = [0.5, 1, 2];
/** What is left of a text or a zoom is removed when it would only flash. */
const FLASH_MS = 100;

/** Always the same numbers for a seed, each below the given one. */
function createRandom(seed: number) {
  let state = (seed * 2_654_435_761) % 2 ** 32;
  return (below: number) => {
    state = (state * 1_664_525 + 1_013_904_223) % 2 ** 32;
    return Math.floor((below * state) / 2 ** 32);
  };
}

type Random = ReturnType<typeof createRandom>;
type Edit = Pick<
  TimelineValues,
  'clipRegions' | 'zoomRegions' | 'annotationRegions' | 'audioRegions' | 'cutOffRegions'
>;

const readEdit = ({
  clipRegions,
  zoomRegions,
  annotationRegions,
  audioRegions,
  cutOffRegions,
}: Edit): Edit => ({ clipRegions, zoomRegions, annotationRegions, audioRegions, cutOffRegions });

function createEdit(random: Random) {
  const span = () => {
    const startMs = random(9000);
    return { startMs, endMs: startMs + 500 + random(2500) };
  };
  const annotations = ['text', 'blur', 'blur'].map((type, index) => {
    return { id: `annotation-${index + 1}`, type, content: `${index}`, ...span() };
  });
  return normalizeEditorState({
    clipRegions: [{ id: 'clip-1', startMs: 0, endMs: RECORDING_MS }],
    zoomRegions: [{ id: 'zoom-1', ...span() }],
    annotationRegions: annotations,
    audioRegions: [{ id: 'audio-1', audioPath: '/ding.mp3', ...span() }],
  });
}

/** Splits, drags, trims, pulls out, speeds up or deletes a clip, as a user would. */
function editSomeClip(
  { document, blocks }: Timeline,
  { clipCommands }: ReturnType<typeof createEditingController>,
  random: Random,
): string {
  const { clips } = document.readItems();
  const clip = clips[random(clips.length)]!;
  const { id, span } = clip;
  const filmMs = document.getTotalMs();
  const edge = random(2) ? 'end' : 'start';
  const drag = (toMs: number) => {
    const room = { ...document.readRoom(), ...document.readMaterial(id) };
    const dragged = resolveResizeSpan(clip, edge, toMs, room);
    if (dragged) blocks.clip.changeSpan(id, dragged, clip.rowId);
    return `${edge} of ${id} to ${dragged?.[edge]}`;
  };
  switch (random(8)) {
    case 0: {
      const cutMs = random(filmMs);
      clipCommands.handleClipSplit(cutMs);
      return `split at ${cutMs}`;
    }
    case 1: {
      const moved = resolveDragSpan(clip, random(filmMs), clip.rowId, document.readRoom());
      if (moved) blocks.clip.changeSpan(id, moved.span, moved.rowId);
      return `${id} to ${moved?.span.start}`;
    }
    case 2: {
      const speed = SPEEDS[random(SPEEDS.length)]!;
      clipCommands.handleSelectClip(id);
      clipCommands.handleClipSpeedChange(speed);
      return `${id} at speed ${speed}`;
    }
    case 3:
      clipCommands.handleClipDelete(id);
      return `without ${id}`;
    case 4:
    case 5:
      return drag(span.start + random(span.end - span.start));
    default:
      return drag(span[edge] + (edge === 'end' ? 1 : -1) * random(random(2) ? 500 : RECORDING_MS));
  }
}

/** The same region has the same look, also in several parts. */
const nameOf = (region: ZoomRegion | AnnotationRegion) =>
  'type' in region ? `${region.type} ${region.content}` : 'zoom';

/** Where the edit shows a moment of the recording. */
const findPlaces = ({ clipRegions }: Edit, sourceMs: number) =>
  clipRegions
    .filter((clip) => getClipSourceStartMs(clip) < sourceMs && sourceMs < getClipSourceEndMs(clip))
    .map((clip) => toClipTimelineMs(clip, sourceMs));

const namesAt = ({ zoomRegions, annotationRegions }: Edit, timelineMs: number) =>
  [...zoomRegions, ...annotationRegions]
    .filter(({ startMs, endMs }) => startMs <= timelineMs && timelineMs <= endMs)
    .map(nameOf);

/**
 * Remembers what lay over each moment of the recording when it was last shown, and tells where something else
 * lies there now.
 */
function createWitness(first: Edit) {
  const names = [...first.zoomRegions, ...first.annotationRegions].map(nameOf);
  const seen = new Map(
    names.map((name) => [name, CELLS.map((cell) => namesAt(first, cell).includes(name))]),
  );
  /** Where two clips show the same, each may have its own texts and zooms. */
  const shownTwice = CELLS.map(() => false);
  return (before: Edit, after: Edit): string[] => {
    const places = CELLS.map((cell) => findPlaces(after, cell));
    places.forEach((found, cell) => {
      shownTwice[cell] ||= found.length > 1;
    });
    return names.flatMap((name) => {
      const was = seen.get(name)!;
      const mustHide = name.startsWith('blur');
      const isThere = (edit: Edit, ms: number) => namesAt(edit, ms).includes(name);
      const now = places.map((found, cell) =>
        found.length === 0 ? was[cell]! : found.some((ms) => isThere(after, ms)),
      );
      const isSure = (cell: number) =>
        was[cell - 1] === was[cell] && was[cell] === was[cell + 1] && !shownTwice[cell];
      const wrong = CELLS.flatMap((_, cell) => {
        if (now[cell] === was[cell] || !isSure(cell)) return [];
        // It lay over a gap that the clip fills now.
        return now[cell] && isThere(before, places[cell]![0]!) ? [] : [cell];
      });
      const leastMs = mustHide ? 0 : FLASH_MS * Math.max(...SPEEDS);
      seen.set(
        name,
        now.map((is, cell) => is || (!mustHide && was[cell]!)),
      );
      return wrong.length * CELL_MS > leastMs
        ? [`${name} is ${was[wrong[0]!] ? 'gone' : 'new'} at ${CELLS[wrong[0]!]}`]
        : [];
    });
  };
}

const settle = () => new Promise<void>((resolve) => setTimeout(resolve));

async function makeEdits(seed: number) {
  const random = createRandom(seed);
  const { stores, controller } = createTestDocument();
  const notify = { success() {}, error() {}, info() {}, warning() {} };
  const editing = createEditingController({ stores, projectController: controller, notify });
  const { history, makeOwnChange } = controller;
  const read = () => readEdit(stores.timeline.getState());
  stores.timeline.setState(readEdit(createEdit(random)));
  stores.ui.setState({ duration: RECORDING_MS / 1000 });
  const timeline = createTimeline({ stores, editing, makeOwnChange, notify });
  const stop = timeline.connect();
  history.resetHistory();
  const first = read();
  const witness = createWitness(first);
  let told = `seed ${seed}`;
  for (let edit = 0; edit < EDITS; edit++) {
    const before = read();
    told += `; ${editSomeClip(timeline, editing, random)}`;
    history.recordNow();
    const after = read();
    expect(witness(before, after), told).toEqual([]);

    const zooms = sortByStartMs(after.zoomRegions);
    const overlaps = zooms.filter(
      ({ endMs }, index) => endMs > (zooms[index + 1]?.startMs ?? endMs),
    );
    expect(overlaps, told).toEqual([]);
    const ids = [...after.zoomRegions, ...after.annotationRegions].map(({ id }) => id);
    expect(new Set(ids).size, told).toBe(ids.length);

    const state = { ...normalizeEditorState({}), ...after };
    const stored = JSON.stringify(toStoredProject(createProjectFile('/a.mp4', state)));
    expect(readEdit(readProjectFile(JSON.parse(stored)).editor), told).toEqual(after);
  }
  const last = read();
  while (history.state.getState().canUndo) history.handleUndo();
  expect(read(), told).toEqual(first);
  while (history.state.getState().canRedo) history.handleRedo();
  expect(read(), told).toEqual(last);
  await settle();
  stop();
}

test('whatever is done to the clips, the recording shows what was laid over it', async () => {
  for (let seed = 1; seed <= CHAINS; seed++) await makeEdits(seed);
});
