import { useEditorStores } from '../document/EditorStoresProvider';

/**
 * Deletes what a panel is about. The panel's button disappears with it, so the focus moves to the
 * timeline.
 */
export function useDeletion(): (remove: () => void) => void {
  const { parts } = useEditorStores();
  return (remove) => {
    remove();
    parts.timelineRef.current?.focus();
  };
}
