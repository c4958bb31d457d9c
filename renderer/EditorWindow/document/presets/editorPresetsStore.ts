/*
 * Holds the saved looks and the state of their popover, and moves looks between presets and the
 * editor's stores. A look is gathered from four stores into one snapshot, and applying writes a
 * snapshot back into the same four, leaving alone what belongs to the recording. Saving and
 * deleting write the new list to the settings first and show it only if that worked. A separate
 * reader compares the present look with the presets and remembers its answer until a value is
 * replaced.
 */
import type { StoreApi } from 'zustand/vanilla';
import type { MessageKeyUnder } from '../../../locales/i18n';
import { say } from '../../../locales/say';
import { isFullCropRegion } from '../../../project/cropRegion';
import { APPEARANCE_LOOK_FIELDS, EXPORT_FIELDS, LOOK_FIELDS } from '../../../project/editFields';
import { DEFAULT_CROP_REGION } from '../../../project/frameDefaults';
import { pickFields } from '../../../project/pickFields';
import type { CropRegion } from '../../../project/types';
import { pickWebcamFootage } from '../../../project/webcamOverlay';
import type { DocumentContext } from '../documentContext';
import type { EditorStores } from '../editorStores';
import { createValueStore, type ValueState } from '../valueStore';
import {
  collapseWhiteSpace,
  type EditorPreset,
  type EditorPresetSnapshot,
  loadEditorPresets,
  presetSnapshotKey,
  saveEditorPresets,
  withoutCaptionSwitch,
  withoutWebcamSource,
} from './editorPresets';

interface EditorPresetsValues {
  /** Newest first. */
  editorPresets: EditorPreset[];
  /** The one applied or saved last. */
  activeEditorPresetId: string | null;
  presetPopoverOpen: boolean;
  presetNameDraft: string;
}

interface EditorPresetsActions {
  /** Closing forgets the name typed. */
  setPresetPopoverOpen(isOpen: boolean): void;
  /**
   * Does nothing for an id that isn't in the list. Otherwise it replaces the look and offers to
   * undo that for a while.
   */
  handleApplyEditorPreset(id: string): void;
  /**
   * Removes the preset from the list only; the look in the editor stays.
   */
  handleDeleteEditorPreset(id: string): void;
  /** Saves the current look under the name typed. */
  handleSavePresetSubmit(): void;
}

/** As long as a look that was replaced can be brought back. */
const UNDO_MS = 10_000;

export type EditorPresetsState = ValueState<EditorPresetsValues, EditorPresetsActions>;

/**
 * Gathers what a preset holds. The webcam's source and the caption switch are left out, because
 * they belong to the open document and not to its look.
 */
function readCurrentLook({
  appearance,
  timeline,
  exportSettings,
  ui,
}: EditorStores): EditorPresetSnapshot {
  const { cropRegion, ...look } = appearance.getState();
  const { aspectRatio, whisperExecutablePath, whisperModelPath } = ui.getState();
  // The export store contributes its export fields only, and the look fields are then chosen from
  // the merged object. The webcam is held apart so that its source can be taken out below.
  const { webcam, ...fields } = pickFields(
    { ...look, ...pickFields(exportSettings.getState(), EXPORT_FIELDS), aspectRatio },
    LOOK_FIELDS,
  );
  return {
    ...fields,
    webcam: withoutWebcamSource(webcam),
    borderRadiusUnit: 'percent',
    cropRegion,
    autoCaptionSettings: withoutCaptionSwitch(timeline.getState().autoCaptionSettings),
    whisperExecutablePath,
    whisperModelPath,
  };
}

/**
 * Writes a look into the stores as it is, crops included; a caller that wants to keep the present
 * crop has to merge it in first. The stores are set one after another, so a listener of the first
 * may still read the old look in the others.
 */
