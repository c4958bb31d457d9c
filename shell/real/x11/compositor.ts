import type { X11Connection } from './connection';
import type { FixesExtension, RenderExtension } from './drawing';

const everyChange = 7;

/** The program that blends windows with what lies below them; not every desktop runs one. */
export interface Compositor {
  /** What to paint half-transparent edges with, for as long as they can be seen; otherwise null. */
  readonly render: RenderExtension | null;
  onChanged(listener: () => void): () => void;
}

/** Asks without being waited for: what it answers is needed only when a window appears. */
export function followCompositor(x11: X11Connection): Compositor {
  const listeners = new Set<() => void>();
  const selection = x11.atom('_NET_WM_CM_S0');
  let render: RenderExtension | null = null;

  async function look() {
    const owner = await x11.ask<number>('GetSelectionOwner', selection);
    const found = owner === 0 ? null : await x11.extension<RenderExtension>('render');
    if (found === render) return;
    render = found;
    for (const listener of [...listeners]) listener();
  }

  async function listen() {
    const fixes = await x11.extension<FixesExtension>('fixes');
    fixes?.SelectSelectionInput(x11.root, selection, everyChange);
    x11.onEvent((event) => {
      if (event.name === 'SelectionNotify' && event.selection === selection) look().catch(() => {});
    });
    await look();
  }
  listen().catch(() => {});

  return {
    get render() {
      return render;
    },
    onChanged(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
