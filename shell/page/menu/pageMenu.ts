/** What a page can do itself, without the main process. */
export type PageAction = 'resetZoom' | 'zoomIn' | 'zoomOut' | 'togglefullscreen';

/** The application's menu as a page gets it. */
export type PageMenuItem =
  | { type: 'separator' }
  | {
      type: 'item';
      label: string;
      accelerator?: string;
      /** The text that has the cursor answers to these keys by itself. */
      isEditing?: boolean;
      action?: PageAction;
      /** Where it stands: the places in the menus that lead to it. */
      path: number[];
    }
  | { type: 'submenu'; label: string; items: PageMenuItem[] };

export type ChosenItem = Extract<PageMenuItem, { type: 'item' }>;
