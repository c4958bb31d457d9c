import { ArrowCounterClockwiseIcon, KeyboardIcon } from '@phosphor-icons/react';
import { type ReactNode, useState } from 'react';
import { useI18n, useScopedTranslation } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { KeyNames } from '../../ui/Keys';
import { toast } from '../../ui/toasts';
import { ShortcutRow } from './ShortcutRow';
import { useShortcuts } from './ShortcutsProvider';
import { nameKeys } from './shortcutKeys';
import { configurableShortcutActions, defaultShortcuts, fixedShortcuts } from './shortcutTables';
import { useShortcutAssignment } from './useShortcutAssignment';

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h3 className="mb-1 text-sm font-medium text-faint">{title}</h3>
      <ul className="divide-y divide-line">{children}</ul>
    </section>
  );
}

function FixedShortcuts() {
  const { t } = useI18n();
  return fixedShortcuts.map(({ name, display }) => (
    <li key={name} className="flex h-8 items-center justify-between gap-4 text-base text-muted">
      {t(name)}
      <span className="font-mono text-sm">
        <KeyNames>{nameKeys(display)}</KeyNames>
      </span>
    </li>
  ));
}

/** Lives as long as the dialog is open, so that each opening starts from the keys in use. */
function ShortcutsConfig() {
  const { t: translate } = useI18n();
  const t = useScopedTranslation('dialogs');
  const { shortcuts, setShortcuts, persistShortcuts, closeConfig } = useShortcuts();
  const [working, setWorking] = useState(shortcuts);
  const [isSaving, setIsSaving] = useState(false);
  const { assignment, toggleCapture, cancel, swap } = useShortcutAssignment(
    working,
    setWorking,
    (name) => toast.error(t('shortcutsConfig.reserved', { label: translate(name) })),
  );

  const reset = () => {
    cancel();
    setWorking(defaultShortcuts);
    toast.info(t('shortcutsConfig.resetNotice'));
  };

  const save = async () => {
    setIsSaving(true);
    setShortcuts(working);
    try {
      await persistShortcuts(working);
      toast.success(t('shortcutsConfig.saved'));
      closeConfig();
    } catch (error) {
      console.error('Failed to save keyboard shortcuts:', error);
      toast.error(t('shortcutsConfig.saveFailed'));
      setIsSaving(false);
    }
  };

  return (
    <div className="flex min-h-0 flex-col gap-5">
      <div className="-mx-5 flex min-h-0 flex-col gap-5 overflow-y-auto px-5">
        <Section title={t('shortcutsConfig.configurable')}>
          {configurableShortcutActions.map((action) => {
            const own = assignment.state !== 'none' && assignment.action === action && assignment;
            return (
              <ShortcutRow
                key={action}
                action={action}
                binding={working[action]}
                isCapturing={own && own.state === 'capturing'}
                conflictWith={own && own.state === 'conflict' ? own.conflictWith : null}
                onToggleCapture={() => toggleCapture(action)}
                onSwap={swap}
                onKeep={cancel}
              />
            );
          })}
        </Section>
        <Section title={t('shortcutsConfig.fixed')}>
          <FixedShortcuts />
        </Section>
      </div>
      <p className="text-sm text-pretty text-faint">{t('shortcutsConfig.instructions')}</p>
      <div className="flex gap-2">
        <Button
          variant="ghost"
          icon={<ArrowCounterClockwiseIcon size={15} />}
          onClick={reset}
          className="mr-auto -ml-3"
        >
          {t('shortcutsConfig.resetToDefaults')}
        </Button>
        <Button variant="ghost" onClick={closeConfig}>
          {t('shortcutsConfig.cancel')}
        </Button>
        <Button variant="primary" busy={isSaving} onClick={save}>
          {t('shortcutsConfig.save')}
        </Button>
      </div>
    </div>
  );
}

/** Changes the keys of the editor's actions. */
export function ShortcutsConfigDialog() {
  const { isConfigOpen, closeConfig } = useShortcuts();
  const t = useScopedTranslation('dialogs');
  return (
    <Dialog
      open={isConfigOpen}
      onOpenChange={(isOpen) => !isOpen && closeConfig()}
      size="md"
      title={
        <span className="flex items-center gap-2">
          <KeyboardIcon size={20} className="text-muted" />
          {t('shortcutsConfig.title')}
        </span>
      }
    >
      <ShortcutsConfig />
    </Dialog>
  );
}
