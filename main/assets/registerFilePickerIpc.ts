/*
 * Answers the pages' requests to pick a file in a dialog or to open a dropped one. Audio, images
 * and caption tools share one small helper that only hands back a path. Videos and dropped files
 * go through `open`, which either has a project loaded or describes a media file. Media paths are
 * approved before a page receives them, and a cancelled choice is reported apart from a failure.
 * An import in the editor also stores its folder in the app settings, where the next import
 * starts.
 */
import { dirname, extname } from 'node:path';
import type { FilePickResult, VideoFilePickResult } from '../../bridge/records/captions';
import type { ProjectLoadResult } from '../../bridge/records/projects';
import type { FileFilter, Platform, ShellWindow } from '../../shell';
import type { ChosenCaptionTools } from '../captions/chosenCaptionTools';
import type { MainContext } from '../context';
import { isInReach } from '../ground/folderReach';
import { rememberAppSetting } from '../settings/appSettings';
import { say } from '../texts/say';

interface FilePickerOptions {
  isProjectFilePath(path: string): boolean;
  /** `chooser` is the window that asked. */
  loadProjectFromPath(path: string, chooser: ShellWindow): Promise<ProjectLoadResult>;
}

/**
 * Without dots, as the dialog filters take them. The list narrows only what a filter shows: "All
 * Files" offers other types, too.
 */
const videoExtensions = ['webm', 'mp4', 'm4v', 'mov', 'avi', 'mkv'];
const projectExtensions = ['quillary'];
/**
 * A function, so that `say` is asked whenever a dialog opens and not once while the module loads.
 */
const videoFiles = (): FileFilter => ({
  name: say('Video Files'),
  extensions: videoExtensions,
});
const allFiles = (): FileFilter => ({ name: say('All Files'), extensions: ['*'] });

const videoDialog = () => ({
  title: say('Select Video File'),
  filters: [videoFiles(), allFiles()],
});
const importDialog = () => ({
  title: say('Import Media or Quillary Project'),
  filters: [
    {
      name: say('Media or Quillary Projects'),
      extensions: [...videoExtensions, ...projectExtensions],
    },
    videoFiles(),
    { name: say('Quillary Projects'), extensions: projectExtensions },
    allFiles(),
  ],
});

function registerSimplePickers(
  { ipc, shell, approvedMedia }: MainContext,
  chosenTools: Pick<ChosenCaptionTools, 'remember'>,
) {
  async function pick(
    parent: ShellWindow,
    kind: string,
    title: string,
    filter: FileFilter,
    failure: { message?: string } = {},
  ): Promise<FilePickResult> {
    try {
      const path = await shell.dialogs.openFile({ title, filters: [filter, allFiles()], parent });
      if (path === null) return { success: false, canceled: true };
      // Awaited before the path is returned. If approval fails, the page gets an error and no
      // path.
      await approvedMedia.approveMediaPathWithRealpath(path);
      return { success: true, path };
    } catch (error) {
      console.error(`Failed to open ${kind} picker:`, error);
      // `failure` can only add a `message` for the user; the audio picker is the one that passes
      // it.
      return { success: false, error: String(error), ...failure };
    }
  }

  // The tool is on record before the page learns its path, so a request for captions that follows
  // at once can already find it.
  async function pickTool(...choice: Parameters<typeof pick>): Promise<FilePickResult> {
    const picked = await pick(...choice);
    if (picked.success) await chosenTools.remember(picked.path);
    return picked;
  }

  // Windows tells programs by their extension. Elsewhere they often have none, so nothing is
  // filtered out.
  const programExtensions = (platform: Platform) =>
    platform === 'win32' ? ['exe', 'cmd', 'bat'] : ['*'];

  ipc.handle('open-audio-file-picker', (sender) =>
    pick(
      sender,
      'audio file',
      say('Select Audio File'),
      { name: say('Audio Files'), extensions: ['mp3', 'wav', 'aac', 'm4a', 'flac', 'ogg'] },
      { message: say('Failed to open audio file picker') },
    ),
  );
  ipc.handle('open-image-picker', (sender, { title, extensions }) => {
    // The extensions double as the filter's name: `['png', 'jpg']` is shown as "PNG, JPG".
    const name = extensions.map((extension) => extension.toUpperCase()).join(', ');
    return pick(sender, 'image', title, { name, extensions: [...extensions] });
  });
  ipc.handle('open-whisper-executable-picker', (sender) =>
    pickTool(sender, 'Whisper executable', say('Select Whisper Executable'), {
      name: say('Executables'),
      extensions: programExtensions(shell.platform),
    }),
  );
  ipc.handle('open-whisper-model-picker', (sender) =>
    pickTool(sender, 'Whisper model', say('Select Whisper Model'), {
      name: 'Whisper Models',
      extensions: ['bin'],
    }),
  );
}

