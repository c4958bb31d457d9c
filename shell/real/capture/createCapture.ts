import type { Environment, ShellCapture, ShellChannels, ShellWindow } from '../../index';
import { SourceGoneError } from '../../page/captureRefusals';
import { layerChannels } from '../../page/layerChannels';
import type { DesktopStreamRequest, PreparedCapture } from '../../page/openDesktopStream';
import { isWayland } from '../isWayland';
import { belongsTo } from '../x11/belongsTo';
import type { X11Connection } from '../x11/connection';
import type { Monitor } from '../x11/screens';
import { findWindow } from '../x11/windowShadow';
import { checkPortal } from './checkPortal';
import type { CaptureFilter } from './filter/captureFilter';
import type { CaptureTarget } from './filter/captureView';
import { hideSharingStrip } from './hideSharingStrip';
import { listSources } from './listSources';
import { mayShow } from './mayShow';
import { followPortalAnswers, type PortalAnswers, type PortalChoice } from './portalAnswers';
import { reviveBrowserSound } from './sound/reviveBrowserSound';
import { createSoundFollowers } from './sound/soundFollowers';
import { openSystemAudio } from './sound/systemAudio';

interface CaptureParts {
  env: Environment;
  filter: CaptureFilter;
  x11: X11Connection;
  /** The primary one first. */
  listMonitors(): Monitor[];
  mayCapture(window: ShellWindow): boolean;
  getBrowserPid(): number;
}

interface DesktopCapture extends ShellCapture {
  close(): Promise<void>;
}

async function findTarget(
  sourceId: string,
  monitors: Monitor[],
  x11: X11Connection,
): Promise<CaptureTarget> {
  const [kind, id] = sourceId.split(':');
  if (kind === 'window') {
    await x11.ask('GetGeometry', Number(id)).catch((cause: unknown) => {
      throw new SourceGoneError(cause);
    });
    return { kind, id: Number(id) };
  }
  // Without a choice it is the primary display.
  const monitor =
    sourceId === 'screen:linux-portal'
      ? monitors[0]
      : monitors.find(({ display }) => String(display.id) === id);
  if (!monitor) throw new SourceGoneError();
  return { kind: 'monitor', id: monitor.display.id };
}

/** The browser's frames go by the system's monotonic clock, and so does this process. */
const findClockZero = () => Date.now() - Number(process.hrtime.bigint() / 1000n) / 1000;

/** Lists what can be captured, and serves the pages' `openDesktopStream`. */
export function createCapture(channels: ShellChannels, parts: CaptureParts): DesktopCapture {
  const { env, filter, x11, listMonitors, mayCapture, getBrowserPid } = parts;
  const asksUser = isWayland(env);
  /** How to end the sound that is recorded for a window. */
  const sounds = new Map<ShellWindow, () => Promise<void>>();

  /** Only while the desktop asks what to record. */
  let portalAnswers: PortalAnswers | null = null;
  let chosen: PortalChoice = null;
  /** False once the page has its stream, or has given up. */
  let isPageOpening = false;

  async function endSound(window: ShellWindow): Promise<void> {
    const end = sounds.get(window);
    sounds.delete(window);
    await end?.();
  }

  /**
   * A page that is closed or reloaded can't say that its recording has ended, so this ends the
   * sound for it.
   */
  async function startSound(window: ShellWindow): Promise<void> {
    const opening = endSound(window).then(() => openSystemAudio(env));
    const end = () => void endSound(window);
    const stopListening = [window.on('closed', end), window.page.on('navigated', end)];
    sounds.set(window, async () => {
      for (const stop of stopListening) stop();
      // The page has been told already when the sound could not be opened.
      const sound = await opening.catch(() => null);
      await sound?.close();
    });
    await opening;
  }

  async function prepare({ sourceId, cursor }: DesktopStreamRequest): Promise<PreparedCapture> {
    if (asksUser) {
      const surface = sourceId.startsWith('window:') ? 'window' : 'monitor';
      await checkPortal(env, surface);
      await portalAnswers?.close();
      portalAnswers = await followPortalAnswers(env);
      const clockZero = findClockZero();
      return { surface, asker: 'desktop', isPointerInPicture: true, clockZero };
    }
    const find = () => findTarget(sourceId, listMonitors(), x11);
    const target = await find();
    // The browser draws the pointer only into pictures of windows that it knows by their number.
    const showsPointer = cursor === 'always' && target.kind === 'monitor';
    await filter.setView({ target, showsPointer }).catch(async (error) => {
      // It may have closed meanwhile, which this tells.
      await find();
      throw error;
    });
    return {
      // The filter shows the browser every source as a screen.
      surface: filter.isActive ? 'monitor' : target.kind,
      asker: filter.isActive ? null : 'browser',
      isPointerInPicture: !filter.isActive || showsPointer,
      clockZero: findClockZero(),
    };
  }

  /** Takes back what was prepared. Streams that are open already keep their picture. */
  async function endPreparation(): Promise<void> {
    chosen = portalAnswers?.choice() ?? null;
    await portalAnswers?.close();
    portalAnswers = null;
    if (filter.isActive) await filter.setView(null);
    // Where the desktop asks, it also shows that it is recorded.
    else if (!asksUser) await hideSharingStrip(x11, getBrowserPid());
  }

  channels.handle(layerChannels.streamPrepare, async (window, request) => {
    if (!mayCapture(window)) throw new Error('This window may not capture the screen');
    isPageOpening = true;
    const prepared = await prepare(request as DesktopStreamRequest);
    if (!isPageOpening) await endPreparation();
    return prepared;
  });
  channels.handle(layerChannels.streamRefused, () => portalAnswers?.isRefusal() ?? true);
  channels.handle(layerChannels.streamHasShadowRoom, () => portalAnswers?.choice() === 'window');
  channels.handle(layerChannels.streamOpened, async () => {
    isPageOpening = false;
    await endPreparation();
  });
  channels.handle(layerChannels.soundPrepare, async (window) => {
    if (!mayCapture(window)) throw new Error('This window may not record sound');
    await startSound(window);
  });
  channels.handle(layerChannels.soundRevive, () => reviveBrowserSound(env, getBrowserPid()));
  channels.on(layerChannels.soundEnded, (window) => {
    void endSound(window);
  });
  const followers = createSoundFollowers(env, (window) =>
    channels.send(window, layerChannels.soundChanged),
  );
  channels.on(layerChannels.soundFollow, followers.add);

  return {
    asksUser,
    canLeaveWindowsOut: async () => filter.isActive && (await x11.extension('composite')) !== null,
    mayShow: (place) => mayShow(chosen, place, listMonitors()),
    findWindow: (id) => findWindow(x11, id),
    async isPointerOn(window) {
      const { child } = await x11.ask<{ child: number }>('QueryPointer', x11.root);
      // Some menus close as soon as they are pressed.
      return belongsTo(x11, child, window).catch(() => true);
    },
    listSources: (options) => listSources(x11, listMonitors(), options),
    async close() {
      followers.close();
      await Promise.all([...sounds.keys()].map(endSound));
      await filter.close();
    },
  };
}
