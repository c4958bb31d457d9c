/** The part of the package that the desktop layer uses; it comes without types. */
declare module 'x11' {
  import type { Duplex } from 'node:stream';

  type Callback<T> = (error: Error | null | undefined, result: T) => unknown;

  interface XEvent {
    name?: string;
    type: number;
    /** The window the event is about. */
    wid: number;
    rawData: Buffer;
    [field: string]: unknown;
  }

  type ReplyHandler = [
    unpack: (body: Buffer, detail: number) => unknown,
    callback: Callback<unknown>,
    hasManyReplies?: boolean,
    /** What was unpacked of them so far. */
    replies?: unknown[],
  ];

  interface XClient {
    /** Number of the last request; the extensions of our own count with it. */
    seq_num: number;
    replies: Record<number, ReplyHandler>;
    pack_stream: { put(packet: Buffer): void; submit(expectsReply: boolean): void };
    AllocID(): number;
    ReleaseID(id: number): void;
    require(extension: string, callback: Callback<Record<string, unknown>>): void;
    terminate(): void;
    on(event: 'event', listener: (event: XEvent) => void): void;
    on(event: 'error', listener: (error: Error) => void): void;
    on(event: 'end', listener: () => void): void;
    [request: string]: unknown;
  }

  interface XDisplay {
    client: XClient;
    /** The digits that tell apart what one client has made. */
    resource_mask: number;
    screen: {
      root: number;
      root_depth: number;
      root_visual: number;
      pixel_width: number;
      pixel_height: number;
      /** By depth and then by their numbers. */
      depths: Record<number, Record<number, unknown>>;
    }[];
  }

  const x11: {
    createClient(
      options: {
        /** The stream leads there already, but it has to be one. */
        display: string;
        stream: Duplex;
        auth: { name: string; data: string };
        bufferRequests?: boolean;
      },
      callback: Callback<XDisplay>,
    ): XClient;
  };
  export default x11;
  export type { ReplyHandler, XClient, XDisplay, XEvent };
}