/** Where the editor has imported a video or project from last. */
const lastFolderKey = 'quillary.import.folder';

export function registerFilePickerIpc(
  context: MainContext,
  projects: FilePickerOptions,
  chosenTools: Pick<ChosenCaptionTools, 'remember'>,
) {
  const { ipc, shell, approvedMedia, appSettings, recordingsFolder, directories, windows } =
    context;
  registerSimplePickers(context, chosenTools);

  /** Recordings lie in a hidden folder, where nobody would look for them. */
  async function findStartFolder(isImport: boolean): Promise<string> {
    const last = isImport ? appSettings.readAppSetting(lastFolderKey) : null;
    // The setting may be missing or hold something else, and the folder may be gone since. Either
    // way the recordings folder is used.
    if (typeof last === 'string' && (await isInReach(last))) return last;
    // A recordings folder that cannot be resolved does not keep the dialog from opening.
    return recordingsFolder.resolveRecordingsDirectory().catch(() => directories.defaultRecordings);
  }

  // Errors are left to the callers, which turn them into results. When `mayBeProject` is false,
  // even a project file picked through "All Files" is treated as media.
  async function open(
    path: string,
    mayBeProject: boolean,
    sender: ShellWindow,
  ): Promise<VideoFilePickResult> {
    if (mayBeProject && projects.isProjectFilePath(path)) {
      const project = await projects.loadProjectFromPath(path, sender);
      // A failed load is passed on as it is, without a `kind`.
      return project.success ? { ...project, kind: 'project' } : project;
    }
    await approvedMedia.approveMediaPathWithRealpath(path);
    // "Clip.MP4" gives "mp4"; a name without an extension gives an empty string.
    const extension = extname(path).slice(1).toLowerCase();
    return { success: true, kind: 'media', path, extension };
  }

  ipc.handle('open-dropped-file', async (sender) => {
    windows.keepHud(sender);
    try {
      const path = await sender.page.findDroppedFile();
      // The `await` matters: without it, a rejection of `open` would slip past the `catch` below.
      return path === null ? { success: false, canceled: true } : await open(path, true, sender);
    } catch (error) {
      console.error('A dropped file could not be opened:', error);
      return { success: false, error: String(error) };
    }
  });

  // The current project stays: the picked video may only become a background of it.
  ipc.handle('open-video-file-picker', async (sender, options) => {
    // The options may be left out, and nothing but a real `true` lets projects in.
    const includeProjects = options?.includeProjects === true;
    // Other windows may offer projects as well, but they neither use nor change the remembered
    // folder.
    const isImport = includeProjects && windows.isEditorWindow(sender);
    // The launch bar's page opens what is chosen.
    windows.keepHud(sender);
    try {
      const path = await shell.dialogs.openFile({
        ...(includeProjects ? importDialog() : videoDialog()),
        defaultPath: await findStartFolder(isImport),
        parent: sender,
      });
      if (path === null) return { success: false, canceled: true };
      // Stored before the file is opened, so the folder is kept even if loading then fails.
      if (isImport) rememberAppSetting(appSettings, lastFolderKey, dirname(path));
      return await open(path, includeProjects, sender);
    } catch (error) {
      console.error('Failed to open file picker:', error);
      const message = say('Failed to open file picker');
      return { success: false, message, error: String(error) };
    }
  });
}
