import { subscribe } from './connection';
import { layerChannels } from './layerChannels';

/**
 * A window that never takes the focus doesn't lose it either, and hears no keys. The layer tells its
 * page of a press anywhere else, and of Escape while one of its menus is open.
 */
export function hearWithoutFocus(): void {
  subscribe(layerChannels.pressedElsewhere, () => dispatchEvent(new Event('blur')));
  subscribe(layerChannels.escapePressed, () => {
    const press = { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true };
    (document.activeElement ?? document.body).dispatchEvent(new KeyboardEvent('keydown', press));
  });
}
