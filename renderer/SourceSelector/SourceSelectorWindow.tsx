import { SourceSelector } from './SourceSelector';

/** The picker in a window of its own; its list opens upwards from the button. */
export default function SourceSelectorWindow() {
  return (
    <main className="flex h-full items-end justify-center pb-3">
      <SourceSelector />
    </main>
  );
}
