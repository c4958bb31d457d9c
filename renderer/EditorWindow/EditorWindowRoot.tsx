import { TooltipProvider } from '../ui/Tooltip';
import { Toaster } from '../ui/toasts';
import { VideoEditor } from './VideoEditor';

export default function EditorWindowRoot() {
  return (
    <TooltipProvider delayDuration={500}>
      <VideoEditor />
      <Toaster />
    </TooltipProvider>
  );
}
