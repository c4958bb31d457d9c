/** What is used of the package, which has no types of its own. */
declare module 'gifenc' {
  export type GifColor = [red: number, green: number, blue: number];

  /** RGBA pixels that fill their buffer. */
  export function quantize(
    pixels: Uint8Array | Uint8ClampedArray,
    maxColors: number,
    options?: { format?: 'rgb565' | 'rgb444' },
  ): GifColor[];

  export interface GifFrameOptions {
    palette: GifColor[];
    /** Milliseconds, of which whole hundredths of a second are kept. */
    delay: number;
    /** -1 plays once, 0 for ever. Only the first frame says so. */
    repeat?: number;
    first?: boolean;
    transparent?: boolean;
    transparentIndex?: number;
    dispose?: number;
  }

  export function GIFEncoder(options?: { initialCapacity?: number; auto?: boolean }): {
    writeHeader(): void;
    writeFrame(indexes: Uint8Array, width: number, height: number, options: GifFrameOptions): void;
    finish(): void;
    bytes(): Uint8Array<ArrayBuffer>;
  };
}
