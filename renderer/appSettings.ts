import { type Bridge, findBridge } from '../bridge/page';

/**
 * A page remembers a setting here: `readStoredSetting` and `writeStoredSetting`, with a key of its own.
 * The other places are for what they hold already: the page's own storage for what must be known before
 * the first picture (language, theme), `recordings-settings.json` for what the next recording takes in,
 * a project for what belongs to one edit, and files of the main process for what it reads itself.
 */
type AppSettingsBridge = Pick<Bridge, 'getAppSetting' | 'setAppSetting'>;

/** The program's stored settings; nothing in a page outside the program. */
function getAppSettingsBridge(): AppSettingsBridge | undefined {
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
