import { useLayoutEffect, useRef, useState } from 'react';

/**
 * One line, cut with an ellipsis. What doesn't fit slides by while the pointer is over the element
 * that carries the class "group/marquee".
 */
export function MarqueeText({ children }: { children: string }) {
  const textRef = useRef<HTMLSpanElement>(null);
  const [overflows, setOverflows] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new text has a new width
  useLayoutEffect(() => {
    const text = textRef.current!;
    const measure = () => setOverflows(text.scrollWidth > text.clientWidth + 1);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(text);
    return () => observer.disconnect();
  }, [children]);

  return (
    <span className="relative block min-w-0 overflow-hidden">
      <span
        ref={textRef}
        className={`block truncate ${overflows ? 'group-hover/marquee:invisible' : ''}`}
      >
        {children}
      </span>
      {overflows && (
        <span
          aria-hidden="true"
          className="invisible absolute inset-y-0 left-0 flex whitespace-nowrap group-hover/marquee:visible group-hover/marquee:animate-marquee"
        >
          <span className="pr-5">{children}</span>
          <span className="pr-5">{children}</span>
        </span>
      )}
    </span>
  );
}
