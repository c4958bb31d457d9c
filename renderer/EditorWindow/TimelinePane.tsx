import { useEditorStores } from './document/EditorStoresProvider';
import { TimelineEditor } from './timeline/TimelineEditor';

export function TimelinePane() {
  const { timelineRef } = useEditorStores().ui.getState();
  return (
    // The lit edge tells that the timeline's keys work.
    <div className="h-[15%] min-h-40 shrink-0 border-t border-line bg-canvas transition-colors has-[[data-timeline]:focus]:border-accent/70">
      <TimelineEditor ref={timelineRef} />
    </div>
  );
}
