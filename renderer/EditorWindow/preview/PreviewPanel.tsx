import { PreviewPlayerBinding } from './PreviewPlayerBinding';
import { PreviewToolbar } from './PreviewToolbar';
import { TransportBar } from './TransportBar';

export interface PreviewPanelProps {
  /** An export runs that needs the machine for itself. */
  suspendRendering?: boolean;
}

/** The middle of the editor: the preview with its tools. Needs an `EditorProvider` above it. */
export function PreviewPanel({ suspendRendering = false }: PreviewPanelProps) {
  return (
    <section className="@container flex size-full min-h-0 min-w-0 flex-col">
      <PreviewToolbar />
      <div className="min-h-0 grow px-4">
        <PreviewPlayerBinding suspendRendering={suspendRendering} />
      </div>
      <TransportBar />
    </section>
  );
}
