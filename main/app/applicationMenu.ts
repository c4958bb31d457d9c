/*
 * Describes the application menu as plain data for the platform and installs it. Labels are looked
 * up while the menu is built, so another language shows only after building it again. The windows
 * that a click concerns are looked up at the click: a command goes to an editor over its channel,
 * a reload to the window in use.
 */
import type { EventChannel } from '../../bridge/channels';
import type { MenuItem, MenuRole, Platform } from '../../shell';
import type { MainContext } from '../context';
import { type DesktopText, say } from '../texts/say';

/**
 * Picks the channels whose names begin with `menu-`, so a menu item with a misspelt command does
 * not compile.
 */
type MenuCommand = Extract<EventChannel, `menu-${string}`>;

const separator: MenuItem = { type: 'separator' };

/** Those that the desktop layer draws; macOS names its own. */
const roleLabels: { [Role in MenuRole]?: DesktopText } = {
  quit: 'Quit',
  undo: 'Undo',
  redo: 'Redo',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  selectAll: 'Select All',
  resetZoom: 'Actual Size',
  zoomIn: 'Zoom In',
  zoomOut: 'Zoom Out',
  togglefullscreen: 'Toggle Full Screen',
  minimize: 'Minimize',
  close: 'Close',
};

function standardItem(role: MenuRole): MenuItem {
  // `cut` gets its translated label; `about` has no entry in the table, so its item carries no
  // `label` key at all.
  const label = roleLabels[role];
  return label ? { type: 'role', role, label: say(label) } : { type: 'role', role };
}

/** Standard items; an empty name is a separator. */
function roles(...names: (MenuRole | '')[]): MenuItem[] {
  return names.map((role) => (role === '' ? separator : standardItem(role)));
}

function applicationMenu(
  platform: Platform,
  applicationName: string,
  {
    sendMenuCommand,
    reloadPage,
  }: { sendMenuCommand(command: MenuCommand): void; reloadPage(): void },
): MenuItem[] {
  const isMac = platform === 'darwin';
  const command = (label: DesktopText, accelerator: string, name: MenuCommand): MenuItem => ({
    type: 'item',
    label: say(label),
    accelerator,
    run: () => sendMenuCommand(name),
  });
  const applicationItems: MenuItem = {
    type: 'submenu',
    label: applicationName,
    items: roles('about', '', 'services', '', 'hide', 'hideOthers', 'unhide', '', 'quit'),
  };
  // Only macOS has the application submenu that ends in Quit, so elsewhere these close the File
  // menu. The item is written out because `standardItem` gives no accelerator.
  const quitItems: MenuItem[] = [
    separator,
    { type: 'role', role: 'quit', label: say('Quit'), accelerator: 'CmdOrCtrl+Q' },
  ];
  return [
    ...(isMac ? [applicationItems] : []),
    {
      type: 'submenu',
      label: say('File'),
      items: [
        command('Open Projects…', 'CmdOrCtrl+O', 'menu-load-project'),
        command('Save Project…', 'CmdOrCtrl+S', 'menu-save-project'),
        command('Save Project As…', 'CmdOrCtrl+Shift+S', 'menu-save-project-as'),
        ...(isMac ? [] : quitItems),
      ],
    },
    {
      type: 'submenu',
      label: say('Edit'),
      items: roles('undo', 'redo', '', 'cut', 'copy', 'paste', 'selectAll'),
    },
    {
      type: 'submenu',
      label: say('View'),
      items: [
        // Not the standard items, which ask nobody about unsaved changes.
        { type: 'item', label: say('Reload'), run: reloadPage },
        { type: 'item', label: say('Force Reload'), run: reloadPage },
        ...roles(
          ...(['toggleDevTools', ''] as const),
          ...(['resetZoom', 'zoomIn', 'zoomOut', '', 'togglefullscreen'] as const),
        ),
      ],
    },
    {
      type: 'submenu',
      label: say('Window'),
      items: isMac ? roles('minimize', 'zoom', '', 'front') : roles('minimize', 'close'),
    },
  ];
}

/** Hands a command to the editor, which is opened for it when there is none. */
function sendMenuCommand({ ipc, shell, windows }: MainContext, command: MenuCommand): void {
  // Without a focused window the main window is asked. If the result is no editor, one is opened.
  // The `!` relies on `isEditorWindow` answering false for a missing window.
  const target = shell.windows.getFocused() ?? windows.getMainWindow();
  const editor = windows.isEditorWindow(target) ? target! : windows.openEditorWindow();
  // The editor may have been opened one line earlier, with its page not yet loaded, so sending
  // waits in a callback.
  windows.whenEditorListens(() => ipc.send(editor, command));
}

export function buildApplicationMenu(context: MainContext): void {
  const { shell, windows } = context;
  const { platform, app, menu } = shell;
  menu.setApplicationMenu(
    applicationMenu(platform, app.name, {
      sendMenuCommand: (command) => sendMenuCommand(context, command),
      reloadPage() {
        // Looked up at each click, since the focus moves after the menu is built. Without a window
        // nothing happens.
        const window = shell.windows.getFocused() ?? windows.getMainWindow();
        if (window) void windows.reloadPage(window);
      },
    }),
  );
}
