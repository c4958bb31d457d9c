import type { Span, ZoomFocus, ZoomRegion } from '../../project/types';
import { ZOOM_DEPTH_SCALES } from '../../project/zoomDefaults';
import { easeZoom } from './easeZoom';
import { clampRegionFocus } from './zoomFocus';

/** The camera reaches each zoom this much later than its region says. */
const zoomEnvelopeDelayMs = 200;
/** Place every ramp; also the durations when none are given. */
export const referenceZoomInMs = 1522.575;
const referenceZoomOutMs = 1015.05;

const RAMP_IN_ANCHOR_MS = 1000;
const RAMP_OUT_LEAD_MS = 500;
const CONNECTION_GAP_MS = 1350;
const CONNECTION_MS = 1000;

interface ZoomDurations {
  zoomInDurationMs?: number;
  zoomOutDurationMs?: number;
}

/** Two zooms so near to each other that the camera goes from one to the next without zooming out. */
interface ZoomConnection {
  currentRegion: ZoomRegion;
  nextRegion: ZoomRegion;
  transitionStart: number;
  transitionEnd: number;
}

interface ActiveZoomRegion {
  /** A copy whose focus keeps the zoomed window inside the video. */
  region: ZoomRegion;
  /** 0 to 1. */
  strength: number;
}

export interface ZoomOptions extends ZoomDurations {
  connectZooms?: boolean;
}

export type ActiveZoom = ActiveZoomRegion | { region: null; strength: 0 };

export const noZoom: ActiveZoom = { region: null, strength: 0 };

/** When a zoom begins to be felt, is there, begins to go and is gone. */
function placeRamps(region: Span, durations: ZoomDurations) {
  const rampInMs = Math.max(1, durations.zoomInDurationMs ?? referenceZoomInMs);
  const rampOutMs = Math.max(1, durations.zoomOutDurationMs ?? referenceZoomOutMs);
  const rampInStart = region.startMs + RAMP_IN_ANCHOR_MS - referenceZoomInMs + zoomEnvelopeDelayMs;
  let rampInEnd = rampInStart + rampInMs;
  let holdEnd = region.endMs - RAMP_OUT_LEAD_MS + zoomEnvelopeDelayMs;
  if (rampInEnd > holdEnd) {
    // The region is too short for both ramps, so they meet in its middle.
    rampInEnd = (rampInEnd + holdEnd) / 2;
    holdEnd = rampInEnd;
  }
  return { rampInStart, rampInEnd, holdEnd, rampOutEnd: holdEnd + rampOutMs, rampInMs, rampOutMs };
}

function zoomRegionStrength(region: Span, timeMs: number, durations: ZoomDurations): number {
  const ramps = placeRamps(region, durations);
  const { rampInStart, rampInEnd, holdEnd, rampOutEnd } = ramps;
  if (timeMs < rampInStart || timeMs > rampOutEnd) return 0;
  if (timeMs < rampInEnd) return easeZoom((timeMs - rampInStart) / ramps.rampInMs);
  if (timeMs <= holdEnd) return 1;
  return 1 - easeZoom((timeMs - holdEnd) / ramps.rampOutMs);
}

interface Connections {
  inOrder: ZoomConnection[];
  /** By the id of the region that a connection leaves or enters. */
  leaving: Map<string, ZoomConnection>;
  entering: Map<string, ZoomConnection>;
}

/**
 * Region lists are replaced and never changed, so the connections of a list are worked out only
 * once.
 */
const connectionsOfRegions = new WeakMap<readonly ZoomRegion[], Connections>();

function connectionsOf(regions: readonly ZoomRegion[]): Connections {
  let connections = connectionsOfRegions.get(regions);
  if (!connections) {
    connections = findConnections(regions);
    connectionsOfRegions.set(regions, connections);
  }
  return connections;
}

function findConnections(regions: readonly ZoomRegion[]): Connections {
  const connections: Connections = { inOrder: [], leaving: new Map(), entering: new Map() };
  const sorted = regions.toSorted((a, b) => a.startMs - b.startMs);
  for (let index = 1; index < sorted.length; index++) {
    const currentRegion = sorted[index - 1]!;
    const nextRegion = sorted[index]!;
    if (nextRegion.startMs - currentRegion.endMs > CONNECTION_GAP_MS) continue;
    const transitionStart = currentRegion.endMs + zoomEnvelopeDelayMs;
    const transitionEnd = transitionStart + CONNECTION_MS;
    const connection = { currentRegion, nextRegion, transitionStart, transitionEnd };
    connections.inOrder.push(connection);
    if (!connections.leaving.has(currentRegion.id)) {
      connections.leaving.set(currentRegion.id, connection);
    }
    if (!connections.entering.has(nextRegion.id)) {
      connections.entering.set(nextRegion.id, connection);
    }
  }
  return connections;
}

function connectedStrength(
  region: ZoomRegion,
  timeMs: number,
  durations: ZoomDurations,
  connections: Connections,
): number {
  const isHolding = timeMs >= region.endMs - RAMP_OUT_LEAD_MS + zoomEnvelopeDelayMs;
  const leaving = connections.leaving.get(region.id);
  if (leaving) {
    if (timeMs >= leaving.transitionStart) return 0;
    if (isHolding) return 1;
  }
  const entering = connections.entering.get(region.id);
  if (entering) {
    if (timeMs < entering.transitionStart) return 0;
    if (!isHolding) return 1;
  }
  return zoomRegionStrength(region, timeMs, durations);
}

/** The zoom in force: the strongest, and of equally strong ones the one that starts last. */
export function findActiveZoomRegion(
  regions: readonly ZoomRegion[],
  timeMs: number,
  options: ZoomOptions,
): ActiveZoom {
  const connections = options.connectZooms ? connectionsOf(regions) : null;
  for (const { nextRegion, transitionEnd } of connections?.inOrder ?? []) {
    // The camera has arrived before the next region begins.
    if (transitionEnd <= timeMs && timeMs < nextRegion.startMs) return activate(nextRegion, 1);
  }

  let best: ZoomRegion | null = null;
  let bestStrength = 0;
  for (const region of regions) {
    const strength = connections
      ? connectedStrength(region, timeMs, options, connections)
      : zoomRegionStrength(region, timeMs, options);
    if (strength <= 0 || strength < bestStrength) continue;
    if (best && strength === bestStrength && region.startMs <= best.startMs) continue;
    best = region;
    bestStrength = strength;
  }
  return best ? activate(best, bestStrength) : noZoom;
}

function activate(region: ZoomRegion, strength: number): ActiveZoomRegion {
  const focus: ZoomFocus = clampRegionFocus(region, ZOOM_DEPTH_SCALES[region.depth]);
  return { region: { ...region, focus }, strength };
}

/** When a zoom begins or ends to change; in between, one at rest stays as it is. */
export function listZoomChanges(
  regions: readonly ZoomRegion[],
  options: ZoomOptions,
): { timeMs: number }[] {
  const changes = regions.flatMap((region) => {
    const { rampInStart, rampInEnd, holdEnd, rampOutEnd } = placeRamps(region, options);
    const releaseMs = region.endMs - RAMP_OUT_LEAD_MS + zoomEnvelopeDelayMs;
    return [rampInStart, rampInEnd, holdEnd, rampOutEnd, releaseMs, region.startMs];
  });
  const connections = options.connectZooms ? connectionsOf(regions).inOrder : [];
  const handovers = connections.flatMap((each) => [each.transitionStart, each.transitionEnd]);
  return [...changes, ...handovers].toSorted((a, b) => a - b).map((timeMs) => ({ timeMs }));
}
