import { findBridge } from '../../../bridge/page';

/** When the main process doesn't tell. */
function guessPlatform(): string {
  const text = navigator.platform || navigator.userAgent;
  if (/mac|iphone|ipad|ipod/i.test(text)) return 'darwin';
  return /linux/i.test(text) ? 'linux' : 'win32';
}

/** "darwin", "linux" or "win32". */
export async function detectPlatform(): Promise<string> {
  try {
    return (await findBridge().getPlatform?.()) ?? guessPlatform();
  } catch {
    return guessPlatform();
  }
}
