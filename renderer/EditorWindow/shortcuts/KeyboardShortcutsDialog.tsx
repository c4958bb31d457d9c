import { KeyboardIcon, SlidersHorizontalIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import { type MessageKeyUnder, useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { IconButton } from '../../ui/IconButton';
import { Keys } from '../../ui/Keys';
import { commands } from './commands';
import { useShortcuts } from './ShortcutsProvider';
import { formatShortcut, formatShortcutTokens, nameKeys } from './shortcutKeys';
import { configurableShortcutActions, timelineArrowKeys } from './shortcutTables';

interface KeyboardShortcutsDialogProps {
  triggerLabel?: string;
  triggerClassName?: string;
}

function Row({ label, keys }: { label: string; keys: string }) {
  return (
    <li className="flex h-9 items-center justify-between gap-4 text-base">
      {label}
      <Keys>{keys}</Keys>
    </li>
  );
}

/** A button that shows which keys do what. */
export function KeyboardShortcutsDialog({
  triggerLabel,
  triggerClassName,
}: KeyboardShortcutsDialogProps) {
  const { t: translate } = useI18n();
  const t = (key: MessageKeyUnder<'editor.keyboardShortcuts'>) =>
    translate(`editor.keyboardShortcuts.${key}`);
  const { shortcuts, isMac, openConfig } = useShortcuts();
  const [isOpen, setIsOpen] = useState(false);

  const trigger = {
    title: t('trigger'),
    icon: <KeyboardIcon size={16} />,
    className: triggerClassName,
    onClick: () => setIsOpen(true),
  };
  const gestures = [
    [t('panTimeline'), formatShortcutTokens(['shift', 'Scroll'], isMac)],
    [t('zoomTimeline'), formatShortcutTokens(['mod', 'Scroll'], isMac)],
    [t('cycleAnnotations'), t('tab')],
  ] as const;
  return (
    <>
      {triggerLabel ? (
        <Button size="sm" {...trigger}>
          {triggerLabel}
        </Button>
      ) : (
        <IconButton label={trigger.title} {...trigger} />
      )}
      <Dialog
        open={isOpen}
        onOpenChange={setIsOpen}
        size="md"
        closeLabel={translate('common.actions.close')}
        title={
          <span className="flex items-center gap-2">
            <KeyboardIcon size={20} className="text-muted" />
            {t('title')}
          </span>
        }
        description={t('description')}
        footer={
          <Button icon={<SlidersHorizontalIcon size={15} />} onClick={openConfig}>
            {t('customize')}
          </Button>
        }
      >
        <ul className="divide-y divide-line">
          {configurableShortcutActions.map((action) => (
            <Row
              key={action}
              label={translate(commands[action].name)}
              keys={formatShortcut(shortcuts[action], isMac)}
            />
          ))}
          {timelineArrowKeys.map(({ name, display }) => (
            <Row key={name} label={translate(name)} keys={nameKeys(display)} />
          ))}
        </ul>
        <ul className="mt-4 grid grid-cols-3 gap-2">
          {gestures.map(([label, keys]) => (
            <li
              key={label}
              className="flex flex-col items-start gap-2 rounded-tile bg-control p-3 text-sm text-muted"
            >
              {label}
              <Keys>{keys}</Keys>
            </li>
          ))}
        </ul>
      </Dialog>
    </>
  );
}
