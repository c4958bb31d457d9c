import { FolderOpenIcon } from '@phosphor-icons/react';
import { type ComponentProps, useState } from 'react';
import { useI18n } from '../locales/i18n';
import { Button } from '../ui/Button';
import { CrashGuard } from '../ui/CrashGuard';
import { AnnouncementBanner } from './announcements/AnnouncementBanner';
import { CropDialog } from './dialogs/CropDialog';
import { ProjectDialogs } from './dialogs/ProjectDialogs';
import {
  useEditorStores,
  useExportSessionState,
  useProjectState,
} from './document/EditorStoresProvider';
import { useProjectController } from './editor/EditorProvider';
import { useFileDrop } from './editor/useFileDrop';
import { EditorHeader } from './header/EditorHeader';
import { PreviewPanel } from './preview/PreviewPanel';
import { SettingsRail } from './settings/SettingsRail';
import { TimelinePane } from './TimelinePane';

function Message(content: ComponentProps<'main'>) {
  return (
    <main
      className="flex h-full flex-col items-center justify-center gap-5 p-10 text-center"
      {...content}
    />
  );
}

function ErrorScreen({ error }: { error: string }) {
  const { t } = useI18n();
  const { projectBrowserFallbackTriggerRef } = useEditorStores().parts;
  const { handleOpenProjectBrowser } = useProjectController().openActions;
  const fileDrop = useFileDrop();
  return (
    <Message {...fileDrop}>
      <p className="max-w-xl text-lg text-pretty whitespace-pre-line text-muted select-text">
        {error}
      </p>
      <Button
        ref={projectBrowserFallbackTriggerRef}
        size="lg"
        icon={<FolderOpenIcon size={18} />}
        onClick={handleOpenProjectBrowser}
      >
        {t('shortcuts.menu.openProjects')}
      </Button>
    </Message>
  );
}

/**
 * Shown when a part of the page has crashed. The document is kept elsewhere, so nothing of it is
 * lost.
 */
function CrashScreen({ onGoOn }: { onGoOn(): void }) {
  const { t } = useI18n();
  const { handleSaveProject } = useProjectController().saveActions;
  return (
    <Message>
      <h1 className="text-lg font-semibold">{t('editor.crash.title')}</h1>
      <p className="max-w-md text-base text-pretty text-muted">{t('editor.crash.description')}</p>
      <div className="flex gap-2">
        <Button size="lg" onClick={handleSaveProject}>
          {t('editor.project.saveProject')}
        </Button>
        <Button size="lg" variant="primary" onClick={onGoOn}>
          {t('editor.crash.goOn')}
        </Button>
      </div>
    </Message>
  );
}

function WorkingEditor() {
  return (
    <div className="flex h-full flex-col overflow-hidden">
      <EditorHeader />
      <CrashGuard>
        <AnnouncementBanner />
      </CrashGuard>
      <main className="flex min-h-0 grow flex-col">
        <div className="flex min-h-0 grow">
          <SettingsRail />
          <PreviewPanel />
        </div>
        <TimelinePane />
      </main>
      <CropDialog />
    </div>
  );
}

/**
 * The editor for an export without a user: drawing the panels would cost the export time and
 * memory. The preview is needed only until it has shown the recording.
 */
function UnattendedEditor() {
  const exportState = useExportSessionState(({ exportJob }) => exportJob.state);
  const [stage, setStage] = useState<'loading' | 'exporting' | 'taken over'>('loading');
  if (stage === 'loading' && exportState === 'running') setStage('exporting');
  // After a cancelled export, or a dismissed save dialog, there is a user who may go on here.
  const hasUser = exportState === 'idle' || exportState === 'unsaved';
  if (stage === 'exporting' && hasUser) setStage('taken over');
  switch (stage) {
    case 'loading':
      return <PreviewPanel />;
    case 'exporting':
      return <EditorHeader />;
    default:
      return <WorkingEditor />;
  }
}

export function EditorLayout({ isUnattended }: { isUnattended: boolean }) {
  const error = useProjectState((state) => state.error);
  return (
    <>
      <CrashGuard renderCrash={(goOn) => <CrashScreen onGoOn={goOn} />}>
        {error !== null ? (
          <ErrorScreen error={error} />
        ) : isUnattended ? (
          <UnattendedEditor />
        ) : (
          <WorkingEditor />
        )}
      </CrashGuard>
      {/* The dialogs stand beside the screens, so that an open dialog stays when the screen
          changes. */}
      <CrashGuard>
        <ProjectDialogs />
      </CrashGuard>
    </>
  );
}