function applyLook(stores: EditorStores, snapshot: EditorPresetSnapshot): void {
  const { aspectRatio, autoCaptionSettings } = snapshot;
  // The present footage is spread last and therefore wins over the preset's webcam. With a preset
  // of size 40 and a present webcam of size 90 from "/cam.webm", the result has size 40 and still
  // plays "/cam.webm".
  stores.appearance.setState(({ webcam }) => ({
    ...pickFields(
      { ...snapshot, webcam: { ...snapshot.webcam, ...pickWebcamFootage(webcam) } },
      APPEARANCE_LOOK_FIELDS,
    ),
    cropRegion: snapshot.cropRegion,
  }));
  stores.exportSettings.setState(pickFields(snapshot, EXPORT_FIELDS));
  // The caption style comes from the preset, but whether captions are on stays as the document has
  // it.
  stores.timeline.setState(({ autoCaptionSettings: { enabled } }) => ({
    autoCaptionSettings: { ...autoCaptionSettings, enabled },
  }));
  stores.ui.setState(({ whisperExecutablePath, whisperModelPath }) => ({
    aspectRatio,
    // A preset may be older than the speech model, which takes long to download.
    whisperExecutablePath: snapshot.whisperExecutablePath ?? whisperExecutablePath,
    whisperModelPath: snapshot.whisperModelPath ?? whisperModelPath,
  }));
}

/**
 * The preset's look. Where the preset has no crop, the present crop stays, because it may hide
 * something.
 */
function keepCropped(
  preset: EditorPresetSnapshot,
  present: EditorPresetSnapshot,
): EditorPresetSnapshot {
  // A region that covers the full picture counts as no crop. Screen and webcam are decided
  // separately, so a preset may bring its own screen crop while the webcam keeps the present one.
  const choose = (own: CropRegion, shown: CropRegion) => (isFullCropRegion(own) ? shown : own);
  const cropRegion = choose(preset.webcam.cropRegion, present.webcam.cropRegion);
  return {
    ...preset,
    cropRegion: choose(preset.cropRegion, present.cropRegion),
    webcam: { ...preset.webcam, cropRegion },
  };
}

/**
 * The looks of all presets that would change nothing now: a preset without a crop leaves the
 * present crop as it is.
 */
function withAndWithoutCrops(look: EditorPresetSnapshot): EditorPresetSnapshot[] {
  const cropRegion = DEFAULT_CROP_REGION;
  // Gives four variants: the look itself, then without the webcam crop, without the screen crop,
  // and without both. If only the screen is cropped now, a preset with that same crop matches and
  // so does one with none. Where nothing is cropped the variants are alike, which does no harm.
  return [look, { ...look, cropRegion }].flatMap((variant) => [
    variant,
    { ...variant, webcam: { ...variant.webcam, cropRegion } },
  ]);
}

/**
 * Tells which preset the current look matches, if any. Asked on every change of a store, so it
 * compares looks only after one of their values was replaced.
 */
export function createCurrentPresetReader(
  stores: EditorStores,
  presets: StoreApi<EditorPresetsState>,
): () => EditorPreset | null {
  // Keys are remembered per preset object, so a preset must be replaced and not changed in place,
  // or its old key would go on being used. The weak map lets go of presets that were deleted.
  const keys = new WeakMap<EditorPreset, string>();
  const keyOf = (preset: EditorPreset) => {
    const key = keys.get(preset) ?? presetSnapshotKey(preset.snapshot);
    keys.set(preset, key);
    return key;
  };
  // The values behind the last answer. Null makes the first call compare.
  let compared: { values: unknown[]; match: EditorPreset | null } | null = null;
  return () => {
    const { editorPresets, activeEditorPresetId } = presets.getState();
    const { webcam } = stores.appearance.getState();
    const look = readCurrentLook(stores);
    // The store's own webcam object takes the place of the one without a source, so the check
    // looks at what the store holds. The list and the active id are included because they can
    // change the answer while the look stays the same.
    const values = Object.values({ ...look, webcam, editorPresets, activeEditorPresetId });
    // Values are compared by position and identity, which costs far less than building keys.
    // Before the first answer the optional chain gives undefined, and that also leads into the
    // comparison.
    if (!compared?.values.every((value, index) => Object.is(value, values[index]))) {
      const keys = withAndWithoutCrops(look).map(presetSnapshotKey);
      const matching = editorPresets.filter((preset) => keys.includes(keyOf(preset)));
      // Several presets may match at once, for example one with the present crop and one without.
      // The active one wins, otherwise the newest, as the list starts with it.
      const active = matching.find((preset) => preset.id === activeEditorPresetId);
      compared = { values, match: active ?? matching[0] ?? null };
    }
    return compared.match;
  };
}

