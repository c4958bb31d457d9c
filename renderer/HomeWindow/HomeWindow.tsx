import type { ReactNode } from 'react';
import { getBridge } from '../../bridge/page';
import { EditArt, RecordArt } from './StartCardArt';

async function editVideo() {
  const bridge = getBridge();
  const picked = await bridge.openVideoFilePicker({ includeProjects: false });
  if (!picked.success || !picked.path) return;
  await bridge.setCurrentVideoPath(picked.path);
  await bridge.switchToEditor();
}

/** Dismissing a dialog or a closed window is no reason for a message. */
function run(action: () => Promise<unknown>) {
  return () => void action().catch((error: unknown) => console.warn(error));
}

interface StartCardProps {
  art: ReactNode;
  title: string;
  text: string;
  onClick(): void;
}

function StartCard({ art, title, text, onClick }: StartCardProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="group relative flex flex-col overflow-hidden rounded-dialog bg-panel text-left shadow-popover transition duration-200 after:pointer-events-none after:absolute after:inset-0 after:rounded-dialog after:shadow-[inset_0_0_0_1px_var(--line)] hover:-translate-y-0.5 hover:bg-raised hover:shadow-dialog"
    >
      <span aria-hidden className="block h-56 w-full">
        {art}
      </span>
      <span className="block px-6 pt-5 pb-6">
        <span className="block text-lg font-semibold">{title}</span>
        <span className="mt-1 block text-base text-muted">{text}</span>
      </span>
    </button>
  );
}

export default function HomeWindow() {
  return (
    <main className="grid h-full place-items-center bg-[radial-gradient(60rem_32rem_at_50%_-8rem,var(--accent-soft),transparent)] px-12">
      <div className="w-full max-w-3xl animate-rise-in">
        <header className="mb-9 flex items-center gap-4">
          <img src="/app-icons/quillary-128.png" alt="" width={52} height={52} />
          <div>
            <h1 className="text-2xl font-semibold tracking-tight">Quillary</h1>
            <p className="text-lg text-muted">Record, edit and narrate your next Quillary video.</p>
          </div>
        </header>
        <div className="grid grid-cols-2 gap-5">
          <StartCard
            art={<RecordArt />}
            title="Record a video"
            text="Open the recording bar and capture your screen."
            onClick={run(() => getBridge().quillary.showRecorder())}
          />
          <StartCard
            art={<EditArt />}
            title="Edit a video"
            text="Pick a video file and open it in the editor."
            onClick={run(editVideo)}
          />
        </div>
      </div>
    </main>
  );
}
