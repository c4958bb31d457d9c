import type { RegionList } from './editFields';

interface RegionKind {
  /** In the edit. `REGION_FILES` tells in which fields its regions name files. */
  list: RegionList;
  /** The most regions that a project may hold. Far beyond what anyone edits. */
  most: number;
  /** Where the timeline keeps the name of the selected one. */
  selection: `selected${string}Id`;
  /** The section of the settings that belongs to a selected one. */
  section: string | null;
  /** Counts the names of new ones, such as "zoom-3". Null for random names. */
  counter: `next${string}IdRef` | null;
  /**
   * What becomes of one that lies over a clip. When it is "parted", each part of it goes with its footage;
   * when it stays "whole", it is moved by nobody but the user. Both are gone with footage that is cut off, and
   * come back with it. Null for what doesn't lie over clips.
   */
  overClips: 'parted' | 'whole' | null;
  /** Whether two of them may be at the same time. */
  mayOverlap: 'no' | 'on other tracks' | 'yes';
  /** Its list among the blocks of the timeline. */
  blocks: string;
}

/** Two hours of clicks get thousands of zooms by themselves, and a lecture may have as many cuts. */
export const MOST_ZOOMS_AND_CUTS = 10_000;
export const MOST_REGIONS = 1000;
/** More captions than a recording of several days has. */
const MOST_CAPTIONS = 50_000;

/**
 * Every kind of region that has blocks on the timeline, declared once under the beginning of its names. When
 * several are selected, the first in this order is meant.
 */
export const REGION_KINDS = {
  zoom: {
    list: 'zoomRegions',
    most: MOST_ZOOMS_AND_CUTS,
    selection: 'selectedZoomId',
    section: 'zoom',
    counter: 'nextZoomIdRef',
    overClips: 'parted',
    mayOverlap: 'no',
    blocks: 'zooms',
  },
  annotation: {
    list: 'annotationRegions',
    most: MOST_REGIONS,
    selection: 'selectedAnnotationId',
    // Takes the whole panel.
    section: null,
    counter: 'nextAnnotationIdRef',
    overClips: 'parted',
    mayOverlap: 'yes',
    blocks: 'annotations',
  },
  audio: {
    list: 'audioRegions',
    most: MOST_REGIONS,
    selection: 'selectedAudioId',
    section: 'audio',
    counter: 'nextAudioIdRef',
    overClips: 'whole',
    mayOverlap: 'on other tracks',
    blocks: 'audio',
  },
  caption: {
    list: 'autoCaptions',
    most: MOST_CAPTIONS,
    selection: 'selectedCaptionId',
    section: 'caption',
    counter: null,
    overClips: null,
    mayOverlap: 'no',
    blocks: 'captions',
  },
  clip: {
    list: 'clipRegions',
    most: MOST_ZOOMS_AND_CUTS,
    selection: 'selectedClipId',
    section: 'clip',
    counter: 'nextClipIdRef',
    overClips: null,
    mayOverlap: 'no',
    blocks: 'clips',
  },
} as const satisfies Record<string, RegionKind>;

type Kinds = typeof REGION_KINDS;
/** Also the beginning of the names, as in "zoom-3". */
export type RegionKindName = keyof Kinds;
export const REGION_KIND_NAMES = Object.keys(REGION_KINDS) as RegionKindName[];

type Declared<Field extends keyof RegionKind> = NonNullable<Kinds[RegionKindName][Field]>;
export type KindList = Declared<'list'>;
export type KindSelection = Declared<'selection'>;
export type KindSection = Declared<'section'>;
export type KindCounter = Declared<'counter'>;

type NamesWith<Field extends keyof RegionKind> = {
  [Name in RegionKindName]: Kinds[Name][Field] extends string ? Name : never;
}[RegionKindName];
export type NumberedKindName = NamesWith<'counter'>;
export type CoveringKindName = NamesWith<'overClips'>;

/** Those that lie over clips. */
export const COVERING_KIND_NAMES = REGION_KIND_NAMES.filter(
  (name): name is CoveringKindName => REGION_KINDS[name].overClips !== null,
);
export type CoveringList = Kinds[CoveringKindName]['list'];
