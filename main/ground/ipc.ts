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
} from '../../bridge/channels';
import type { Shell, ShellWindow, Unsubscribe } from '../../shell';

type RequestHandlers = {
  [C in RequestChannel]: (
    sender: ShellWindow,
    ...args: RequestArgs<C>
  ) => RequestReply<C> | Promise<RequestReply<C>>;
};

/** The main process's end of the channel table: the same transport, with the table's types. */
export interface Ipc {
  handle<C extends RequestChannel>(channel: C, handler: RequestHandlers[C]): Unsubscribe;
  on<C extends OneWayChannel>(
    channel: C,
    listener: (sender: ShellWindow, ...args: OneWayArgs<C>) => void,
  ): Unsubscribe;
  handleSync<C extends SyncChannel>(
    channel: C,
    handler: (sender: ShellWindow, ...args: SyncArgs<C>) => SyncReply<C>,
  ): Unsubscribe;
  send<C extends EventChannel>(target: ShellWindow, channel: C, ...payload: EventPayload<C>): void;
  broadcast<C extends EventChannel>(channel: C, ...payload: EventPayload<C>): void;
}

/** A page can send anything, so handlers check the arguments that they rely on. */
export function createIpc({ channels }: Pick<Shell, 'channels'>): Ipc {
  return channels as unknown as Ipc;
}
