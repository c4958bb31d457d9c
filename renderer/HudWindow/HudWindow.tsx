/*
 * Puts the launch bar and the toasts into one window. Both sit inside the popover coordinator,
 * while the tooltip settings wrap the bar alone; the distance of the toasts from the edge comes
 * from the messages module.
 */
import { useI18n } from '../locales/i18n';
import { TooltipProvider } from '../ui/Tooltip';
import { Toaster } from '../ui/toasts';
import { LaunchBar } from './LaunchBar';
import { messageOffset } from './messages';
import { LaunchPopoverCoordinatorProvider } from './popovers/launchPopoverCoordinator';

export default function HudWindow() {
  const { t } = useI18n();
  return (
    <LaunchPopoverCoordinatorProvider>
      <TooltipProvider delayDuration={500} disableHoverableContent>
        <LaunchBar />
      </TooltipProvider>
      <Toaster
        label={t('common.app.notifications')}
        closeLabel={t('common.actions.close')}
        position="bottom-center"
        offset={messageOffset}
      />
    </LaunchPopoverCoordinatorProvider>
  );
}
