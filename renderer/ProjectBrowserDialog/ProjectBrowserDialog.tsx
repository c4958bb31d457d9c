/*
 * Shows the saved projects as a grid of cards, either floating beside an anchor or inline in the
 * parent element. Both forms draw the same Panel; the floating one adds a measured place and looks
 * after the focus. The owner holds the open state: presses outside and the Escape key only ask for
 * closing through onOpenChange, and a chosen card only reports its path through onOpenProject.
 */
import { FilmStripIcon } from '@phosphor-icons/react';
import { type ComponentProps, type RefObject, useEffect, useRef, useState } from 'react';
import type { ProjectLibrary, ProjectLibraryEntry } from '../../bridge/records/projects';
import { useI18n } from '../locales/i18n';
import { nameFilm } from '../locales/nameFilm';
import { Button } from '../ui/Button';
import { classNames } from '../ui/classNames';
import { floatingCard } from '../ui/floating';
import { ScrollArea } from '../ui/ScrollArea';
import { ProjectThumbnail } from './ProjectThumbnail';
import type { PanelDirection } from './placeProjectBrowser';
import { usePanelPlace } from './usePanelPlace';

/** How many projects are shown at first. A button shows the others. */
const FIRST_ENTRIES = 24;

/**
 * The library's own fields are part of the props, so an owner can spread a listing into the
 * dialog, and the dialog spreads it on to the panel.
 */
interface PanelProps extends ProjectLibrary {
  onOpenProject(path: string): void;
  /** Offers to open a file that isn't in the list. */
  onImportFile?(): void;
}

interface ProjectBrowserDialogProps extends PanelProps {
  open: boolean;
  /**
   * Called with false only. Opening is up to the owner, and the panel stays until the owner passes
   * open as false.
   */
  onOpenChange(open: boolean): void;
  /** "inline" shows the list within its parent element. */
  renderMode?: 'floating' | 'inline';
  /**
   * The element beside which a floating panel stands. Pressing this element doesn't close the
   * panel.
   */
  anchorRef?: { readonly current: HTMLElement | null };
  /**
   * Read by the floating panel only; an inline list stands where its parent puts it.
   */
  preferredDirection?: PanelDirection;
}

function ProjectCard({ entry, onOpen }: { entry: ProjectLibraryEntry; onOpen(): void }) {
  const { t } = useI18n();
  // Used for the label and for the title attribute, so a name that the label cuts off can still be
  // read in full.
  const name = nameFilm(entry.name);
  return (
    <button
      type="button"
      title={name}
      onClick={onOpen}
      className="group min-w-0 rounded-tile p-1 text-left transition-colors hover:bg-control-hover"
    >
      <span className="relative grid aspect-16/10 place-items-center overflow-hidden rounded-control bg-control shadow-[inset_0_0_0_1px_var(--line)]">
        <ProjectThumbnail entry={entry}>
          <span className="flex flex-col items-center gap-1 text-xs text-faint">
            <FilmStripIcon size={20} />
            {t('dialogs.projects.noPreview')}
          </span>
        </ProjectThumbnail>
        {entry.isCurrent && (
          <span className="absolute top-1 right-1 rounded-tag bg-accent px-1.5 text-xs font-semibold text-accent-ink">
            {t('dialogs.projects.current')}
          </span>
        )}
      </span>
      <span className="block truncate px-1 pt-1.5 pb-0.5 text-sm font-medium">{name}</span>
    </button>
  );
}

/**
 * It is unmounted whenever the dialog closes, so showsAll starts at false again with the next
 * opening.
 */
function Panel({
  ref,
  entries,
  isOutOfReach,
  onOpenProject,
  onImportFile,
  className,
  ...frame
}: PanelProps & ComponentProps<'div'>) {
  const { t } = useI18n();
  const [showsAll, setShowsAll] = useState(false);
  const gridRef = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // The button that had the focus is gone, and the keys go on where it stood.
    const next = showsAll && gridRef.current?.children[FIRST_ENTRIES];
    // Cards 0 to 23 were there before, so index 24 is the first new one. While showsAll is false,
    // "next" is false too and the focus isn't touched. Without preventScroll the list could jump
    // under the user.
    if (next instanceof HTMLElement) next.focus({ preventScroll: true });
  }, [showsAll]);
  // With 30 entries, 24 are shown and the button offers all 30. With 24 or fewer, slice returns
  // the whole list and the button below is left out.
  const shown = showsAll ? entries : entries.slice(0, FIRST_ENTRIES);
  return (
    <div
      ref={ref}
      className={classNames('flex flex-col text-ink outline-none', className)}
      {...frame}
    >
      <div className="flex h-12 shrink-0 items-center justify-between pr-2 pl-4">
        <h2 className="text-lg font-semibold">{t('dialogs.projects.title')}</h2>
        {onImportFile && (
          <Button variant="ghost" size="sm" onClick={onImportFile}>
            {t('dialogs.projects.import')}
          </Button>
        )}
      </div>
      {entries.length === 0 ? (
        <p className="px-3.5 pt-5 pb-9 text-center text-base text-faint">
          {t(isOutOfReach ? 'dialogs.projects.away' : 'dialogs.projects.none')}
        </p>
      ) : (
        <ScrollArea>
          <div ref={gridRef} className="grid grid-cols-2 gap-0.5 p-2 pt-0">
            {shown.map((entry) => (
              <ProjectCard
                key={entry.path}
                entry={entry}
                onOpen={() => onOpenProject(entry.path)}
              />
            ))}
          </div>
          {shown.length < entries.length && (
            <div className="flex justify-center p-2 pt-0">
              <Button variant="ghost" size="sm" onClick={() => setShowsAll(true)}>
                {t('dialogs.projects.all', { count: entries.length })}
              </Button>
            </div>
          )}
        </ScrollArea>
      )}
    </div>
  );
}

