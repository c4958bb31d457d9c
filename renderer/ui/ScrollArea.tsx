import { ScrollArea as Primitive } from 'radix-ui';
import type { ReactNode } from 'react';
import { classNames } from './classNames';

interface ScrollAreaProps {
  children: ReactNode;
  /** Give it a height or a maximum height. */
  className?: string;
  /** Classes of the part that scrolls. */
  viewportClassName?: string;
  /** Keeps the bar in sight while there is more than fits. */
  showsBar?: boolean;
}

/** Scrolls without taking width for its bar, which shows while the pointer is over it. */
export function ScrollArea({
  children,
  className,
  viewportClassName,
  showsBar = false,
}: ScrollAreaProps) {
  return (
    <Primitive.Root
      type={showsBar ? 'auto' : 'hover'}
      scrollHideDelay={400}
      className={classNames('flex min-h-0 flex-col overflow-hidden', className)}
    >
      <Primitive.Viewport
        className={classNames(
          // The primitive's inner table would let long lines push the content wider than the area.
          'min-h-0 w-full grow [&>div]:block!',
          viewportClassName,
        )}
      >
        {children}
      </Primitive.Viewport>
      <Primitive.Scrollbar
        orientation="vertical"
        className="z-10 flex w-2.5 touch-none p-0.5 data-[state=hidden]:animate-fade-out data-[state=visible]:animate-fade-in"
      >
        <Primitive.Thumb className="relative flex-1 rounded-full bg-line-strong hover:bg-faint" />
      </Primitive.Scrollbar>
    </Primitive.Root>
  );
}
