import { useEditorStores } from '../document/EditorStoresProvider';

/**
 * Deletes what a panel is about. Its button goes with it, and whoever has pressed that goes on in the
 * timeline.
 */
export function useDeletion(): (remove: () => void) => void {
  const { parts } = useEditorStores();
  return (remove) => {
    remove();
    parts.timelineRef.current?.focus();
  };
}
