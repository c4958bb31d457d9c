/*
 * Decides how a video is encoded: it tries several ways in an order that depends on the user's
 * settings and the platform, and returns the first route that opens, with the queue limits of its
 * backend. A way that can't open gives null and the loop goes on. If none is left, the browser's
 * own route has to do, and its failure reaches the caller.
 */
import { errorMessage } from '../../../bridge/errorMessage';
import type { QueueLimits, VideoExportConfig } from '../types';
import { BrowserRoute } from './BrowserRoute';
import { type BackpressureProfile, computeBackpressureProfile } from './encodingTuning';
import type { VideoEncoderClass } from './FrameEncoder';
import { NativeSessionRoute } from './NativeSessionRoute';
import type { RuntimePlatform } from './runtimePlatform';
import type { RouteRequest, VideoRoute } from './videoRoute';
import { X264Route } from './X264Route';

export interface RouteEnvironment {
  Encoder: VideoEncoderClass;
  platform: RuntimePlatform;
  /** The machine's logical processors. */
  hardwareConcurrency?: number;
  /** How many threads may draw at the same time where no graphics card does; one when left out. */
  laneCount?: number;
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
  // Limits in the config win one by one over the computed ones. A 0 counts as given, since `??`
  // passes over null and undefined only.
  const profile = computeBackpressureProfile({ ...config, encodeBackend, hardwareConcurrency });
  const given: Required<QueueLimits> = {
    maxEncodeQueue: config.maxEncodeQueue ?? profile.maxEncodeQueue,
    maxDecodeQueue: config.maxDecodeQueue ?? profile.maxDecodeQueue,
    maxPendingFrames: config.maxPendingFrames ?? profile.maxPendingFrames,
    maxInFlightNativeWrites: config.maxInFlightNativeWrites ?? profile.maxInFlightNativeWrites,
  };
  return { name: profile.name, ...given };
}

/** The user has chosen that the main process does as much as it can. */
export function isNativeForced({
  backendPreference,
  experimentalNvidiaCudaExport,
}: VideoExportConfig): boolean {
  return backendPreference === 'vazeza' || experimentalNvidiaCudaExport === true;
}

type Way = 'native' | 'browser’s card' | 'x264';

/** In the order in which they are tried. Encoding in the browser with the processor comes last. */
function chooseWays(config: VideoExportConfig, platform: RuntimePlatform): Way[] {
  // Checked before the preference, so the NVIDIA switch wins even over 'webcodecs'.
  if (isNativeForced(config)) return ['native', 'browser’s card', 'x264'];
  // Native sessions are left out altogether here, not just moved back.
  if (config.backendPreference === 'webcodecs') return ['browser’s card', 'x264'];
  return platform === 'darwin' || platform === 'win32'
    ? ['native', 'browser’s card', 'x264']
    : ['browser’s card', 'native', 'x264'];
}

/** Opens the first route that can start. */
export async function openRoute(
  config: VideoExportConfig,
  environment: RouteEnvironment,
  onNativeFailure: (reason: string) => void,
): Promise<OpenedRoute> {
  // Computed for both backends beforehand, because a route needs its limits to open, and which one
  // will open isn't known yet.
  const tunings = {
    ffmpeg: chooseLimits(config, 'ffmpeg', environment),
    webcodecs: chooseLimits(config, 'webcodecs', environment),
  };
  const request = (limits: BackpressureProfile): RouteRequest => ({
    config,
    limits,
    Encoder: environment.Encoder,
    partsAtOnce: environment.laneCount ?? 1,
  });
  let browser: Promise<BrowserRoute> | undefined;
  const openBrowser = () => {
    // The promise is kept, not the route, so the browser is asked once at most. The last resort
    // gets the same route as the earlier try, or the same error.
    browser ??= BrowserRoute.open(request(tunings.webcodecs));
    return browser;
  };
  const open: Record<Way, () => Promise<VideoRoute | null>> = {
    async native() {
      try {
        return await NativeSessionRoute.open(request(tunings.ffmpeg));
      } catch (error) {
        // The caller hears the reason even though the export goes on another way.
        onNativeFailure(errorMessage(error));
        return null;
      }
    },
    async 'browser’s card'() {
      // Asking the browser for its own encoder would hold up the page.
      if (config.preferredEncoderPath?.hardwareAcceleration === 'prefer-software') return null;
      // The error is swallowed for this try only; the shared promise still rejects for the last
      // resort.
      const route = await openBrowser().catch(() => null);
      // A route that encodes with the processor steps back, so that x264 gets its turn first. It
      // isn't lost: the end of `openRoute` returns this very route when x264 can't open.
      return route?.isSoftware ? null : route;
    },
    async x264() {
      try {
        return await X264Route.open(request(tunings.ffmpeg));
      } catch (error) {
        console.warn('The browser’s own encoder makes the video:', error);
        return null;
      }
    },
  };
  for (const way of chooseWays(config, environment.platform)) {
    const route = await open[way]();
    if (route) return { route, tuning: tunings[route.encodeBackend] };
  }
  return { route: await openBrowser(), tuning: tunings.webcodecs };
}
