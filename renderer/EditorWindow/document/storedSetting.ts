import { getAppSettingsBridge } from '../../appSettings';

/**
 * Reads a setting of the program. Older versions kept it in the page's own storage, which counts
 * only while the program has none.
 */
export function readStoredSetting(key: string): unknown {
  const stored = getAppSettingsBridge()?.getAppSetting(key) ?? null;
  if (stored !== null) return stored;
  try {
    return JSON.parse(globalThis.localStorage?.getItem(key) ?? 'null');
  } catch {
    return null;
  }
}

export function writeStoredSetting(key: string, value: unknown): boolean {
  return getAppSettingsBridge()?.setAppSetting(key, value) ?? false;
}
