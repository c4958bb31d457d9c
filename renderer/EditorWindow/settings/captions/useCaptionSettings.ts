/*
 * Gives the caption settings and a function that changes some of them. Changes are merged into the
 * store's current settings, not those of the last render, so quick successive calls keep each
 * other's fields.
 */
import type { AutoCaptionSettings } from '../../../project/types';
import { useEditorStores, useTimelineState } from '../../document/EditorStoresProvider';

export function useCaptionSettings() {
  const { setAutoCaptionSettings } = useEditorStores().timeline.getState();
  const settings = useTimelineState((state) => state.autoCaptionSettings);
  const change = (changes: Partial<AutoCaptionSettings>) =>
    setAutoCaptionSettings((current) => ({ ...current, ...changes }));
  return [settings, change] as const;
}
