import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Platform, ShellWindow } from '../../../shell';
import { isJsonObject, writeJsonFile } from '../../ground/jsonFileStore';
import { parseJsonText } from '../../ground/localPaths';
import type { WindowContext } from '../windowContext';

/** Leaves a window out of screen captures where the system can do that. */
export function applyContentProtection(window: ShellWindow, enabled: boolean) {
  try {
    window.setContentProtection(enabled);
  } catch (error) {
    console.warn('Failed to apply HUD capture protection:', error);
  }
}

/** Processes that the macOS capture helper leaves out of the recording. */
export function capturedProcessExclusions(
  platform: Platform,
  hiddenFromCapture: boolean,
  windowProcessId: number | null,
): number[] {
  const isExcluded = platform === 'darwin' && hiddenFromCapture;
  return isExcluded && windowProcessId !== null ? [windowProcessId] : [];
}

export interface HudOverlaySettings {
  /** Whether the launch bar is left out of recordings; read from disk only once. */
  isHudHiddenFromCapture(): boolean;
  writeHudOverlaySettings(hiddenFromCapture: boolean): Promise<void>;
}

export function createHudOverlaySettings({
  directories,
}: Pick<WindowContext, 'directories'>): HudOverlaySettings {
  const path = join(directories.userData, 'hud-overlay-settings.json');
  let hiddenFromCapture: boolean | undefined;

  function readSetting(): boolean {
    try {
      const settings = parseJsonText(readFileSync(path, 'utf8'));
      return !isJsonObject(settings) || settings.hiddenFromCapture !== false;
    } catch {
      return true;
    }
  }

  return {
    isHudHiddenFromCapture() {
      hiddenFromCapture ??= readSetting();
      return hiddenFromCapture;
    },
    async writeHudOverlaySettings(value) {
      hiddenFromCapture = value;
      // The choice holds for this run even when the disk refuses it.
      await writeJsonFile(path, { hiddenFromCapture: value }).catch(() => {});
    },
  };
}
