/*
 * Lists the user's projects as cards with picture, name and age, or says why there are none. A
 * click opens the project through the bridge and then moves on to the editor. The entries come
 * from the parent and are shown in the order given.
 */
import { FilmStripIcon } from '@phosphor-icons/react';
import { getBridge } from '../../bridge/page';
import type { ProjectLibrary, ProjectLibraryEntry } from '../../bridge/records/projects';
import { useI18n } from '../locales/i18n';
import { nameFilm } from '../locales/nameFilm';
import { ProjectThumbnail } from '../ProjectBrowserDialog/ProjectThumbnail';
import { toast } from '../ui/toasts';
import { formatRelativeTime } from './formatRelativeTime';

/**
 * The editor is entered after success alone, so a project that can't be opened leaves the user on
 * this page. Cancelling is silent; another refusal shows its message, if it has one.
 */
async function openProject(path: string) {
  const bridge = getBridge();
  const opened = await bridge.openProjectFileAtPath(path);
  if (opened.success) await bridge.switchToEditor();
  else if (!opened.canceled && opened.message) toast.error(opened.message);
}

function ProjectCard({ project }: { project: ProjectLibraryEntry }) {
  const i18n = useI18n();
  // The file's path serves as the tooltip, which tells apart projects of the same name.
  const { path, name, updatedAt } = project;
  return (
    <button
      type="button"
      title={path}
      onClick={() => void openProject(path).catch((error: unknown) => console.warn(error))}
      className="group min-w-0 rounded-panel text-left"
    >
      <span className="relative grid aspect-video place-items-center overflow-hidden rounded-panel bg-control shadow-button transition duration-200 after:pointer-events-none after:absolute after:inset-0 after:rounded-panel after:shadow-[inset_0_0_0_1px_var(--line)] group-hover:-translate-y-0.5 group-hover:shadow-popover">
        <ProjectThumbnail entry={project}>
          <FilmStripIcon size={26} className="text-faint" />
        </ProjectThumbnail>
      </span>
      <span className="mt-2 block truncate px-0.5 text-base font-medium">{nameFilm(name)}</span>
      <span className="block px-0.5 text-sm text-faint">{formatRelativeTime(updatedAt, i18n)}</span>
    </button>
  );
}

export function LocalProjectsSection({ entries, isOutOfReach }: ProjectLibrary) {
  const { t } = useI18n();
  const title = t('home.projects.title');
  // A column is at least a quarter of the width left after three gaps, 60px in all, so no more
  // than four fit: at 1000px that is 235px each. Below 580px the minimum of 130px takes over, and
  // the rows get fewer cards.
  return (
    <section aria-label={title}>
      <h2 className="mb-3 text-lg font-semibold">{title}</h2>
      {entries.length === 0 ? (
        <p className="flex items-center gap-3 rounded-panel border border-dashed border-line-strong px-5 py-6 text-base text-muted">
          <FilmStripIcon size={20} className="text-faint" />
          {t(isOutOfReach ? 'dialogs.projects.away' : 'home.projects.empty')}
        </p>
      ) : (
        <div className="grid grid-cols-[repeat(auto-fill,minmax(max(130px,calc((100%-60px)/4)),1fr))] gap-5">
          {entries.map((project) => (
            <ProjectCard key={project.path} project={project} />
          ))}
        </div>
      )}
    </section>
  );
}
