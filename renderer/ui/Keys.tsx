/** A key or combination as it stands on the keyboard. */
export function Keys({ children }: { children: string }) {
  return (
    <kbd className="inline-flex h-[18px] min-w-[18px] items-center justify-center rounded-tag bg-control px-1.5 font-mono text-xs text-muted">
      {children}
    </kbd>
  );
}
