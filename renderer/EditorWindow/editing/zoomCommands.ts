/*
 * Turns what the user does with zooms into changes of the timeline state, and keeps the open
 * settings section in step with the selection. Adding, by hand or from a suggestion, goes through
 * one path that takes a new id and ends the pending automatic suggestion. A focus is stored
 * together with the crop it was placed in, so the two have to be written at the same time. Span
 * changes and removal come from the commands shared with other kinds.
 */
import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import { DEFAULT_CROP_REGION } from '../../project/frameDefaults';
import type { CropRegion, ZoomDepth, ZoomFocus, ZoomMode } from '../../project/types';
import { clampZoomFocus } from '../../project/zoomDefaults';
import type { EditorStores } from '../document/editorStores';
import { takeRegionId } from '../document/regionNumbers';
import { NO_SELECTION } from '../document/timelineStore';
import { createRegionCommands, selectRegion } from './regionCommands';
import { changeRegion, createZoom } from './regionEdits';
import { followSelection, leaveSection } from './selection';

export function createZoomCommands({
  timeline,
  appearance,
  project,
  ui,
  regionNumbers,
  automaticEdits,
}: Pick<
  EditorStores,
  'timeline' | 'appearance' | 'project' | 'ui' | 'regionNumbers' | 'automaticEdits'
>) {
  const { setZoomRegions } = timeline.getState();
  const commands = createRegionCommands({ timeline }, 'zoom');

  /** Once the user has added a zoom, no zooms are suggested by themselves for this recording. */
  const endAutomaticSuggestion = () => {
    const { videoPath } = project.getState();
    const { pendingFreshRecordingAutoZoomPathRef: pending, autoSuggestedVideoPathRef } =
      automaticEdits;
    // Leaves both refs alone unless the open video is the one that waits for suggestions.
    // Otherwise its path moves from pending to already suggested.
    if (videoPath === null || pending.current !== videoPath) return;
    autoSuggestedVideoPathRef.current = videoPath;
    pending.current = null;
  };

  const addZoom = (span: TimelineSpan, focus: ZoomFocus, placedIn: CropRegion) => {
    endAutomaticSuggestion();
    const zoom = createZoom(takeRegionId(regionNumbers, 'zoom'), span, focus, placedIn);
    setZoomRegions((zooms) => [...zooms, zoom]);
    return zoom;
  };

  // The selected id is read when the change is applied. With nothing selected, the list stays the
  // same.
  const changeSelected = (
    change: Parameters<typeof changeRegion<ReturnType<typeof createZoom>>>[2],
  ) => setZoomRegions((zooms) => changeRegion(zooms, timeline.getState().selectedZoomId, change));

  return {
    handleSelectZoom(id: string | null) {
      if (id === null) {
        timeline.setState({ selectedZoomId: null });
        leaveSection({ ui }, 'zoom');
        return;
      }
      selectRegion({ timeline, ui }, 'zoom', id);
    },
    handleZoomAdded(span: TimelineSpan) {
      // Starts at the middle of the picture, in the crop that applies now.
      const { id } = addZoom(span, { cx: 0.5, cy: 0.5 }, appearance.getState().cropRegion);
      timeline.setState({ ...NO_SELECTION, selectedZoomId: id });
      // Opens the zoom settings only in place of another region's; a section that belongs to no
      // region stays open.
      followSelection({ ui }, 'zoom');
    },
    handleZoomSuggested(span: TimelineSpan, focus: ZoomFocus) {
      // A suggested focus is a place of the pointer, which was recorded on the whole screen.
      addZoom(span, focus, DEFAULT_CROP_REGION);
    },
    handleZoomSpanChange: commands.changeSpan,
    // Moving the focus also renews the crop, since the new place was chosen in the current one.
    handleZoomFocusChange(id: string, focus: ZoomFocus) {
      const placedIn = appearance.getState().cropRegion;
      setZoomRegions((zooms) =>
        changeRegion(zooms, id, () => ({ focus: clampZoomFocus(focus), placedIn })),
      );
    },
    handleZoomDepthChange(depth: ZoomDepth) {
      // The focus is clamped again for the new depth, because the old place was clamped for
      // another one.
      changeSelected((zoom) => ({ depth, focus: clampZoomFocus(zoom.focus, depth) }));
    },
    handleZoomModeChange(mode: ZoomMode) {
      changeSelected(() => ({ mode }));
    },
    handleZoomDelete(...ids: string[]) {
      commands.remove(...ids);
      // The removal has already cleared the selection if its zoom is gone. While another zoom is
      // still selected, the section stays open.
      if (timeline.getState().selectedZoomId === null) leaveSection({ ui }, 'zoom');
    },
  };
}

export type ZoomCommands = ReturnType<typeof createZoomCommands>;
