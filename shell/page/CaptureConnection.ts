/** A page's end of the channels, as far as captures need it. */
export interface CaptureConnection {
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  post(channel: string, ...args: unknown[]): void;
  subscribe(channel: string, listener: () => void): () => void;
}
