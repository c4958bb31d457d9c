import type { DragEvent } from 'react';
import { useProjectController } from './EditorProvider';

/** For an element that takes a video or project from the desktop, as the import does. */
export function useFileDrop() {
  const { handleImportDroppedFile } = useProjectController().openActions;
  return {
    onDragOver(event: DragEvent) {
      if (event.dataTransfer.types.includes('Files')) event.preventDefault();
    },
    onDrop(event: DragEvent) {
      event.preventDefault();
      void handleImportDroppedFile();
    },
  };
}
