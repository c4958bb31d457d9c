import { useEditorStores } from './document/EditorStoresProvider';
import { TimelineEditor } from './timeline/TimelineEditor';

export function TimelinePane() {
  const { timelineRef } = useEditorStores().ui.getState();
  return (
    <section className="h-[15%] min-h-40 shrink-0 border-t border-line bg-canvas">
      <TimelineEditor ref={timelineRef} />
    </section>
  );
}
