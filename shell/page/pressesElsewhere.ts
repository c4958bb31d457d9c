import { subscribe } from './connection';
import { layerChannels } from './layerChannels';

/** The desktop's word of a press and the page's own arrive by different ways. */
const toleranceMs = 150;

/**
 * A window that never takes the focus doesn't lose it either. A press anywhere else tells its page
 * in the same way instead, so that its menus close.
 */
export function blurOnPressElsewhere(): void {
  let lastOwnPress = Number.NEGATIVE_INFINITY;
  addEventListener(
    'pointerdown',
    () => {
      lastOwnPress = performance.now();
    },
    true,
  );
  subscribe(layerChannels.mousePressed, () => {
    const since = performance.now() - toleranceMs;
    setTimeout(() => {
      if (lastOwnPress < since) dispatchEvent(new Event('blur'));
    }, toleranceMs);
  });
}
