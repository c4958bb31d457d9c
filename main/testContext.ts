import type {
  EventChannel,
  EventPayload,
  OneWayArgs,
  OneWayChannel,
  RequestArgs,
  RequestChannel,
  RequestReply,
  SyncArgs,
  SyncChannel,
  SyncReply,
} from '../bridge/channels';
import {
  createFakeShell,
  type FakeShell,
  type FakeShellOptions,
  type FakeWindow,
} from '../shell/fake';
import { createMainContext, type MainContext } from './context';

/** A page as the main process meets it: what it sends, and which events have reached it. */
interface TestPage {
  readonly window: FakeWindow;
  request<C extends RequestChannel>(channel: C, ...args: RequestArgs<C>): Promise<RequestReply<C>>;
  requestSync<C extends SyncChannel>(channel: C, ...args: SyncArgs<C>): SyncReply<C>;
  tell<C extends OneWayChannel>(channel: C, ...args: OneWayArgs<C>): void;
  /** The payloads of the events that came on a channel, oldest first. */
  received<C extends EventChannel>(channel: C): EventPayload<C>[];
}

interface TestContext extends MainContext {
  readonly shell: FakeShell;
  /** The page of a window; without one, of a new window that only this test knows. */
  page(window?: FakeWindow): TestPage;
}

/** A `MainContext` over a fake desktop, with empty folders of its own. */
export function createTestContext(options: FakeShellOptions = {}): TestContext {
  const shell = createFakeShell({ ...options, isReady: false });
  const context = createMainContext(shell);
  if (options.isReady ?? true) shell.app.becomeReady();
  return {
    ...context,
    page: (
      window = shell.windows.create({ bounds: { x: 0, y: 0, width: 800, height: 600 } }),
    ): TestPage => ({
      window,
      request: (channel, ...args) =>
        shell.channels.request(window, channel, ...args) as Promise<never>,
      requestSync: (channel, ...args) =>
        shell.channels.requestSync(window, channel, ...args) as never,
      tell: (channel, ...args) => shell.channels.tell(window, channel, ...args),
      received: (channel) =>
        window.received
          .filter((event) => event.channel === channel)
          .map(({ payload }) => payload as never),
    }),
  };
}
