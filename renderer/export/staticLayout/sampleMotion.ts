/*
 * Records where camera and cursor are in each frame of the film, so that a program outside the
 * page can repeat the motion. `describeMotion` decides whether the edit needs this and adds the
 * cursor images, while `sampleMotion` takes one `SceneMotion` through the frames in film order.
 */
import { cursorTypes } from '../../../bridge/records/recording';
import type {
  GraphicsCardLayout,
  StaticLayoutCursorSample,
  ZoomTelemetrySample,
} from '../../../bridge/records/staticLayoutExport';
import type { Film } from '../../mediaTiming/film';
import { listFilmFrames } from '../../mediaTiming/filmFrames';
import { buildCursorAtlas } from '../../scene/cursor/cursorAtlas';
import type { SceneLayout } from '../../scene/frame/frameLayout';
import { SceneMotion } from '../picture/SceneMotion';
import type { ExportRendererConfig } from '../types';

/** Camera and cursor in each frame, as the page itself would draw them. */
export function sampleMotion(
  config: ExportRendererConfig,
  layout: SceneLayout,
  film: Film,
  frameRate: number,
) {
  const motion = new SceneMotion(config, layout);
  const { x: left, y: top, width, height } = layout.maskRect;
  const zoom: ZoomTelemetrySample[] = [];
  const cursors: (StaticLayoutCursorSample & { height: number })[] = [];
  // Outlives the single frame: while the cursor is missing, its last place is repeated with
  // `visible` false. Before it first appears, the zeros stand.
  let place = { cx: 0, cy: 0, cursorTypeIndex: 0, height: 0 };
  for (const frame of listFilmFrames(film, frameRate)) {
    const { camera, cursor: moved } = motion.advance(frame);
    const { outputMs: timeMs } = frame;
    zoom.push({ timeMs, scale: camera.scale, x: camera.x, y: camera.y });
    const cursor = moved?.cursor;
    if (cursor) {
      // Relative to the mask: with its left edge at 100 and a width of 800, a cursor at x 300 gets
      // `cx` 0.25. A type that isn't listed gives -1, which is raised to the first entry.
      place = {
        cx: (cursor.x - left) / width,
        cy: (cursor.y - top) / height,
        cursorTypeIndex: Math.max(0, cursorTypes.indexOf(cursor.type)),
        height: cursor.height,
      };
    }
    // The scale is a placeholder until the greatest height is known, after the loop.
    cursors.push({ timeMs, ...place, bounceScale: 1, visible: Boolean(cursor) });
  }
  // It is only smaller for a moment, after a click.
  const fullHeight = cursors.reduce((highest, cursor) => Math.max(highest, cursor.height), 0);
  // With a full height of 40, a cursor drawn 30 high gets 0.75. Samples without a height get 1,
  // which also avoids dividing zero by zero when no cursor was seen.
  const samples = cursors.map(({ height: drawnHeight, ...sample }) => ({
    ...sample,
    bounceScale: drawnHeight > 0 ? drawnHeight / fullHeight : 1,
  }));
  return { zoom, samples, cursorHeight: fullHeight };
}

/** What only a program for graphics cards can draw; nothing of it where the edit has none. */
export async function describeMotion(
  config: ExportRendererConfig,
  layout: SceneLayout,
  film: Film,
  frameRate: number,
): Promise<Pick<GraphicsCardLayout, 'cursor' | 'zoom'>> {
  const hasCursor = config.showCursor && config.cursorTelemetry.length > 0;
  // Regions are grouped by passage, so the groups are flattened first; a list of empty groups is
  // no zoom.
  const hasZoom = config.zoomRegions.flat().length > 0;
  if (!hasCursor && !hasZoom) return {};
  const { zoom, samples, cursorHeight: height } = sampleMotion(config, layout, film, frameRate);
  const atlas = hasCursor ? await buildCursorAtlas(config.cursorStyle) : null;
  // Fails rather than leaving the cursor out of the video. `renderWholeVideo` then reports a skip
  // reason, and the page can draw the frames.
  if (hasCursor && !atlas) throw new Error('The cursor images could not be drawn');
  return {
    zoom: hasZoom ? zoom : undefined,
    cursor: atlas
      ? { samples, height, atlasPngDataUrl: atlas.dataUrl, atlasEntries: atlas.entries }
      : undefined,
  };
}
