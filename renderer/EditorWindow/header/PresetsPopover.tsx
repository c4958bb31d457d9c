/*
 * Lets the user save the current look under a name, and apply or delete saved ones. All state,
 * including the typed name and whether the popover is open, lives in the presets store, so the
 * handlers there can clear or close things without the components here taking part. The components
 * read single fields through selectors and call the store's handlers with a preset's id.
 */
import { CaretDownIcon, CheckIcon, SwatchesIcon, XIcon } from '@phosphor-icons/react';
import type { FormEvent } from 'react';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { classNames } from '../../ui/classNames';
import { IconButton } from '../../ui/IconButton';
import { Popover } from '../../ui/Popover';
import { ScrollArea } from '../../ui/ScrollArea';
import { TextField } from '../../ui/TextField';
import type { EditorPreset } from '../document/presets/editorPresets';
import { useCurrentEditorPreset, useEditorPresets } from '../editor/EditorProvider';

function SaveForm() {
  const { t } = useI18n();
  // The draft is kept in the store, not in the form, so it does not depend on the form staying
  // mounted. save() takes no argument for the same reason: the name is already there.
  const draft = useEditorPresets((state) => state.presetNameDraft);
  const setDraft = useEditorPresets((state) => state.setPresetNameDraft);
  const save = useEditorPresets((state) => state.handleSavePresetSubmit);
  const placeholder = t('editor.presets.namePlaceholder');
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew. Handling the
    // form's submit event covers both the Enter key in the field and the button.
    event.preventDefault();
    save();
  };
  return (
    <form onSubmit={submit} className="flex items-end gap-2">
      <TextField
        label={t('editor.presets.saveCurrentAs')}
        aria-label={placeholder}
        placeholder={placeholder}
        value={draft}
        onChange={setDraft}
        className="grow"
      />
      <Button type="submit">{t('common.actions.save')}</Button>
    </form>
  );
}

/**
 * Applying and deleting are two buttons side by side, since a button must not contain another. The
 * delete button is hidden by opacity alone, so it can still be reached with the Tab key and then
 * becomes visible.
 */
function PresetRow({ preset, isCurrent }: { preset: EditorPreset; isCurrent: boolean }) {
  const { t } = useI18n();
  const apply = useEditorPresets((state) => state.handleApplyEditorPreset);
  const remove = useEditorPresets((state) => state.handleDeleteEditorPreset);
  return (
    <li
      className={classNames(
        'group flex items-center rounded-control transition-colors',
        isCurrent ? 'bg-accent-soft' : 'hover:bg-control-hover',
      )}
    >
      <button
        type="button"
        onClick={() => apply(preset.id)}
        className="flex h-8 min-w-0 grow items-center gap-2 rounded-control pl-2.5 text-left text-base"
      >
        <span className="truncate">{preset.name}</span>
        {isCurrent && <CheckIcon size={14} weight="bold" className="shrink-0 text-accent-text" />}
      </button>
      <IconButton
        size="sm"
        label={t('editor.presets.deleteAriaLabel', { name: preset.name })}
        icon={<XIcon size={14} />}
        onClick={() => remove(preset.id)}
        className="opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
      />
    </li>
  );
}

/** Looks to take from one recording to the next. */
export function PresetsPopover() {
  const { t } = useI18n();
  const presets = useEditorPresets((state) => state.editorPresets);
  const open = useEditorPresets((state) => state.presetPopoverOpen);
  const setOpen = useEditorPresets((state) => state.setPresetPopoverOpen);
  // The list marks the current preset by comparing objects, not ids. This hook must therefore
  // return the very object from editorPresets; a copy would leave every row unmarked. Without a
  // current preset, the trigger shows the general label.
  const current = useCurrentEditorPreset();
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      align="end"
      className="w-80 p-4"
      trigger={
        <Button
          variant="ghost"
          aria-label={[t('editor.presets.open'), current?.name].filter(Boolean).join(': ')}
          icon={<SwatchesIcon size={16} weight="fill" />}
        >
          <span className="max-w-32 truncate">{current?.name ?? t('editor.presets.label')}</span>
          <CaretDownIcon size={12} />
        </Button>
      }
    >
      <h2 className="mb-3 text-lg font-semibold">{t('editor.presets.label')}</h2>
      <SaveForm />
      <p className="mt-4 mb-1.5 text-sm font-medium text-muted">{t('editor.presets.savedList')}</p>
      {presets.length === 0 ? (
        <p className="rounded-control border border-dashed border-line-strong py-5 text-center text-sm text-faint">
          {t('editor.presets.empty')}
        </p>
      ) : (
        <ScrollArea viewportClassName="max-h-60">
          <ul>
            {presets.map((preset) => (
              <PresetRow key={preset.id} preset={preset} isCurrent={preset === current} />
            ))}
          </ul>
        </ScrollArea>
      )}
    </Popover>
  );
}
