import type { ReactNode } from 'react';

/** A control with its name in front of it. */
export function LabelledRow({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="grid grid-cols-[minmax(0,9fr)_minmax(0,11fr)] items-center gap-2">
      <span className="text-base leading-tight break-words text-muted">{label}</span>
      {children}
    </div>
  );
}
