/** The parts of the X server's drawing extensions that the desktop layer uses. */

export interface RenderExtension {
  rgb24: number;
  rgba32: number;
  a8: number;
  CreatePicture(id: number, drawable: number, format: number, values?: object): void;
  CreateSolidFill(id: number, red: number, green: number, blue: number, opacity: number): void;
  FreePicture(id: number): void;
  SetPictureTransform(id: number, matrix: number[]): void;
  SetPictureFilter(id: number, name: 'bilinear'): void;
  Composite(operator: number, ...sourceMaskTargetPlacesAndSize: number[]): void;
  FillRectangles(operator: number, target: number, color: number[], places: number[]): void;
}

export interface CompositeExtension {
  RedirectWindow(window: number, mode: number): void;
  UnredirectWindow(window: number): void;
  RedirectSubwindows(window: number, mode: number): void;
  NameWindowPixmap(window: number, pixmap: number): void;
}

export interface FixesExtension {
  SelectSelectionInput(window: number, selection: number, changes: number): void;
  CreateRegionFromWindow(region: number, window: number, kind: number): void;
  DestroyRegion(region: number): void;
  SetPictureClipRegion(picture: number, region: number, x: number, y: number): void;
}

/** Memory that the server shares with its clients. */
export interface SharedMemoryExtension {
  Attach(segment: number, memoryId: number, isReadOnly: boolean): void;
  Detach(segment: number): void;
  GetImage(
    drawable: number,
    x: number,
    y: number,
    width: number,
    height: number,
    planes: number,
    format: number,
    segment: number,
    offset: number,
    callback: (error: Error | null | undefined, image: unknown) => unknown,
  ): void;
}

/** How a window's content is kept: the server goes on showing it by itself. */
export const automatic = 0;

/** Of a picture or a pen: what lies in a window's child windows counts as the window's own. */
export const withChildren = { subwindowMode: 1 };

export const paint = { replace: 1, over: 3 };

/** RENDER's name for the pixels of a window; it knows no others of 8 bits a colour. */
export function formatOfDepth({ rgb24, rgba32 }: RenderExtension, depth: number): number {
  return depth === 32 ? rgba32 : rgb24;
}
