import type { Region } from '../project/types';

/**
 * A number that knows its clock: a plain number passes for any of them, but the time of one clock
 * can't be given where that of another is asked for.
 */
type OnClock<Name extends string> = number & { readonly clock?: Name };

export type TimelineMs = OnClock<'timeline'>;
/** Time in the recording: its cursor telemetry, captions, sound and webcam run on it, too. */
export type SourceMs = OnClock<'source'>;
/** Time in what an export writes. */
export type OutputMs = OnClock<'output'>;

declare const clock: unique symbol;

/**
 * A region of the timeline, converted to source time for the renderers. Only the functions of
 * `film.ts` can make one.
 */
export type InSource<Kind extends Region> = Kind & { readonly [clock]: 'source' };
