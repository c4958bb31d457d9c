import type { QueueLimits, VideoExportConfig } from '../types';
import { BrowserRoute } from './BrowserRoute';
import { type BackpressureProfile, computeBackpressureProfile } from './encodingTuning';
import type { VideoEncoderClass } from './FrameEncoder';
import { NativeSessionRoute } from './NativeSessionRoute';
import type { RuntimePlatform } from './runtimePlatform';
import type { RouteRequest, VideoRoute } from './videoRoute';

export interface RouteEnvironment {
  Encoder: VideoEncoderClass;
  platform: RuntimePlatform;
  /** The machine's logical processors. */
  hardwareConcurrency?: number;
}

export interface OpenedRoute {
  route: VideoRoute;
  tuning: BackpressureProfile;
}

function chooseLimits(
  config: VideoExportConfig,
  encodeBackend: 'ffmpeg' | 'webcodecs',
  { hardwareConcurrency }: RouteEnvironment,
): BackpressureProfile {
  const profile = computeBackpressureProfile({ ...config, encodeBackend, hardwareConcurrency });
  const given: Required<QueueLimits> = {
    maxEncodeQueue: config.maxEncodeQueue ?? profile.maxEncodeQueue,
    maxDecodeQueue: config.maxDecodeQueue ?? profile.maxDecodeQueue,
    maxPendingFrames: config.maxPendingFrames ?? profile.maxPendingFrames,
    maxInFlightNativeWrites: config.maxInFlightNativeWrites ?? profile.maxInFlightNativeWrites,
  };
  return { name: profile.name, ...given };
}

/** The user wants the main process to do all it can. */
export function isNativeForced({
  backendPreference,
  experimentalNvidiaCudaExport,
}: VideoExportConfig): boolean {
  return backendPreference === 'vazeza' || experimentalNvidiaCudaExport === true;
}

/** Which way is tried first. */
function chooseOrder(
  config: VideoExportConfig,
  platform: RuntimePlatform,
): 'native first' | 'browser first' | 'browser only' {
  if (isNativeForced(config)) return 'native first';
  if (config.backendPreference === 'webcodecs') return 'browser only';
  return platform === 'darwin' || platform === 'win32' ? 'native first' : 'browser first';
}

/** A way that can't start hands over to the next one. */
export async function openRoute(
  config: VideoExportConfig,
  environment: RouteEnvironment,
  onNativeFailure: (reason: string) => void,
): Promise<OpenedRoute> {
  const tunings = {
    ffmpeg: chooseLimits(config, 'ffmpeg', environment),
    webcodecs: chooseLimits(config, 'webcodecs', environment),
  };

  const request = (limits: BackpressureProfile): RouteRequest => ({
    config,
    limits,
    Encoder: environment.Encoder,
  });
  const openBrowser = () => BrowserRoute.open(request(tunings.webcodecs));
  const openNative = async () => {
    try {
      return await NativeSessionRoute.open(request(tunings.ffmpeg));
    } catch (error) {
      onNativeFailure(error instanceof Error ? error.message : String(error));
      return null;
    }
  };
  const opened = (route: VideoRoute): OpenedRoute => ({
    route,
    tuning: tunings[route.encodeBackend],
  });

  const order = chooseOrder(config, environment.platform);
  if (order === 'browser only') return opened(await openBrowser());
  if (order === 'native first') return opened((await openNative()) ?? (await openBrowser()));
  const browser = await openBrowser().catch((error: Error) => error);
  if (!(browser instanceof Error) && !browser.isSoftware) return opened(browser);
  const native = await openNative();
  if (browser instanceof Error) {
    if (native) return opened(native);
    throw browser;
  }
  if (native) browser.close();
  return opened(native ?? browser);
}
