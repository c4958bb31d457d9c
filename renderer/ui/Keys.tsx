import {
  ArrowDownIcon,
  ArrowLeftIcon,
  ArrowRightIcon,
  ArrowUpIcon,
  BackspaceIcon,
  type Icon,
} from '@phosphor-icons/react';

/** The font has no letters for these keys. */
const drawnKeys: Readonly<Record<string, Icon>> = {
  '←': ArrowLeftIcon,
  '→': ArrowRightIcon,
  '↑': ArrowUpIcon,
  '↓': ArrowDownIcon,
  '⌫': BackspaceIcon,
};

/** The names of keys, with pictures for those that have one on the keyboard. */
export function KeyNames({ children }: { children: string }) {
  return children.split(/([←→↑↓⌫])/).map((part, index) => {
    const Drawn = drawnKeys[part];
    if (!Drawn) return part;
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: the same key may stand in several places
      <span key={index} className="inline-block align-[-0.125em]">
        <Drawn aria-hidden size="1.1em" weight="bold" />
        <span className="sr-only">{part}</span>
      </span>
    );
  });
}

/** A key or combination as it stands on the keyboard. */
export function Keys({ children }: { children: string }) {
  return (
    <kbd className="inline-block h-[18px] min-w-[18px] rounded-tag bg-control px-1.5 text-center font-mono text-xs leading-[18px] whitespace-pre text-muted">
      <KeyNames>{children}</KeyNames>
    </kbd>
  );
}
