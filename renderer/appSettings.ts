import { type Bridge, findBridge } from '../bridge/page';

export type AppSettingsBridge = Pick<Bridge, 'getAppSetting' | 'setAppSetting'>;

/** The program's stored settings; nothing in a page outside the program. */
export function getAppSettingsBridge(): AppSettingsBridge | undefined {
  const { getAppSetting, setAppSetting } = findBridge();
  return getAppSetting && setAppSetting ? { getAppSetting, setAppSetting } : undefined;
}

/**
 * One stored setting, null when there is none. Older versions kept some in the page's own storage,
 * which counts only while the program has none.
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

/** Answers whether the value was stored. */
export function writeStoredSetting(key: string, value: unknown): boolean {
  return getAppSettingsBridge()?.setAppSetting(key, value) ?? false;
}
