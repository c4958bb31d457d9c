/*
 * Shows the announcements without a presentation one at a time in a dialog, with arrows and dots
 * to move between them. The list comes from useAnnouncements; the wanted position and the closed
 * flag are local state, and the current entry is worked out from them on each render. The list can
 * get shorter under an open dialog, so the position is clamped and the last entry is remembered
 * for when nothing is left.
 */
import { CaretLeftIcon, CaretRightIcon } from '@phosphor-icons/react';
import { useEffect, useState } from 'react';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { classNames } from '../../ui/classNames';
import { DialogCloseButton, DialogDescription, DialogFrame, DialogTitle } from '../../ui/Dialog';
import { IconButton } from '../../ui/IconButton';
import { ActionIcon } from './ActionIcon';
import { AnnouncementMedia } from './AnnouncementMedia';
import type { AnnouncementControls } from './announcement';
import { useAnnouncements, useDisplayTime, useImpression } from './useAnnouncements';

function Navigation({
  count,
  position,
  controls,
  onGoTo,
}: {
  count: number;
  position: number;
  controls: AnnouncementControls;
  onGoTo(position: number): void;
}) {
  const { t } = useI18n();
  // Only an explicit false turns a control off; a missing field leaves it on.
  const hasArrows = controls.navigation !== false;
  const hasDots = controls.indicators !== false;
  if (count < 2 || (!hasArrows && !hasDots)) return null;
  // Both arrows wrap around. Adding count keeps the remainder from going negative: with 3 entries,
  // previous at position 0 gives (0 - 1 + 3) % 3 = 2, and next at position 2 gives (2 + 1 + 3) % 3
  // = 0.
  const arrow = (key: 'previous' | 'next', step: number) =>
    hasArrows && (
      <IconButton
        label={t(`common.announcements.${key}`)}
        icon={key === 'next' ? <CaretRightIcon size={16} /> : <CaretLeftIcon size={16} />}
        onClick={() => onGoTo((position + step + count) % count)}
      />
    );
  return (
    <nav
      aria-label={t('common.announcements.carousel')}
      className="flex min-h-8 items-center justify-between"
    >
      {arrow('previous', -1)}
      {hasDots && (
        <span className="mx-auto flex items-center gap-1.5">
          {Array.from({ length: count }, (_, index) => (
            <button
              // biome-ignore lint/suspicious/noArrayIndexKey: a dot stands for a place
              key={index}
              type="button"
              aria-label={`${t('common.announcements.show')} ${index + 1}`}
              aria-current={index === position || undefined}
              onClick={() => onGoTo(index)}
              className={classNames(
                'h-1.5 rounded-full bg-current transition-[width,opacity]',
                index === position ? 'w-5' : 'w-1.5 opacity-35 hover:opacity-70',
              )}
            />
          ))}
        </span>
      )}
      {arrow('next', 1)}
    </nav>
  );
}

/** News that is worth a pause, one after the other. */
export function AnnouncementDialog() {
  const { t } = useI18n();
  const { aspectRatio, announcements, dismiss, act } = useAnnouncements(undefined);
  const [isClosed, setIsClosed] = useState(false);
  const [wantedPosition, goTo] = useState(0);
  const last = announcements.length - 1;
  // The wanted position may lie past the end of a shorter list: 2 with two entries left gives
  // min(2, 1) = 1. For an empty list last is -1 and the outer max gives 0, where current is
  // undefined.
  const position = Math.max(0, Math.min(wantedPosition, last));
  // Nothing here sets isClosed back to false, so a dialog closed that way stays closed until the
  // component is mounted anew.
  const isOpen = !isClosed && last >= 0;
  const current = announcements[position];
  // What is shown while the dialog fades away.
  const [shown, setShown] = useState(current);
  // Passes over undefined, so that shown keeps the last real entry once the list is empty.
  useEffect(() => {
    if (current) setShown(current);
  }, [current]);

  useImpression(isOpen ? current?.id : undefined);
  // When the time is over the dialog goes on to the next entry and closes after the last. Unlike
  // the arrows it doesn't wrap, and it dismisses nothing.
  useDisplayTime(isOpen ? current : undefined, () =>
    position < last ? goTo(position + 1) : setIsClosed(true),
  );

  // Null only as long as there has been no announcement at all; after that the remembered one
  // fills the closing dialog.
  const announcement = current ?? shown;
  if (!announcement) return null;
  const { title, body, media, action, controls = {} } = announcement;
  const mayDismiss = controls.dismiss !== false;
  // A cover without media falls back to the usual layout, with its drawing above the text.
  const isCover = announcement.mediaMode === 'cover' && media !== undefined;
  // Closing dismisses only the entry on show and leaves isClosed alone, so the dialog stays open
  // while the list has entries. Where dismissing isn't allowed, it just hides the dialog.
  const close = () => (mayDismiss ? dismiss(announcement.id) : setIsClosed(true));
  return (
    <DialogFrame
      open={isOpen}
      onOpenChange={(open) => !open && close()}
      hasDescription
      // To be read before a button is pressed.
      findFirstFocus={(dialog) => dialog}
      className={classNames(
        'flex max-h-[calc(0.9*var(--window-height))] w-xl flex-col overflow-hidden',
        isCover && 'dark min-h-80 justify-end text-white',
      )}
      style={{ aspectRatio: aspectRatio.replace(':', ' / ') }}
    >
      {isCover && (
        <div className="absolute inset-0 after:pointer-events-none after:absolute after:inset-0 after:bg-black/15">
          <AnnouncementMedia media={media} isCover />
        </div>
      )}
      {!isCover && <AnnouncementMedia media={media} />}
      <div
        className={classNames(
          'relative flex min-h-0 flex-col gap-4 p-6',
          isCover ? 'bg-linear-to-t from-black/85 to-transparent pt-20' : 'grow',
        )}
      >
        <div className="min-h-0 grow overflow-y-auto select-text">
          <DialogTitle className="text-xl font-semibold tracking-tight text-balance">
            {title}
          </DialogTitle>
          <DialogDescription
            className={classNames(
              'mt-2 text-base text-pretty whitespace-pre-line',
              isCover ? 'text-white/85' : 'text-muted',
            )}
          >
            {body}
          </DialogDescription>
        </div>
        <Navigation
          count={announcements.length}
          position={position}
          controls={controls}
          onGoTo={goTo}
        />
        <div className="flex justify-end gap-2">
          {mayDismiss && (
            <Button variant="ghost" onClick={close}>
              {t('common.announcements.dismiss')}
            </Button>
          )}
          {action && controls.action !== false && (
            <Button variant="primary" onClick={() => act(announcement)}>
              {action.label}
              <ActionIcon action={action} />
            </Button>
          )}
        </div>
      </div>
      {controls.close !== false && <DialogCloseButton label={t('common.actions.close')} />}
    </DialogFrame>
  );
}
