/*
 * Chooses graphics switches by platform. On Linux `useGl` also depends on whether the environment
 * points to an X11 session.
 */
import type { Environment, Platform } from '../../shell';

interface GpuSwitches {
  useAngle?: string;
  useGl?: string;
  disabledFeatures: string[];
}

function windowSystemNamed(value: string | undefined): 'x11' | 'wayland' | null {
  const name = value?.trim().toLowerCase();
  // Any other value, such as 'auto', counts as no answer, so the next variable is asked.
  return name === 'x11' || name === 'wayland' ? name : null;
}

export function isX11Session(env: Environment): boolean {
  const named =
    windowSystemNamed(env.OZONE_PLATFORM) ??
    windowSystemNamed(env.QUILLARY_OZONE_PLATFORM_HINT) ??
    windowSystemNamed(env.XDG_SESSION_TYPE);
  // The first recognised name decides. Without one, only a filled `WAYLAND_DISPLAY` speaks against
  // X11, so an empty environment counts as X11.
  return named === null ? !env.WAYLAND_DISPLAY : named === 'x11';
}

export function platformGpuSwitches(platform: Platform, env: Environment): GpuSwitches {
  switch (platform) {
    case 'darwin':
      return { useAngle: 'metal', disabledFeatures: ['MacCatapLoopbackAudioForScreenShare'] };
    case 'win32':
      return { useAngle: 'd3d11', disabledFeatures: [] };
    case 'linux':
      return {
        useGl: isX11Session(env) ? 'egl' : undefined,
        disabledFeatures: ['VaapiVideoDecoder', 'VaapiVideoEncoder'],
      };
    default:
      return { disabledFeatures: [] };
  }
}
