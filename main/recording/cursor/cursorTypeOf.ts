import type { CursorType } from '../../../bridge/records/recording';
import { isCursorType } from './cursorSamples';

const typesOfStyles: Record<string, CursorType> = {
  grab: 'open-hand',
  grabbing: 'closed-hand',
  'ew-resize': 'resize-ew',
  'col-resize': 'resize-ew',
  'ns-resize': 'resize-ns',
  'row-resize': 'resize-ns',
};

/** How a cursor is drawn in the film, by what the system calls it. */
export function cursorTypeOf(name: string | null): CursorType {
  return isCursorType(name) ? name : (typesOfStyles[name ?? ''] ?? 'arrow');
}
