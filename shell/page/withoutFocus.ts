import { subscribe } from './connection';
import { layerChannels } from './layerChannels';

/**
 * A window that never takes the focus doesn't lose it either, and hears no keys. One that has it keeps it
 * when the empty background of some desktops is pressed. So the layer tells their pages of a press anywhere
 * else, and of Escape while a menu is open.
 */
export function hearWithoutFocus(): void {
  subscribe(layerChannels.pressedElsewhere, () => {
    for (const type of ['pointerdown', 'click']) {
      document.documentElement.dispatchEvent(new PointerEvent(type, { bubbles: true }));
    }
  });
  subscribe(layerChannels.escapePressed, () => {
    const press = { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true };
    (document.activeElement ?? document.body).dispatchEvent(new KeyboardEvent('keydown', press));
  });
}
