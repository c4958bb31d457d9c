import { FilmStripIcon, RecordIcon } from '@phosphor-icons/react';
import type { ReactNode } from 'react';
import { getBridge } from '../../bridge/page';

async function editVideo() {
  const bridge = getBridge();
  const picked = await bridge.openVideoFilePicker({ includeProjects: false });
  if (!picked.success || !picked.path) return;
  await bridge.setCurrentVideoPath(picked.path);
  await bridge.switchToEditor();
}

function Action(props: { icon: ReactNode; title: string; text: string; onClick(): void }) {
  return (
    <button
      type="button"
      onClick={props.onClick}
      className="flex w-64 flex-col items-start gap-1 rounded-dialog bg-panel p-5 text-left shadow-[inset_0_0_0_1px_var(--line)] transition-colors hover:bg-raised"
    >
      <span className="mb-3">{props.icon}</span>
      <span className="text-lg font-semibold">{props.title}</span>
      <span className="text-base text-muted">{props.text}</span>
    </button>
  );
}

export default function HomeWindow() {
  return (
    <main className="grid h-full place-content-center gap-8">
      <h1 className="text-2xl font-semibold tracking-tight">Quillary</h1>
      <div className="flex gap-4">
        <Action
          icon={<RecordIcon size={28} weight="fill" className="text-record" />}
          title="Record a video"
          text="Open the recording bar and capture your screen."
          onClick={() => void getBridge().quillary.showRecorder()}
        />
        <Action
          icon={<FilmStripIcon size={28} weight="fill" className="text-accent-text" />}
          title="Edit a video"
          text="Pick a video file and open it in the editor."
          onClick={() => void editVideo().catch(() => {})}
        />
      </div>
    </main>
  );
}
