import type { OpenDesktopStream } from '../shell/page/openDesktopStream';
import type {
  Channel,
  CloudChannel,
  EventChannel,
  EventPayload,
  MemberOf,
  OneWayArgs,
  OneWayChannel,
  RequestArgs,
  RequestChannel,
  RequestReply,
  SyncArgs,
  SyncChannel,
  SyncReply,
} from './channels';
import type { FrameWriteOutcome } from './records/nativeExport';

/** Ends a subscription; calling it again does nothing. */
export type Unsubscribe = () => void;

type Member<C extends Channel> = C extends RequestChannel
  ? (...args: RequestArgs<C>) => Promise<RequestReply<C>>
  : C extends OneWayChannel
    ? (...args: OneWayArgs<C>) => void
    : C extends EventChannel
      ? (listener: (...payload: EventPayload<C>) => void) => Unsubscribe
      : C extends SyncChannel
        ? (...args: SyncArgs<C>) => SyncReply<C>
        : never;

type Members<Channels extends Channel> = { [C in Channels as MemberOf<C>]: Member<C> };

/** Members that do more than pass their arguments on. */
export interface OwnMembers {
  /** A stream of exactly one screen or window, by its source id. */
  openDesktopStream: OpenDesktopStream;
  /** `null` also when the setting was never stored or can't be read. */
  getAppSetting(key: string): unknown;
  setAppSetting(key: string, value: unknown): boolean;
  /** The window stays open unless the handler answers that the project was saved. */
  onRequestSaveBeforeClose(handler: () => boolean | Promise<boolean>): Unsubscribe;
  /** Both settle once the main process has taken the data, and never fail. */
  nativeVideoExportWriteFrame(sessionId: string, frameData: Uint8Array): Promise<FrameWriteOutcome>;
  nativeVideoExportWriteFrames(
    sessionId: string,
    frameDataList: Uint8Array[],
  ): Promise<FrameWriteOutcome>;
}

/** Everything a page can ask of the main process; a page has no other way to it. */
export type Bridge = Omit<Members<Exclude<Channel, CloudChannel>>, keyof OwnMembers> &
  OwnMembers & { quillary: Members<CloudChannel> };

declare global {
  /** Installed before a page's own code runs. Tests put a part of one here. */
  var quillaryBridge: Partial<Bridge> | undefined;
}

/** Throws outside the program, where there is no main process. */
export function getBridge(): Bridge {
  if (!globalThis.quillaryBridge) throw new Error('This page runs outside the program');
  return globalThis.quillaryBridge as Bridge;
}

/** For callers that can do without: outside the program every member is missing. */
export function findBridge(): Partial<Bridge> {
  return globalThis.quillaryBridge ?? {};
}