function FloatingPanel({
  ref,
  anchorRef,
  preferredDirection,
  ...panel
}: PanelProps &
  Pick<ProjectBrowserDialogProps, 'anchorRef' | 'preferredDirection'> & {
    /**
     * Required here, because both the placing and the focus handling need the drawn element.
     */
    ref: RefObject<HTMLDivElement | null>;
  }) {
  const { t } = useI18n();
  // Places the panel in a layout effect, which runs before the effect below, so the panel has been
  // measured by the time it takes the focus.
  const place = usePanelPlace(ref, anchorRef, preferredDirection);
  useEffect(() => {
    // Has to be read before the panel takes the focus, or the panel itself would be remembered as
    // the opener.
    const opener = document.activeElement;
    // Kept in a variable because React clears the ref when the panel is removed, which is before
    // this cleanup needs the element.
    const panel = ref.current;
    panel?.focus({ preventScroll: true });
    return () => {
      // Removing a focused element leaves the focus on the body, so body or panel means that the
      // user hasn't moved on, and the opener gets the focus back. If the user has pressed into a
      // text field elsewhere, the focus stays there.
      const isLeft =
        document.activeElement !== document.body && !panel?.contains(document.activeElement);
      if (!isLeft && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [ref]);
  return (
    <Panel
      ref={ref}
      role="dialog"
      tabIndex={-1}
      aria-label={t('dialogs.projects.title')}
      {...panel}
      className={classNames(
        floatingCard,
        'fixed z-30! w-70 max-w-[calc(var(--window-width)-24px)] animate-pop-in',
      )}
      style={place}
    />
  );
}

/** A question about unsaved changes may stand over the list, which is there again after a "Cancel". */
const isCovered = () => document.querySelector('[data-modal]') !== null;

/** The saved projects, to open one of them. */
export default function ProjectBrowserDialog({
  open,
  onOpenChange,
  renderMode = 'floating',
  anchorRef,
  preferredDirection,
  ...panel
}: ProjectBrowserDialogProps) {
  // Shared by both render modes, so the check for outside presses works the same for either.
  const panelRef = useRef<HTMLDivElement>(null);

  useEffect(() => {
    if (!open) return;
    const closeOutside = ({ target }: PointerEvent) => {
      // The anchor counts as part of the panel. Otherwise a press on a button that toggles the
      // panel would close it on pointerdown, and the click that follows could open it again.
      const own = [panelRef.current, anchorRef?.current];
      const isOwn = own.some((element) => target instanceof Node && element?.contains(target));
      if (!isOwn && !isCovered()) onOpenChange(false);
    };
    const closeOnEscape = ({ key }: KeyboardEvent) => {
      // The key isn't stopped here, so other listeners still receive it. With a modal on top,
      // Escape leaves the list open.
      if (key === 'Escape' && !isCovered()) onOpenChange(false);
    };
    // Before anything else: the timeline keeps presses on its blocks to itself.
    window.addEventListener('pointerdown', closeOutside, true);
    window.addEventListener('keydown', closeOnEscape, true);
    // The capture flag has to match the one used for adding, or the listeners would stay on the
    // window.
    return () => {
      window.removeEventListener('pointerdown', closeOutside, true);
      window.removeEventListener('keydown', closeOnEscape, true);
    };
  }, [open, onOpenChange, anchorRef]);

  // Stands below the hooks, which React needs in the same order on every render. Returning null
  // also unmounts the panel, which triggers its return of the focus.
  if (!open) return null;
  return renderMode === 'inline' ? (
    <Panel
      ref={panelRef}
      {...panel}
      className="max-h-[min(400px,var(--radix-popover-content-available-height))] w-75"
    />
  ) : (
    <FloatingPanel
      ref={panelRef}
      {...panel}
      anchorRef={anchorRef}
      preferredDirection={preferredDirection}
    />
  );
}
