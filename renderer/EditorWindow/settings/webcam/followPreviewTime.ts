import type { EditorStores } from '../../document/editorStores';
import type { TimelineProjection } from '../../document/timelineProjection';
import { createWebcamFollower } from '../../preview/playback/webcamFollower';
import { createPreviewCells } from '../../preview/previewCells';
import { createPreviewView } from '../../preview/previewView';

/** Shows in a video of the settings what the webcam shows in the preview, until the end is called. */
export function followPreviewTime(
  { ui }: Pick<EditorStores, 'ui'>,
  projection: Pick<TimelineProjection, 'playedPlace'>,
  webcam: Pick<Parameters<typeof createWebcamFollower>[0], 'video' | 'timeOffsetMs' | 'onPicture'>,
): () => void {
  const cells = createPreviewCells();
  const view = createPreviewView();
  const update = () => {
    const { currentTime, isPlaying } = ui.getState();
    const currentTimeMs = 1000 * currentTime;
    cells.currentTimeRef.current = currentTimeMs;
    cells.stretchRef.current = projection.playedPlace?.stretch ?? null;
    view.setState({ currentTimeMs, isPlaying });
  };
  update();
  const stops = [ui.subscribe(update), createWebcamFollower({ ...webcam, cells, view })];
  return () => {
    for (const stop of stops) stop();
  };
}
