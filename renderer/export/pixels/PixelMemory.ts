import type { Rect } from '../../scene/geometry';
import type { Size } from '../types';

type PlaneWay = [from: number, fromStride: number, to: number, toStride: number];
type PixelSize = [width: number, height: number];
type PictureWay = [
  y: number,
  yStride: number,
  u: number,
  v: number,
  colorStride: number,
  isHalf: boolean,
];

/** What `scripts/pixels/pixels.ts` exports. */
interface PixelRoutines {
  readonly memory: WebAssembly.Memory;
  scalePlane(
    ...args: [
      ...PlaneWay,
      columns: number,
      columnCount: number,
      rows: number,
      firstRow: number,
      endRow: number,
      scratch: number,
      taps: number,
    ]
  ): void;
  halvePlane(...args: [...PlaneWay, ...PixelSize]): void;
  copyRows(...args: [...PlaneWay, ...PixelSize]): void;
  findChanges(...args: [...PlaneWay, ...PixelSize, groupRows: number, to: number]): void;
  blendMasked(
    ...args: [...PlaneWay, ...PixelSize, mask: number, maskStride: number, isHalf: boolean]
  ): void;
  mixPlanes(...args: [...PlaneWay, ...PixelSize, part: number]): void;
  readColors(
    ...args: [
      pixels: number,
      ...PixelSize,
      y: number,
      u: number,
      v: number,
      mask: number,
      stride: number,
      colorStride: number,
      isHalf: boolean,
    ]
  ): void;
  coverRows(
    ...args: [rows: number, left: number, mask: number, stride: number, ...PixelSize]
  ): void;
  writeColors(...args: [...PictureWay, ...PixelSize, pixels: number]): void;
  readSprite(...args: [pixels: number, ...PixelSize, to: number, toStride: number]): void;
  drawSprite(
    ...args: [
      from: number,
      fromStride: number,
      ...PixelSize,
      to: number,
      toStride: number,
      ...PixelSize,
      x: number,
      y: number,
      rightX: number,
      rightY: number,
      belowX: number,
      belowY: number,
    ]
  ): void;
  mixMoved(...args: [...PlaneWay, ...PixelSize, copies: number, count: number]): void;
  laySprite(...args: [sprite: number, stride: number, ...PixelSize, ...PictureWay]): void;
  averageMoved(
    ...args: [
      ...PlaneWay,
      ...PixelSize,
      moveX: number,
      moveY: number,
      growth: number,
      centerX: number,
      centerY: number,
      isTwice: boolean,
    ]
  ): void;
}

/** One value a pixel. */
export interface Plane extends Size {
  address: number;
  /** From the start of one row to that of the next. */
  stride: number;
}

/** Brightness and two colours, as a video has them: BT.709 from 16 to 235. */
export interface PlanarPicture {
  y: Plane;
  u: Plane;
  v: Plane;
  /** How much is seen of it where it is laid over another one. */
  mask: Plane;
  /** The colours have half the size. */
  isHalf: boolean;
}

const PAGE_BYTES = 65_536;
/** The routines work on whole groups of pixels, also at the end of a row. */
const GROUP = 16;
export const roundUp = (value: number) => Math.ceil(value / GROUP) * GROUP;
const halve = ({ width, height }: Size) => ({
  width: Math.ceil(width / 2),
  height: Math.ceil(height / 2),
});

/** Memory for pictures, and the routines that work in it. */
export class PixelMemory {
  private end = GROUP;

  private constructor(readonly routines: PixelRoutines) {}

  static async open(program: Promise<BufferSource> = loadProgram()): Promise<PixelMemory> {
    const { instance } = await WebAssembly.instantiate(await program);
    return new PixelMemory(instance.exports as unknown as PixelRoutines);
  }

  /**
   * Memory is never given back, so the caller keeps it for later use. Views into it are valid only
   * until the next call.
   */
  allocate(bytes: number): number {
    const address = this.end;
    this.end = roundUp(address + bytes + GROUP);
    const { memory } = this.routines;
    const missing = this.end - memory.buffer.byteLength;
    if (missing > 0) memory.grow(Math.ceil(missing / PAGE_BYTES));
    return address;
  }

  allocatePicture(size: Size, isHalf: boolean): PlanarPicture {
    const colorSize = isHalf ? halve(size) : size;
    const [y, u, v] = [size, colorSize, colorSize].map((part) => this.allocatePlane(part));
    return { y: y!, u: u!, v: v!, mask: this.allocatePlane(size), isHalf };
  }

  /** A picture with colours of half its size, whose planes follow each other; its mask isn't of use. */
  allocatePacked({ width, height }: Size): PlanarPicture {
    const half = { width: width / 2, height: height / 2 };
    const address = this.allocate(1.5 * width * height);
    const y = { address, stride: width, width, height };
    const u = { address: address + width * height, stride: half.width, ...half };
    const v = { ...u, address: u.address + half.width * half.height };
    return { y, u, v, mask: y, isHalf: true };
  }

  allocatePlane({ width, height }: Size): Plane {
    const stride = roundUp(width);
    return { address: this.allocate(stride * height), stride, width, height };
  }

  view(address: number, length: number): Uint8Array<ArrayBuffer> {
    return new Uint8Array(this.routines.memory.buffer as ArrayBuffer, address, length);
  }

  /** Both have the same size. */
  copy(from: PlanarPicture, to: PlanarPicture): void {
    for (const [a, b] of pairPlanes(from, to)) {
      this.routines.copyRows(a.address, a.stride, b.address, b.stride, b.width, b.height);
    }
  }

  /** Moves a picture towards another one of its size, by a part of the way. */
  mix(from: PlanarPicture, to: PlanarPicture, part: number): void {
    for (const [a, b] of pairPlanes(from, to)) {
      const way = [a.address, a.stride, b.address, b.stride] as const;
      this.routines.mixPlanes(...way, b.width, b.height, Math.min(32_767, 32_768 * part));
    }
  }

  /** Lays a picture over one of its size, as strongly as its mask says. */
  blend(from: PlanarPicture, to: PlanarPicture): void {
    const { blendMasked } = this.routines;
    const { address, stride } = from.mask;
    for (const [a, b] of pairPlanes(from, to)) {
      const isHalf = to.isHalf && b !== to.y;
      const way = [a.address, a.stride, b.address, b.stride] as const;
      blendMasked(...way, b.width, b.height, address, stride, isHalf);
    }
  }
}

async function loadProgram(): Promise<ArrayBuffer> {
  const response = await fetch(new URL('./pixels.wasm', import.meta.url));
  return response.arrayBuffer();
}

export function pairPlanes(a: PlanarPicture, b: PlanarPicture): [Plane, Plane][] {
  return [
    [a.y, b.y],
    [a.u, b.u],
    [a.v, b.v],
  ];
}

export function cutPlane(plane: Plane, { x, y, width, height }: Rect): Plane {
  return { ...plane, address: plane.address + y * plane.stride + x, width, height };
}

/** A part of a picture, in the same memory. With halved colours it begins at even pixels. */
export function cutPicture(picture: PlanarPicture, part: Rect): PlanarPicture {
  const { y, u, v, mask, isHalf } = picture;
  const colorPart = isHalf ? { x: part.x / 2, y: part.y / 2, ...halve(part) } : part;
  return {
    y: cutPlane(y, part),
    u: cutPlane(u, colorPart),
    v: cutPlane(v, colorPart),
    mask: cutPlane(mask, part),
    isHalf,
  };
}