/**
 * Loads the stored presets once, at creation. Which preset was active is not stored, so that
 * starts as null.
 */
export function createEditorPresetsStore({
  stores,
  notify,
}: Pick<DocumentContext, 'stores' | 'notify'>): StoreApi<EditorPresetsState> {
  return createValueStore<EditorPresetsValues, EditorPresetsActions>(
    {
      editorPresets: loadEditorPresets(),
      activeEditorPresetId: null,
      presetPopoverOpen: false,
      presetNameDraft: '',
    },
    ({ getState, setState }) => {
      const find = (id: string) => getState().editorPresets.find((preset) => preset.id === id);
      const tell = (key: MessageKeyUnder<'editor.presets.toasts'>, { name }: EditorPreset) =>
        notify.success(say(`editor.presets.toasts.${key}`, { name }));
      return {
        setPresetPopoverOpen(isOpen) {
          setState({ presetPopoverOpen: isOpen, ...(isOpen ? {} : { presetNameDraft: '' }) });
        },
        handleApplyEditorPreset(id) {
          const preset = find(id);
          if (!preset) return;
          // Read before anything is written: it supplies the crops to keep now and the look that
          // undo brings back.
          const before = readCurrentLook(stores);
          const { videoPath, currentProjectPath } = stores.project.getState();
          // Set before the look changes, so that whoever reacts to the new look already finds this
          // preset active.
          setState({ activeEditorPresetId: id });
          applyLook(stores, keepCropped(preset.snapshot, before));
          // The look has no undo history, and is saved a moment later.
          notify.success(say('editor.presets.toasts.applied', { name: preset.name }), {
            duration: UNDO_MS,
            action: {
              label: say('common.actions.undo'),
              onClick() {
                const now = stores.project.getState();
                // Undo must not put the old look on another film that was opened meanwhile. If the
                // document had no project file, the project check passes for any path and the
                // video path decides alone; going from one project file to another makes undo do
                // nothing.
                const isSame =
                  now.videoPath === videoPath &&
                  // The same document may have got its first file name meanwhile.
                  (currentProjectPath ?? now.currentProjectPath) === now.currentProjectPath;
                if (isSame) applyLook(stores, before);
              },
            },
          });
        },
        handleDeleteEditorPreset(id) {
          const preset = find(id);
          if (!preset) return;
          const editorPresets = getState().editorPresets.filter((other) => other !== preset);
          // Storing comes first: if it fails, the preset stays visible, as it is still in the
          // settings.
          if (!saveEditorPresets(editorPresets)) {
            notify.error(say('editor.presets.errors.deleteFailed'));
            return;
          }
          // The active id may go on naming the deleted preset. The reader looks for it among the
          // matching presets only, so it then falls back to another match or none.
          setState({ editorPresets });
          tell('deleted', preset);
        },
        handleSavePresetSubmit() {
          // A draft of nothing but spaces becomes empty and is refused below.
          const name = collapseWhiteSpace(getState().presetNameDraft);
          if (!name) {
            notify.error(say('editor.presets.errors.nameRequired'));
            return;
          }
          const { editorPresets } = getState();
          // Case doesn't count, so "LOOK" is refused while "Look" exists.
          const isTaken = editorPresets.some(
            (preset) => preset.name.toLocaleLowerCase() === name.toLocaleLowerCase(),
          );
          if (isTaken) {
            notify.error(say('editor.presets.errors.duplicateName'));
            return;
          }
          const now = new Date().toISOString();
          const preset: EditorPreset = {
            id: crypto.randomUUID(),
            name,
            createdAt: now,
            updatedAt: now,
            snapshot: readCurrentLook(stores),
          };
          // On failure the draft is kept, so the user can submit the same name again.
          if (!saveEditorPresets([preset, ...editorPresets])) {
            notify.error(say('editor.presets.errors.saveFailed'));
            return;
          }
          // The new preset becomes active so that it is the current one even if an older preset
          // has the same look.
          setState({
            editorPresets: [preset, ...editorPresets],
            activeEditorPresetId: preset.id,
            presetNameDraft: '',
          });
          tell('saved', preset);
        },
      };
    },
  );
}
