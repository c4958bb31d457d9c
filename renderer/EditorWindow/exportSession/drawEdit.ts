import { computeAspectTargetSize } from '../../export/exportSize';
import type { Size } from '../../export/types';
import { timelineMsToOutputMs } from '../../mediaTiming/film';
import type { FilmMoment } from '../../mediaTiming/filmFrames';
import { type ExportSource, snapshotEdit } from './prepareExport';

/** Drawn at once as small as a thumbnail, captions would be as large as their smallest size allows. */
const DRAWN_PER_SHOWN_PIXEL = 4;

/** What an export shows at the playhead, as large as it fits into the room; null without a video. */
export async function drawEdit(
  source: Pick<ExportSource, 'stores' | 'editing' | 'smoke'>,
  room: Size,
): Promise<HTMLCanvasElement | null> {
  const { ui, parts } = source.stores;
  const { aspectRatio } = ui.getState();
  const video = parts.videoPlaybackRef.current?.video;
  if (!video?.videoWidth) return null;
  const { videoWidth, videoHeight, currentTime } = video;
  const edit = snapshotEdit(source);
  const { playedPlace, timelinePlayheadTime } = source.editing.projection;
  const moment: FilmMoment = {
    sourceMs: 1000 * currentTime,
    outputMs: timelineMsToOutputMs(edit.film, 1000 * timelinePlayheadTime),
    durationMs: 0,
    passage: playedPlace?.stretch.passage ?? 0,
    isJoint: true,
  };
  const full = computeAspectTargetSize(videoWidth, videoHeight, aspectRatio, edit.cropRegion);
  const scale = Math.min(room.width / full.width, room.height / full.height);
  const small = createCanvas(full.width * scale, full.height * scale);

  const { CpuExportRenderer } = await import('../../export/picture/CpuExportRenderer');
  const compositor = new CpuExportRenderer({
    ...edit,
    width: DRAWN_PER_SHOWN_PIXEL * small.canvas.width,
    height: DRAWN_PER_SHOWN_PIXEL * small.canvas.height,
    videoWidth,
    videoHeight,
  });
  // A frame that is taken from the element itself would lose the information how the picture has to
  // be turned.
  const picture = createCanvas(videoWidth, videoHeight);
  picture.drawImage(video, 0, 0);
  const frame = new VideoFrame(picture.canvas, { timestamp: 0 });
  try {
    await compositor.initialize();
    await compositor.renderFrame(frame, moment);
    const drawn = compositor.takeFrame({ timestamp: 0 });
    small.drawImage(drawn, 0, 0, small.canvas.width, small.canvas.height);
    drawn.close();
    return small.canvas;
  } finally {
    frame.close();
    compositor.destroy();
  }
}

function createCanvas(width: number, height: number): CanvasRenderingContext2D {
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width));
  canvas.height = Math.max(1, Math.round(height));
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  return context;
}
