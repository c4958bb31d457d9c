import { ArrowUpRightIcon, CaretRightIcon } from '@phosphor-icons/react';
import type { AnnouncementAction } from './announcement';

/** Tells whether a button leads out of the program. */
export function ActionIcon({ action }: { action: AnnouncementAction }) {
  return action.url ? <ArrowUpRightIcon size={14} /> : <CaretRightIcon size={14} />;
}
