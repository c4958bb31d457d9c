import { useEditorStores } from '../document/EditorStoresProvider';

/**
 * Deletes what a panel is about. Its button goes with it, and whoever has pressed that goes on in the
 * timeline.
 */
export function useDeletion(): (remove: () => void) => void {
  const { ui } = useEditorStores();
  return (remove) => {
    remove();
    ui.getState().timelineRef.current?.focus();
  };
}
