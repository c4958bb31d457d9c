/*
 * Keeps a current list of an X screen's monitors in scaled units and answers which of them a point
 * or rectangle belongs to. The scale is read once at the start; monitors and work area are read
 * together then, and again on each event that concerns them. A new reading replaces the shared
 * list as a whole, and listeners hear of it only if something differs. The queries fetch the list
 * anew on each call, so they need no notice of a change.
 */
import type { Display, Point, Rect, ShellScreens, Unsubscribe } from '../../index';
import type { X11Connection } from './connection';
import { type PhysicalMonitor, parseScale, readMonitors } from './readMonitors';
import { readDesktopSettings } from './xsettings';

export interface Monitor {
  display: Display;
  /** Its place in pixels of the X screen. */
  place: Rect;
}

export interface X11Screens extends ShellScreens {
  readonly scaleFactor: number;
  monitors(): Monitor[];
}

/** The smallest rectangle that holds all of them. */
export function surround(parts: readonly Rect[]): Rect {
  // The list must not be empty: Math.min of nothing is Infinity, and Math.max of nothing is
  // -Infinity.
  const left = Math.min(...parts.map(({ x }) => x));
  const top = Math.min(...parts.map(({ y }) => y));
  const right = Math.max(...parts.map(({ x, width }) => x + width));
  const bottom = Math.max(...parts.map(({ y, height }) => y + height));
  return { x: left, y: top, width: right - left, height: bottom - top };
}

export function scaleRect({ x, y, width, height }: Rect, factor: number): Rect {
  return {
    x: Math.round(x * factor),
    y: Math.round(y * factor),
    width: Math.round(width * factor),
    height: Math.round(height * factor),
  };
}

/**
 * Rectangles that lie apart give a size of 0, not a negative one: x 0, width 10 against x 20,
 * width 5 gives 10 - 20, raised to 0. Only the size tells of this, as x and y are filled in
 * regardless.
 */
export function intersect(a: Rect, b: Rect): Rect {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  return {
    x,
    y,
    width: Math.max(0, Math.min(a.x + a.width, b.x + b.width) - x),
    height: Math.max(0, Math.min(a.y + a.height, b.y + b.height) - y),
  };
}

export function contains(outer: Rect, inner: Rect): boolean {
  const { width, height } = intersect(outer, inner);
  return width === inner.width && height === inner.height;
}

function area({ width, height }: Rect): number {
  return width * height;
}

function squaredDistance({ x, y }: Point, rect: Rect): number {
  // The last pixel still belongs to the rectangle, hence the - 1: with x 0 and width 100, a point
  // at 99 is 0 away and one at 100 is 1 away. The root is spared because distances are only
  // compared.
  const dx = Math.max(rect.x - x, 0, x - (rect.x + rect.width - 1));
  const dy = Math.max(rect.y - y, 0, y - (rect.y + rect.height - 1));
  return dx * dx + dy * dy;
}

/** Answers about displays; the list is never empty and begins with the primary one. */
export function createScreens(
  displays: () => Display[],
  onChanged: ShellScreens['onChanged'],
): ShellScreens {
  // Only a strictly higher score wins, so a tie goes to the earlier display and thus to the
  // primary one first. Without a start value, reduce throws on an empty list.
  const best = (score: (display: Display) => number) =>
    displays().reduce((chosen, display) => (score(display) > score(chosen) ? display : chosen));
  const nearestTo = (point: Point) => best(({ bounds }) => -squaredDistance(point, bounds));
  return {
    all: displays,
    primary: () => displays()[0]!,
    nearestTo,
    matching(rect) {
      // If the rectangle touches no display, every score is 0 and this yields merely the first
      // one. The overlap is therefore measured again below, and the centre decides instead.
      const display = best(({ bounds }) => area(intersect(bounds, rect)));
      const centre = { x: rect.x + rect.width / 2, y: rect.y + rect.height / 2 };
      return area(intersect(display.bounds, rect)) > 0 ? display : nearestTo(centre);
    },
    toDip({ x, y }) {
      // The first display can speak for all, since readScreens gives every monitor the same scale.
      const { scaleFactor } = displays()[0]!;
      return { x: x / scaleFactor, y: y / scaleFactor };
    },
    onChanged,
  };
}

/** The desktop knows one work area for all its displays; each display keeps its share of it. */
function toMonitor(physical: PhysicalMonitor, workArea: Rect | null, scale: number): Monitor {
  const { id, place } = physical;
  // A work area that misses this monitor leaves nothing, and the whole monitor then counts as
  // usable. At scale 2, a 3840 × 2160 monitor with a work area from y 60 and 2100 high gets bounds
  // of 1920 × 1080 and a work area from y 30, 1050 high.
  const usable = workArea ? intersect(place, workArea) : place;
  return {
    place,
    display: {
      id,
      bounds: scaleRect(place, 1 / scale),
      workArea: scaleRect(area(usable) > 0 ? usable : place, 1 / scale),
      scaleFactor: scale,
    },
  };
}

async function readWorkArea(x11: X11Connection): Promise<Rect | null> {
  // The property may hold four numbers for each workspace; the first four are taken. If the fourth
  // is there, so are those before it.
  const [x, y, width, height] = await x11.getNumbers(x11.root, '_NET_WORKAREA');
  return height === undefined ? null : { x: x!, y: y!, width: width!, height };
}

interface RandR {
  majorOpcode: number;
  SelectInput(window: number, mask: number): void;
}

const screenChange = 1;

export async function readScreens(x11: X11Connection): Promise<X11Screens> {
  const [randr, resources, settings] = await Promise.all([
    x11.extension<RandR>('randr'),
    x11.getProperty(x11.root, 'RESOURCE_MANAGER'),
    readDesktopSettings(x11),
  ]);
  const windowScale = Number(settings.get('Gdk/WindowScalingFactor') ?? 1);
  const scaleFactor = parseScale(resources.toString('latin1'), windowScale);
  const listeners = new Set<{ listener: () => void }>();
  let monitors: Monitor[] = [];

  async function read(): Promise<Monitor[]> {
    const [physical, workArea] = await Promise.all([readMonitors(x11, randr), readWorkArea(x11)]);
    return physical.map((monitor) => toMonitor(monitor, workArea, scaleFactor));
  }

  async function refresh() {
    const current = await read();
    if (JSON.stringify(current) === JSON.stringify(monitors)) return;
    // Set before the listeners run, so that one that asks for the displays gets the new ones.
    monitors = current;
    // Goes through a copy, because a listener may subscribe or unsubscribe meanwhile, and a Set
    // would also visit what is added during the loop.
    for (const { listener } of [...listeners]) listener();
  }

  // Before the first look, so that no change is missed.
  randr?.SelectInput(x11.root, screenChange);
  x11.onEvent((event) => {
    const isWorkArea = event.name === 'PropertyNotify' && event.atom === x11.atom('_NET_WORKAREA');
    if (isWorkArea || event.name === 'RRScreenChangeNotify') refresh().catch(() => {});
  });
  // A failure here rejects readScreens, while a later one only leaves the former list in place.
  await refresh();

  function onChanged(listener: () => void): Unsubscribe {
    // The wrapper makes each subscription distinct: the same function can be added twice, and each
    // unsubscribe removes just its own entry.
    const subscription = { listener };
    listeners.add(subscription);
    return () => {
      listeners.delete(subscription);
    };
  }

  return {
    ...createScreens(() => monitors.map(({ display }) => display), onChanged),
    scaleFactor,
    monitors: () => monitors,
  };
}
