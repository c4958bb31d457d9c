import type { Environment, ShellCapture, ShellChannels, ShellWindow } from '../../index';
import { layerChannels } from '../../page/layerChannels';
import type { DesktopStreamRequest, PreparedCapture } from '../../page/openDesktopStream';
import type { X11Connection } from '../x11/connection';
import type { Monitor } from '../x11/screens';
import type { CaptureFilter } from './captureFilter';
import type { CaptureView } from './captureView';
import { hideSharingStrip } from './hideSharingStrip';
import { listSources } from './listSources';
import { openSystemAudio, type SystemAudio } from './systemAudio';

export interface CaptureParts {
  env: Environment;
  filter: CaptureFilter;
  x11: X11Connection;
  /** The primary one first. */
  listMonitors(): Monitor[];
  mayCapture(window: ShellWindow): boolean;
  getBrowserPid(): number;
}

export interface DesktopCapture extends ShellCapture {
  close(): Promise<void>;
}

function findTarget(sourceId: string, monitors: Monitor[]): CaptureView['target'] {
  const [kind, id] = sourceId.split(':');
  if (kind === 'window') return { kind, id: Number(id) };
  // Without a choice it is the primary display.
  const monitor =
    sourceId === 'screen:linux-portal'
      ? monitors[0]
      : monitors.find(({ display }) => String(display.id) === id);
  if (!monitor) throw new Error('The screen to record is no longer there');
  return { kind: 'monitor', bounds: monitor.place };
}

/** Lists what can be captured, and serves the pages' `openDesktopStream`. */
export function createCapture(channels: ShellChannels, parts: CaptureParts): DesktopCapture {
  const { env, filter, x11, listMonitors, mayCapture, getBrowserPid } = parts;
  const systemAudio = new Map<ShellWindow, SystemAudio>();

  async function endSystemAudio(window: ShellWindow): Promise<void> {
    const audio = systemAudio.get(window);
    systemAudio.delete(window);
    await audio?.close();
  }

  async function startSystemAudio(window: ShellWindow): Promise<string> {
    await endSystemAudio(window);
    const audio = await openSystemAudio(env);
    systemAudio.set(window, audio);
    window.on('closed', () => endSystemAudio(window));
    return audio.deviceName;
  }

  channels.handle(
    layerChannels.streamPrepare,
    async (window, request): Promise<PreparedCapture> => {
      if (!mayCapture(window)) throw new Error('This window may not capture the screen');
      const { sourceId, cursor, audio } = request as DesktopStreamRequest;
      const target = findTarget(sourceId, listMonitors());
      const audioDevice = audio ? await startSystemAudio(window) : null;
      // The browser draws the pointer only into pictures of windows that it knows by their number.
      const showsPointer = cursor === 'always' && target.kind === 'monitor';
      await filter.setView({ target, showsPointer });
      return {
        surface: target.kind,
        asksUser: !filter.isActive,
        isPointerInPicture: !filter.isActive || showsPointer,
        audioDevice,
      };
    },
  );
  channels.handle(layerChannels.streamOpened, async () => {
    if (filter.isActive) await filter.setView(null);
    else await hideSharingStrip(x11, getBrowserPid());
  });
  channels.on(layerChannels.streamSoundEnded, (window) => {
    endSystemAudio(window);
  });

  return {
    listSources: (options) => listSources(x11, listMonitors(), options),
    async close() {
      await Promise.all([...systemAudio.keys()].map(endSystemAudio));
      await filter.close();
    },
  };
}
