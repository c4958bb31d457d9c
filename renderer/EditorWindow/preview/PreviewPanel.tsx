import { useEditorUiState } from '../document/EditorStoresProvider';
import { LoadingNotice } from './LoadingNotice';
import { PreviewPlayerBinding } from './PreviewPlayerBinding';
import { PreviewToolbar } from './PreviewToolbar';
import { TransportBar } from './TransportBar';

/** The middle of the editor: the preview with its tools. Needs an `EditorProvider` above it. */
export function PreviewPanel() {
  const isReady = useEditorUiState((state) => state.isPreviewReady);
  return (
    <section className="@container flex size-full min-h-0 min-w-0 flex-col">
      <PreviewToolbar />
      <div className="relative min-h-0 grow px-4">
        <PreviewPlayerBinding />
        {!isReady && <LoadingNotice />}
      </div>
      <TransportBar />
    </section>
  );
}
