import type { ComponentProps, ReactNode } from 'react';
import { HudTooltip } from '../../ui/launchBar/HudTooltip';

interface RecordButtonProps extends ComponentProps<'button'> {
  label: string;
  /** A dot to start, a square to stop. */
  shape: 'dot' | 'square';
  /** While this is true, presses do nothing, but the button keeps the focus. */
  isWaiting?: boolean;
}

/** What follows the button is as wide in every face of the bar, so that the button stays in its place. */
export function AfterRecordButton({ children }: { children: ReactNode }) {
  return <div className="flex w-51 shrink-0 items-center gap-2">{children}</div>;
}

export function RecordButton({
  label,
  shape,
  isWaiting = false,
  onClick,
  ...rest
}: RecordButtonProps) {
  return (
    <HudTooltip label={label}>
      <button
        type="button"
        aria-label={label}
        aria-disabled={isWaiting}
        onClick={isWaiting ? undefined : onClick}
        className="group/record mx-1 grid size-[46px] shrink-0 place-items-center rounded-full bg-linear-to-b from-record-hover to-record shadow-[inset_0_1px_0_oklch(1_0_0/0.3),0_0_0_4px_color-mix(in_oklab,var(--record)_18%,transparent)] transition-[transform,box-shadow,opacity] not-aria-disabled:hover:shadow-[inset_0_1px_0_oklch(1_0_0/0.3),0_0_0_5px_color-mix(in_oklab,var(--record)_32%,transparent)] not-aria-disabled:active:scale-95 aria-disabled:opacity-40"
        {...rest}
      >
        <span
          className={`bg-white transition-transform group-not-aria-disabled/record:group-hover/record:scale-110 ${shape === 'dot' ? 'size-4 rounded-full' : 'size-3.5 rounded-tag'}`}
        />
      </button>
    </HudTooltip>
  );
}
