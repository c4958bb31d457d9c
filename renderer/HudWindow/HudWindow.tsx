import { Toaster } from '../ui/toasts';
import { LaunchBar } from './LaunchBar';
import { LaunchPopoverCoordinatorProvider } from './popovers/launchPopoverCoordinator';

export default function HudWindow() {
  return (
    <LaunchPopoverCoordinatorProvider>
      <LaunchBar />
      <Toaster position="bottom-center" />
    </LaunchPopoverCoordinatorProvider>
  );
}
