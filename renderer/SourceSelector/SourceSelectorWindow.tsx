import { SourceSelector } from './SourceSelector';

/** The picker in a window of its own; its list opens upwards from the button. */
export default function SourceSelectorWindow() {
  return (
    <main className="mx-auto flex h-full w-80 items-end pb-3 pl-2">
      <div data-window-shape="" className="rounded-[12px] bg-raised shadow-popover">
        <SourceSelector />
      </div>
    </main>
  );
}
