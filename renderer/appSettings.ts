import { type Bridge, findBridge } from '../bridge/page';

export type AppSettingsBridge = Pick<Bridge, 'getAppSetting' | 'setAppSetting'>;

/** The program's stored settings; nothing in a page outside the program. */
export function getAppSettingsBridge(): AppSettingsBridge | undefined {
  const { getAppSetting, setAppSetting } = findBridge();
  return getAppSetting && setAppSetting ? { getAppSetting, setAppSetting } : undefined;
}
