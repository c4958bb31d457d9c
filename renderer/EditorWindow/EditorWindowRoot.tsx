/*
 * Sets the editor within the providers for tooltips, cloud account and shortcuts, which it shares
 * with the dialogs beside it. The announcements and the shortcuts dialog each have a crash guard
 * of their own, so that a crash there leaves the editor standing. The toaster lies outside the
 * account and shortcuts providers.
 */
import { useEffect } from 'react';
import { CloudAccountProvider } from '../account/CloudAccountProvider';
import { useI18n } from '../locales/i18n';
import { CrashGuard } from '../ui/CrashGuard';
import { TooltipProvider } from '../ui/Tooltip';
import { Toaster } from '../ui/toasts';
import { AnnouncementDialog } from './announcements/AnnouncementDialog';
import { AnnouncementToasts } from './announcements/AnnouncementToasts';
import { loadStoredFonts } from './fonts/customFonts';
import { ShortcutsConfigDialog } from './shortcuts/ShortcutsConfigDialog';
import { ShortcutsProvider } from './shortcuts/ShortcutsProvider';
import { VideoEditor } from './VideoEditor';
import './fonts/textFonts.css';

/** Above the timeline and the buttons over it: someone may be working there. */
const toastOffset = { bottom: 'calc(var(--timeline-height, 160px) + 68px)', right: 24 };

/**
 * Has to stay the default export, because `AppRoot` renders the `default` of the module it loads.
 */
export default function EditorWindowRoot() {
  const { t } = useI18n();
  // Runs once, on mount. The arrow passes on what `loadStoredFonts` returns, which React takes as
  // the cleanup.
  useEffect(() => loadStoredFonts(), []);
  return (
    <TooltipProvider delayDuration={500}>
      <CloudAccountProvider>
        <ShortcutsProvider>
          <VideoEditor />
          <CrashGuard>
            <AnnouncementDialog />
            <AnnouncementToasts />
          </CrashGuard>
          <CrashGuard>
            <ShortcutsConfigDialog />
          </CrashGuard>
        </ShortcutsProvider>
      </CloudAccountProvider>
      <Toaster
        label={t('common.app.notifications')}
        closeLabel={t('common.actions.close')}
        offset={toastOffset}
      />
    </TooltipProvider>
  );
}
