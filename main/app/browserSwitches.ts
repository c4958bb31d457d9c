/*
 * Collects the browser's start-up switches: a fixed set, a debugging pair for unpackaged runs, and
 * what the graphics choice for this platform adds.
 */
import type { Shell } from '../../shell';
import { platformGpuSwitches } from './gpuSwitches';

/** The switches with which the browser is started, by name. */
export function browserSwitches({
  platform,
  env,
  app,
}: Pick<Shell, 'platform' | 'env'> & { app: Pick<Shell['app'], 'isPackaged'> }): Map<
  string,
  string
> {
  const switches = new Map([
    ['ignore-gpu-blocklist', ''],
    ['enable-unsafe-webgpu', ''],
    ['enable-gpu-rasterization', ''],
  ]);
  const debugPort = env.QUILLARY_REMOTE_DEBUG_PORT?.trim() ?? '';
  // After trimming, ' 9222 ' passes, while '80' and '922222' have the wrong number of digits.
  if (!app.isPackaged && /^\d{4,5}$/.test(debugPort)) {
    switches.set('remote-debugging-port', debugPort);
    switches.set('remote-allow-origins', 'http://127.0.0.1');
  }
  const { useAngle, useGl, disabledFeatures } = platformGpuSwitches(platform, env);
  if (useAngle) switches.set('use-angle', useAngle);
  if (useGl) switches.set('use-gl', useGl);
  // A map holds one value for each name, so all features must go into one comma-separated list.
  if (disabledFeatures.length > 0) switches.set('disable-features', disabledFeatures.join(','));
  return switches;
}
