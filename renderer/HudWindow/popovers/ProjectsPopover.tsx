/*
 * Shows the project browser in a card above the bar. `trigger` is only an anchor here, so clicking
 * it doesn't toggle the card; it opens when the coordinator's id becomes 'projects'. Opening a
 * project or dismissing the card leads back to the coordinator.
 */
import { Popover } from 'radix-ui';
import { lazy, type ReactElement, Suspense } from 'react';
import type { ProjectLibrary } from '../../../bridge/records/projects';
import { useI18n } from '../../locales/i18n';
import { risingCard } from '../../ui/floating';
import { useHudInteraction } from '../../ui/launchBar/hudInteraction';
import { aboveBar } from './LaunchPopover';
import { useLaunchPopover } from './launchPopoverCoordinator';

/**
 * Stands outside the component so that its identity survives renders; created inside, it would
 * remount the dialog each time. The module is loaded when the dialog first renders, and until then
 * the card is empty.
 */
const ProjectBrowserDialog = lazy(() => import('../../ProjectBrowserDialog/ProjectBrowserDialog'));

interface ProjectsPopoverProps extends ProjectLibrary {
  /** Where the popover stands; it is opened only from the more menu. */
  trigger: ReactElement;
  onOpenProject(path: string): void;
}

/**
 * What remains in `library` goes to the dialog untouched, so a field added to `ProjectLibrary`
 * reaches it without a change here.
 */
export function ProjectsPopover({ trigger, onOpenProject, ...library }: ProjectsPopoverProps) {
  const { t } = useI18n();
  const { onMouseEnter } = useHudInteraction();
  const { open, onOpenChange, close } = useLaunchPopover('projects');
  return (
    <Popover.Root open={open} onOpenChange={onOpenChange}>
      <Popover.Anchor asChild>{trigger}</Popover.Anchor>
      <Popover.Portal>
        <Popover.Content
          {...aboveBar}
          aria-label={t('dialogs.projects.title')}
          data-hud-interactive=""
          data-window-shape=""
          onMouseEnter={onMouseEnter}
          className={risingCard}
        >
          <Suspense fallback={null}>
            <ProjectBrowserDialog
              open
              onOpenChange={onOpenChange}
              {...library}
              renderMode="inline"
              onOpenProject={(path) => {
                onOpenProject(path);
                // Doesn't wait for the project to load, since `onOpenProject` returns nothing to
                // wait for.
                close();
              }}
            />
          </Suspense>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
