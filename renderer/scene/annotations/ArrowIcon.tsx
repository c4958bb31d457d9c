import type { ArrowDirection } from '../../project/types';
import { arrowPaths } from './drawArrow';

interface ArrowIconProps {
  direction: ArrowDirection;
  color?: string;
  /** Of a box of 100 by 100. */
  strokeWidth?: number;
  className?: string;
}

/** The arrow that an annotation draws, as a picture for buttons. */
export function ArrowIcon({
  direction,
  color = 'currentColor',
  strokeWidth = 8,
  className,
}: ArrowIconProps) {
  return (
    <svg viewBox="0 0 100 100" className={className} aria-hidden="true">
      <path
        d={arrowPaths[direction].join(' ')}
        fill="none"
        stroke={color}
        strokeWidth={strokeWidth}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
