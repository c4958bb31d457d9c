import { Component, createRef, type ReactNode } from 'react';

interface Place {
  row: HTMLElement;
  /** From the row's top down to the end of what is seen of the menu. */
  roomPx: number;
}

const MOVE_MS = 100;

/**
 * The rows of a menu that stands on the launch bar, within a `ScrollArea`. Some come and go while it is
 * open, such as those of devices. The row under the pointer stays where it is then, or a click on it would
 * choose another one. So the menu grows only upwards; what has come below that row can be scrolled to, and
 * all of it is shown when the pointer leaves.
 */
export class SteadyRows extends Component<{ children: ReactNode }> {
  private readonly content = createRef<HTMLDivElement>();

  private get viewport(): HTMLElement {
    return this.content.current!.closest<HTMLElement>('[data-radix-scroll-area-viewport]')!;
  }

  /** A menu that has lost rows moves down to the bar a moment later. The pointer hasn't left it meanwhile. */
  private readonly letGrowOnceLeft = ({ clientX, clientY }: PointerEvent) => {
    const { viewport } = this;
    const content = this.content.current!;
    setTimeout(() => {
      const under = document.elementFromPoint(clientX, clientY);
      if (viewport.contains(under)) return;
      viewport.style.height = '';
      content.style.minHeight = '';
    }, MOVE_MS);
  };

  override componentDidMount() {
    // Where rows are lost, the menu is taller than what is left of them.
    this.viewport.addEventListener('pointerleave', this.letGrowOnceLeft);
  }

  override getSnapshotBeforeUpdate(): Place | null {
    const row = this.content.current!.querySelector<HTMLElement>('button:hover');
    if (!row) return null;
    const { clientHeight, scrollTop } = this.viewport;
    return { row, roomPx: clientHeight + scrollTop - row.offsetTop };
  }

  override componentDidUpdate(_: unknown, __: unknown, place: Place | null) {
    if (!place?.row.isConnected) return;
    const { viewport } = this;
    const endPx = place.row.offsetTop + place.roomPx;
    // A menu that is scrolled to its end may have lost the rows there.
    this.content.current!.style.minHeight = `${endPx}px`;
    viewport.style.height = `${endPx - viewport.scrollTop}px`;
    // The menu may be as tall as it can be.
    viewport.scrollTop = endPx - viewport.clientHeight;
  }

  override render() {
    return (
      <div ref={this.content} className="p-1.5">
        {this.props.children}
      </div>
    );
  }
}
