/*
 * Shows the state of an app update as a card and sends the user's answer over the bridge. A single
 * payload, kept current by events and by polling, decides the icon, the title, the text and
 * whether progress or buttons are drawn. The buttons change nothing here themselves: the card
 * changes when the next payload arrives.
 */
import {
  ArrowsClockwiseIcon,
  CheckCircleIcon,
  DownloadSimpleIcon,
  WarningCircleIcon,
} from '@phosphor-icons/react';
import { type ReactNode, useEffect, useState } from 'react';
import { findBridge } from '../../bridge/page';
import type { UpdateToastPayload } from '../../bridge/records/updates';
import { useScopedTranslation } from '../locales/i18n';
import { Button } from '../ui/Button';
import { classNames } from '../ui/classNames';
import { ProgressBar } from '../ui/ProgressBar';
import { formatTransfer } from './formatTransfer';

/** An event can be sent before the page listens. */
const POLL_MS = 750;

/**
 * Typed as a full record, so a phase that is added to the payload doesn't compile until it has an
 * icon.
 */
const icons: Record<UpdateToastPayload['phase'], ReactNode> = {
  available: <DownloadSimpleIcon size={20} />,
  downloading: <ArrowsClockwiseIcon size={20} className="animate-[spin_0.9s_linear_infinite]" />,
  ready: <CheckCircleIcon size={20} weight="fill" />,
  error: <WarningCircleIcon size={20} weight="fill" />,
};

/**
 * Events and polls write to the same state, and whichever arrives last wins. An answer of null
 * empties the window again.
 */
function usePayload(): UpdateToastPayload | null {
  const [payload, setPayload] = useState<UpdateToastPayload | null>(null);
  useEffect(() => {
    const bridge = findBridge();
    // Clearing the timer can't stop a question that is already under way, so this flag drops an
    // answer that arrives after the unmount.
    let isCurrent = true;
    // A failed question is ignored: the payload stays as it was and the next tick asks again.
    const ask = () =>
      bridge
        .getCurrentUpdateToastPayload?.()
        .then((current) => isCurrent && setPayload(current))
        .catch(() => {});
    void ask();
    const timer = setInterval(ask, POLL_MS);
    const stop = bridge.onUpdateToastStateChanged?.(setPayload);
    return () => {
      isCurrent = false;
      clearInterval(timer);
      stop?.();
    };
  }, []);
  return payload;
}

/**
 * Gives the last part of a message key, such as "readyTitle" for the phase "ready". The caller
 * puts "updateToast." before it.
 */
function titleOf({ phase, isExperimental, primaryAction }: UpdateToastPayload) {
  // An error carries no phase of its own for what failed, so the action tells: "retry-check" means
  // the check, and anything else counts as the download.
  if (phase === 'error') {
    return primaryAction === 'retry-check' ? 'checkErrorTitle' : 'downloadErrorTitle';
  }
  const isTried = phase === 'available' && isExperimental;
  return isTried ? 'experimentalAvailableTitle' : (`${phase}Title` as const);
}

function Badge({ children }: { children: ReactNode }) {
  return (
    <span className="rounded-tag bg-control px-1.5 py-px text-xs font-medium text-muted">
      {children}
    </span>
  );
}

function Progress({ payload, label }: { payload: UpdateToastPayload; label: string }) {
  // Kept between 0 and 100 for the bar and the text: a missing figure gives 0, 41.6 gives 42 and
  // 130 gives 100.
  const percent = Math.min(100, Math.max(0, Math.round(payload.progressPercent ?? 0)));
  return (
    <>
      <ProgressBar label={label} value={percent} />
      <p className="flex justify-between text-sm text-muted tabular-nums">
        <span>{percent}%</span>
        <span>{formatTransfer(payload)}</span>
      </p>
    </>
  );
}

function Answers({ payload }: { payload: UpdateToastPayload }) {
  const t = useScopedTranslation('launch');
  const bridge = findBridge();
  const { phase, isPreview, delayMs, primaryAction } = payload;
  const isRetry = primaryAction === 'retry-check';
  // A preview is only dismissed. For a real update the delay goes back to the bridge just as the
  // payload brought it.
  const postpone = () =>
    isPreview ? bridge.dismissUpdateToast?.() : bridge.deferDownloadedUpdate?.(delayMs);
  const accept = () => {
    // The retry is tested before the phase. An error with another action therefore falls through
    // to the last call and starts the download again.
    if (isRetry) return bridge.checkForAppUpdates?.();
    return phase === 'ready'
      ? bridge.installDownloadedUpdate?.()
      : bridge.downloadAvailableUpdate?.(true);
  };
  // Tests the same conditions in the same order as accept; change both together, or a button will
  // say something other than what it does.
  const label = isRetry ? 'tryAgain' : phase === 'ready' ? 'restartToUpdate' : 'updateNow';
  return (
    <div className="flex justify-end gap-2">
      <Button size="sm" variant="ghost" onClick={postpone}>
        {t('updateToast.notNow')}
      </Button>
      <Button size="sm" variant="primary" onClick={accept}>
        {t(`updateToast.${label}`)}
      </Button>
    </div>
  );
}

/** Tells of a new version, in a corner of the screen. */
export default function UpdateToastWindow() {
  const t = useScopedTranslation('launch');
  const payload = usePayload();
  // Must stay below the hooks, since React needs the same hooks to run in each render.
  if (!payload) return null;
  // A leading "v" is cut from the version before the badge adds its own, so "1.4.0" and "v1.4.0"
  // both read "v1.4.0".
  const { version, phase, detail, isExperimental, isPreview } = payload;
  const title = t(`updateToast.${titleOf(payload)}`);
  return (
    <section
      aria-live="polite"
      aria-label={t('updateToast.label')}
      data-window-shape=""
      className="m-2 flex animate-pop-in gap-3 rounded-panel bg-raised p-4 shadow-popover"
    >
      <span
        className={classNames(
          'grid size-9 shrink-0 place-items-center rounded-control',
          phase === 'error' ? 'bg-danger-soft text-danger' : 'bg-accent-soft text-accent-text',
        )}
      >
        {icons[phase]}
      </span>
      <div className="flex min-w-0 grow flex-col gap-2.5">
        <div>
          <h1 className="flex flex-wrap items-center gap-1.5 text-base font-semibold">
            {title}
            <Badge>v{version.replace(/^v/i, '')}</Badge>
            {isExperimental && <Badge>{t('updateToast.experimentalBadge')}</Badge>}
            {isPreview && <Badge>{t('updateToast.previewBadge')}</Badge>}
          </h1>
          <p className="mt-0.5 text-sm text-pretty text-muted">
            {phase === 'available' && isExperimental
              ? t('updateToast.experimentalDescription')
              : detail}
          </p>
        </div>
        {phase === 'downloading' ? (
          <Progress payload={payload} label={title} />
        ) : (
          <Answers payload={payload} />
        )}
      </div>
    </section>
  );
}
