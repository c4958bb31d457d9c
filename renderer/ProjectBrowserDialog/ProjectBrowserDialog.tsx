import { FilmStripIcon } from '@phosphor-icons/react';
import { useEffect, useRef, useState } from 'react';
import type { ProjectLibraryEntry } from '../../bridge/records/projects';
import { resolvePlayableMediaUrl } from '../projectPersistence/resolvePlayableMediaUrl';
import { ScrollArea } from '../ui/ScrollArea';

const maxEntries = 24;

export interface ProjectBrowserDialogProps {
  open: boolean;
  onOpenChange(open: boolean): void;
  entries: readonly ProjectLibraryEntry[];
  onOpenProject(path: string): void;
  /** Stands in the flow of its owner. */
  renderMode: 'inline';
}

function Thumbnail({ path }: { path: string | null }) {
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    if (!path) return;
    let isCurrent = true;
    void resolvePlayableMediaUrl(path).then((resolved) => isCurrent && setUrl(resolved));
    return () => {
      isCurrent = false;
    };
  }, [path]);
  if (!path) {
    return (
      <span className="flex flex-col items-center gap-1 text-xs text-faint">
        <FilmStripIcon size={20} />
        No preview yet
      </span>
    );
  }
  return url && <img src={url} alt="" className="size-full object-cover" />;
}

function ProjectCard({ entry, onOpen }: { entry: ProjectLibraryEntry; onOpen(): void }) {
  return (
    <button
      type="button"
      title={entry.name}
      onClick={onOpen}
      className="group min-w-0 rounded-[10px] p-1 text-left transition-colors hover:bg-control-hover"
    >
      <span className="relative grid aspect-16/10 place-items-center overflow-hidden rounded-control bg-control shadow-[inset_0_0_0_1px_var(--line)]">
        <Thumbnail path={entry.thumbnailPath} />
        {entry.isCurrent && (
          <span className="absolute top-1 right-1 rounded-tag bg-accent px-1.5 text-[10px] font-semibold text-accent-ink">
            Current
          </span>
        )}
      </span>
      <span className="block truncate px-1 pt-1.5 pb-0.5 text-sm font-medium">{entry.name}</span>
    </button>
  );
}

/** The saved projects, to open one of them. */
export default function ProjectBrowserDialog(props: ProjectBrowserDialogProps) {
  const { open, onOpenChange, entries, onOpenProject } = props;
  const panelRef = useRef<HTMLDivElement>(null);

  useEffect(() => {
    if (!open) return;
    const closeOutside = ({ target }: PointerEvent) => {
      if (!(target instanceof Node && panelRef.current?.contains(target))) onOpenChange(false);
    };
    const closeOnEscape = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') onOpenChange(false);
    };
    window.addEventListener('pointerdown', closeOutside);
    window.addEventListener('keydown', closeOnEscape);
    return () => {
      window.removeEventListener('pointerdown', closeOutside);
      window.removeEventListener('keydown', closeOnEscape);
    };
  }, [open, onOpenChange]);

  if (!open) return null;
  return (
    <div
      ref={panelRef}
      role="dialog"
      aria-label="Projects"
      className="flex max-h-100 w-75 flex-col text-ink"
    >
      <h2 className="px-3.5 pt-3 pb-1 text-base font-semibold">Projects</h2>
      {entries.length === 0 ? (
        <p className="px-3.5 pt-6 pb-9 text-center text-base text-faint">No saved projects yet</p>
      ) : (
        <ScrollArea viewportClassName="max-h-90">
          <div className="grid grid-cols-2 gap-0.5 p-2 pt-1">
            {entries.slice(0, maxEntries).map((entry) => (
              <ProjectCard
                key={entry.path}
                entry={entry}
                onOpen={() => onOpenProject(entry.path)}
              />
            ))}
          </div>
        </ScrollArea>
      )}
    </div>
  );
}
