import { join } from 'node:path';
import type { MenuItem, Platform, TrayIcon } from '../../shell';
import type { MainContext } from '../context';
import { say } from '../texts/say';
import { appIconFile } from '../windows/appIcons';

function usesTray(platform: Platform): boolean {
  return platform === 'linux';
}

/** The icon in the desktop's tray, which tells whether the program records. */
export interface Tray {
  createTray(): void;
  /** The name of the recorded source, or null while nothing is recorded. */
  updateTrayMenu(recordedSource: string | null): void;
  /** Not every desktop has a tray. */
  isTrayShown(): Promise<boolean>;
  /** Says the same in another language. */
  redraw(): void;
}

export function createTrayKeeper({ shell, ipc, windows, directories }: MainContext): Tray {
  let icon: TrayIcon | null = null;
  let recorded: string | null = null;
  const idleImage = join(directories.publicAssets, appIconFile(shell.platform, 32));
  const recordingImage = join(directories.publicAssets, 'rec-button.png');

  const reveal = () => {
    if (!windows.revealHudWindow()) windows.showMainWindow();
  };

  function stopRecording() {
    const hud = windows.getHudWindow();
    if (hud) ipc.send(hud, 'stop-recording-from-tray');
  }

  const idleMenu = (): MenuItem[] => [
    { type: 'item', label: say('Open'), run: reveal },
    { type: 'item', label: say('Quit'), run: () => shell.app.quit() },
  ];
  const recordingMenu = (): MenuItem[] => [
    { type: 'item', label: say('Show Controls'), run: reveal },
    { type: 'item', label: say('Stop Recording'), run: stopRecording },
  ];

  function redraw() {
    const isRecording = recorded !== null;
    icon?.setImage(isRecording ? recordingImage : idleImage);
    icon?.setTooltip(
      recorded === null ? 'Quillary' : say('Recording: {{name}}', { name: recorded }),
    );
    icon?.setMenu(isRecording ? recordingMenu() : idleMenu());
  }

  function updateTrayMenu(recordedSource: string | null) {
    recorded = recordedSource;
    redraw();
  }

  return {
    updateTrayMenu,
    isTrayShown: async () => (await icon?.isShown()) === true,
    redraw,
    createTray() {
      if (icon || !usesTray(shell.platform)) return;
      icon = shell.tray.create(idleImage);
      icon.onClick(windows.showMainWindow);
      redraw();
    },
  };
}
