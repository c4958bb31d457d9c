import type { PointerEvent, Ref } from 'react';
import { useTimelineState } from '../document/EditorStoresProvider';
import type { TimelineControls } from '../document/windowParts';
import { useEditingController, useTimelineProjection } from '../editing/EditorProvider';

export interface TimelineEditorProps {
  ref: Ref<TimelineControls>;
}

export function TimelineEditor(_props: TimelineEditorProps) {
  const { playback } = useEditingController();
  const clips = useTimelineState((state) => state.clipRegions);
  const duration = useTimelineProjection((projection) => projection.timelineDuration);
  const playhead = useTimelineProjection((projection) => projection.timelinePlayheadTime);
  if (!(duration > 0)) return null;

  const percent = (seconds: number) => `${(100 * seconds) / duration}%`;
  const seek = (event: PointerEvent<HTMLElement>) => {
    if (event.buttons !== 1) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    const { left, width } = event.currentTarget.getBoundingClientRect();
    const share = Math.min(1, Math.max(0, (event.clientX - left) / width));
    playback.handleTimelineSeek(share * duration);
  };
  return (
    <div className="flex size-full items-center px-6">
      <div className="relative h-12 grow" onPointerDown={seek} onPointerMove={seek}>
        {clips.map((clip) => (
          <div
            key={clip.id}
            className="absolute inset-y-0 rounded-control border border-track-clip/50 bg-track-clip/20"
            style={{
              left: percent(clip.startMs / 1000),
              width: percent((clip.endMs - clip.startMs) / 1000),
            }}
          />
        ))}
        <div
          className="absolute -inset-y-3 w-0.5 -translate-x-1/2 rounded-full bg-ink"
          style={{ left: percent(playhead) }}
        />
      </div>
    </div>
  );
}
