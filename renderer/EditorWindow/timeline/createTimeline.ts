import { createStore, type StoreApi } from 'zustand/vanilla';
import { say } from '../../locales/say';
import { clamp } from '../../project/clamp';
import type { Notify } from '../document/documentContext';
import type { EditorStores } from '../document/editorStores';
import { type Cell, cell } from '../document/valueStore';
import type { TimelineControls } from '../document/windowParts';
import type { EditingController } from '../editing/editingController';
import { type BlockCommands, createBlockCommands } from './blockCommands';
import { createTimelineAdditions, type TimelineAdditions } from './createTimelineAdditions';
import { createTimelineDocument, type TimelineDocument } from './createTimelineDocument';
import { createTimelineSelection, type TimelineSelection } from './createTimelineSelection';
import type { LiveEdit } from './gestures/LiveEdit';
import { describeBlock } from './items/describeBlock';
import { keepRegionsInside } from './keepRegionsInside';
import { showStep } from './showStep';
import { handleTimelineKey } from './timelineKeys';
import { createTimelineView, type TimelineView } from './view/createTimelineView';
import { followPlayback } from './view/followPlayback';

/** Where the pointer rests over the timeline. */
export interface Hover {
  /** From the left edge of the surface. The time there changes when the view does. */
  px: number;
  /** Over the free part of this row. */
  rowId: string | null;
}

/** What the parts of the timeline share. It lives as long as the timeline is shown. */
export interface Timeline {
  readonly document: TimelineDocument;
  readonly view: TimelineView;
  readonly blocks: BlockCommands;
  readonly selection: TimelineSelection;
  readonly additions: TimelineAdditions;
  readonly hover: StoreApi<Hover | null>;
  readonly live: StoreApi<LiveEdit | null>;
  /** The sheet that scrolls with the rows; its width is the visible range. */
  readonly surface: Cell<HTMLElement | null>;
  readonly controls: TimelineControls;
  /** To where the pointer is. */
  seek(timeMs: number): void;
  /** Moves the playhead on from where it is, or is about to be, and shows it. */
  seekBy(ms: number): void;
  /** How long a picture of the film is seen. */
  getFrameMs(): number;
  /** What a screen reader is to say. */
  readonly told: StoreApi<string>;
  /** Starts to follow the document; returns the way to stop. */
  connect(): () => void;
}

export function createTimeline({
  stores,
  editing,
  makeOwnChange,
  notify,
}: {
  stores: EditorStores;
  editing: EditingController;
  makeOwnChange(change: () => void): void;
  notify: Notify;
}): Timeline {
  const document = createTimelineDocument(stores, editing);
  const view = createTimelineView();
  const blocks = createBlockCommands(stores, editing);
  const selection = createTimelineSelection({
    stores,
    document,
    blocks,
    notify,
    deleteClip: editing.clipCommands.handleClipDelete,
  });
  const additions = createTimelineAdditions({ stores, editing, document, notify });
  const surface = cell<HTMLElement | null>(null);

  /** While a seek is under way, the next key press starts from the place to which it leads. */
  let ahead: { shownMs: number; timeMs: number } | null = null;
  const seek: EditingController['playback']['handleTimelineSeek'] = (timeMs, options) => {
    ahead = null;
    const seconds = clamp(timeMs, 0, document.getTotalMs()) / 1000;
    editing.playback.handleTimelineSeek(seconds, options);
  };

  const reveal = (timeMs: number, isBack?: boolean) =>
    view.reveal({ start: timeMs, end: timeMs }, isBack);
  const told = createStore(() => '');
  /** What was added is selected. Without that, what was told before isn't true any more. */
  const tellSelected = () => {
    const item = selection.findSelected();
    told.setState(item ? describeBlock(item) : '', true);
  };
  /** The user may look at another part, where nothing would happen. */
  const showPlayhead = () => {
    reveal(document.getPlayheadMs());
    tellSelected();
  };
  const atPlayhead =
    <Args extends unknown[]>(act: (...args: Args) => void) =>
    (...args: Args) => {
      act(...args);
      showPlayhead();
    };
  const timeline: Timeline = {
    document,
    view,
    blocks,
    selection,
    additions,
    hover: createStore<Hover | null>(() => null),
    live: createStore<LiveEdit | null>(() => null),
    surface,
    controls: {
      addZoom: atPlayhead(additions.addZoomAtPlayhead),
      suggestZooms: additions.suggestZooms,
      splitClip: atPlayhead(additions.splitClip),
      addAnnotation: atPlayhead(additions.addAnnotation),
      addCaption: atPlayhead(() => additions.addCaption(document.getPlayheadMs())),
      addKeyframe: atPlayhead(selection.addKeyframe),
      deleteSelected() {
        const item = selection.findSelected();
        selection.deleteSelected();
        // Deleting a clip needs a second press.
        if (item && !selection.findSelected()) {
          told.setState(say('timeline.deleted', { name: describeBlock(item) }), true);
        }
      },
      handleKey: (event, isMac) => handleTimelineKey(event, timeline, isMac),
      showStep(takeStep) {
        showStep(timeline, stores.timeline.getState, takeStep);
        tellSelected();
      },
      reveal,
      focus() {
        const area = surface.current?.parentElement;
        // The playhead may have it.
        if (!area?.contains(globalThis.document.activeElement))
          area?.focus({ preventScroll: true });
      },
      addAudio(trackIndex) {
        const { audioRegions } = stores.timeline.getState();
        // The choice of a file may have been dismissed.
        const showAdded = () => {
          if (stores.timeline.getState().audioRegions !== audioRegions) showPlayhead();
        };
        void editing.handleAddAudio(trackIndex).then(showAdded);
      },
      get keyframes() {
        return selection.getState().keyframes;
      },
    },
    seek: (timeMs) => seek(timeMs),
    seekBy(ms) {
      const shownMs = document.getPlayheadMs();
      const timeMs = (ahead?.shownMs === shownMs ? ahead.timeMs : shownMs) + ms;
      seek(timeMs, { isBack: ms < 0, isRevealed: true });
      ahead = { shownMs, timeMs: clamp(timeMs, 0, document.getTotalMs()) };
    },
    getFrameMs: () => 1000 / stores.exportSettings.getState().mp4FrameRate,
    told,
    connect() {
      const followLength = () => {
        // A block that is held stays under the pointer. When it is let go of, the view follows.
        if (!timeline.live.getState()) view.setTotalMs(document.getTotalMs());
      };
      const stopWatching = [
        stores.timeline.subscribe((now, before) => {
          if (now.clipRegions !== before.clipRegions) followLength();
        }),
        stores.ui.subscribe((now, before) => {
          if (now.duration !== before.duration) followLength();
        }),
        followPlayback(stores.ui, view, document.getPlayheadMs),
        keepRegionsInside({ stores, document, makeOwnChange }),
        additions.suggestWhenAsked(),
        selection.connect(),
      ];
      followLength();
      return () => {
        for (const stop of stopWatching) stop();
      };
    },
  };
  return timeline;
}
