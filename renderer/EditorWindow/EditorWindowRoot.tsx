import { TooltipProvider } from '../ui/Tooltip';
import { Toaster } from '../ui/toasts';
import { ShortcutsConfigDialog } from './shortcuts/ShortcutsConfigDialog';
import { ShortcutsProvider } from './shortcuts/ShortcutsProvider';
import { VideoEditor } from './VideoEditor';

export default function EditorWindowRoot() {
  return (
    <TooltipProvider delayDuration={500}>
      <ShortcutsProvider>
        <VideoEditor />
        <ShortcutsConfigDialog />
      </ShortcutsProvider>
      <Toaster />
    </TooltipProvider>
  );
}
