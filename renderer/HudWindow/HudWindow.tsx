import { Toaster } from '../ui/toasts';
import { LaunchBar } from './LaunchBar';
import { LaunchPopoverCoordinatorProvider } from './popovers/launchPopoverCoordinator';

const offsetAboveBar = 108;

export default function HudWindow() {
  return (
    <LaunchPopoverCoordinatorProvider>
      <LaunchBar />
      <Toaster position="bottom-center" offset={offsetAboveBar} />
    </LaunchPopoverCoordinatorProvider>
  );
}
