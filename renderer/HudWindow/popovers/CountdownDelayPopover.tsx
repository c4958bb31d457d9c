/*
 * Shows the countdown choices in a launch popover and hands the chosen number of seconds to the
 * caller. The selected delay belongs to the caller too; only the popover's opening and closing
 * come from useLaunchPopover.
 */
import { TimerIcon } from '@phosphor-icons/react';
import type { ReactElement } from 'react';
import { useScopedTranslation } from '../../locales/i18n';
import { LaunchMenuHeading, LaunchMenuItem } from './LaunchMenuItem';
import { LaunchPopover } from './LaunchPopover';
import { useLaunchPopover } from './launchPopoverCoordinator';

/**
 * In seconds; 0 is shown as a translated text, 3 as "3s". A current delay that isn't listed leaves
 * every row unselected.
 */
const countdownDelayOptions = [0, 3, 5, 10];

interface CountdownDelayPopoverProps {
  trigger: ReactElement;
  countdownDelay: number;
  onSelectDelay(seconds: number): void;
}

export function CountdownDelayPopover(props: CountdownDelayPopoverProps) {
  const t = useScopedTranslation('launch');
  // close is taken out for the rows, and the rest goes to LaunchPopover unchanged.
  const { close, ...popover } = useLaunchPopover('countdown');
  return (
    <LaunchPopover trigger={props.trigger} {...popover}>
      <LaunchMenuHeading>{t('recording.countdownDelay')}</LaunchMenuHeading>
      {countdownDelayOptions.map((seconds) => (
        <LaunchMenuItem
          key={seconds}
          icon={<TimerIcon size={18} />}
          selected={seconds === props.countdownDelay}
          onClick={() => {
            props.onSelectDelay(seconds);
            close();
          }}
        >
          {seconds === 0 ? t('recording.noDelay') : `${seconds}s`}
        </LaunchMenuItem>
      ))}
    </LaunchPopover>
  );
}
