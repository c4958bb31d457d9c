/*
 * Creates one timeline object from the editor's stores and controllers and shares it through
 * context with all that is drawn below. While mounted it keeps that object connected and offers
 * its controls through the ref. Whether the blocks or the placeholder is shown depends on the
 * total length alone.
 */
import { FilmStripIcon } from '@phosphor-icons/react';
import { type Ref, useEffect, useImperativeHandle, useState } from 'react';
import { useI18n } from '../../locales/i18n';
import { toast } from '../../ui/toasts';
import { useEditorStores } from '../document/EditorStoresProvider';
import type { TimelineControls } from '../document/windowParts';
import {
  useEditingController,
  useProjectController,
  useTimelineProjection,
} from '../editor/EditorProvider';
import { useFileDrop } from '../editor/useFileDrop';
import { createTimeline } from './createTimeline';
import { TimelineSurface } from './TimelineSurface';
import { TimelineContext } from './timelineContext';
import { useFirstFocus } from './useFirstFocus';

function NoVideo() {
  const { t } = useI18n();
  const fileDrop = useFileDrop();
  return (
    <div
      {...fileDrop}
      // Appears late: usually a recording is on its way.
      className="flex grow animate-fade-in flex-col items-center justify-center gap-1 text-center [animation-delay:5s] [animation-fill-mode:both]"
    >
      <FilmStripIcon size={24} className="mb-1 text-faint" />
      <p className="text-base font-medium text-muted">{t('timeline.empty.title')}</p>
      <p className="text-sm text-faint">{t('timeline.empty.hint')}</p>
    </div>
  );
}

/** Shows the edit as rows of blocks, and lets the user change it there. */
export function TimelineEditor({ ref }: { ref: Ref<TimelineControls> }) {
  const stores = useEditorStores();
  const editing = useEditingController();
  const { makeOwnChange } = useProjectController();
  // The initial state is computed at mount and then kept, so the timeline holds the stores and
  // functions of that moment; later values of these don't reach it.
  const [timeline] = useState(() =>
    createTimeline({ stores, editing, makeOwnChange, notify: toast }),
  );
  // What connect() returns becomes the effect's cleanup, so it has to stay a function or
  // undefined.
  useEffect(() => timeline.connect(), [timeline]);
  useImperativeHandle(ref, () => timeline.controls, [timeline]);
  // A length of exactly 0 counts as empty. The timeline object outlives the switch between both
  // views, since it belongs to this component.
  const isEmpty = useTimelineProjection(() => timeline.document.getTotalMs() === 0);
  useFirstFocus(timeline, isEmpty);
  return (
    <TimelineContext value={timeline}>
      {isEmpty ? <NoVideo /> : <TimelineSurface />}
    </TimelineContext>
  );
}
