import { useI18n, useScopedTranslation } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { classNames } from '../../ui/classNames';
import { KeyNames } from '../../ui/Keys';
import { Tooltip } from '../../ui/Tooltip';
import { commands, type ShortcutAction, type ShortcutBinding } from './commands';
import { useShortcuts } from './ShortcutsProvider';
import { formatShortcut } from './shortcutKeys';

interface ShortcutRowProps {
  action: ShortcutAction;
  binding: ShortcutBinding;
  isCapturing: boolean;
  /** The action that already has these keys. */
  conflictWith: ShortcutAction | null;
  onToggleCapture(): void;
  onSwap(): void;
  onKeep(): void;
}

/** A catalog text with one part in bold. */
function WithBold({ children }: { children: string }) {
  const [before, bold, after] = children.split(/<\/?strong>/);
  return (
    <>
      {before}
      {bold && <strong className="font-semibold text-ink">{bold}</strong>}
      {after}
    </>
  );
}

function ConflictNotice({
  owner,
  onSwap,
  onKeep,
}: { owner: ShortcutAction } & Pick<ShortcutRowProps, 'onSwap' | 'onKeep'>) {
  const { t: translate } = useI18n();
  const t = useScopedTranslation('dialogs');
  return (
    <div
      role="alert"
      className="mt-1.5 flex items-center gap-1.5 rounded-control bg-warning-soft py-1.5 pr-1.5 pl-3 text-sm text-muted"
    >
      <span className="grow">
        <WithBold>
          {t('shortcutsConfig.alreadyUsedBy', {
            action: translate(commands[owner].name),
          })}
        </WithBold>
      </span>
      <Button size="sm" onClick={onSwap}>
        {t('shortcutsConfig.swap')}
      </Button>
      <Button size="sm" variant="ghost" onClick={onKeep}>
        {t('shortcutsConfig.cancel')}
      </Button>
    </div>
  );
}

/** An action with the button that changes its keys. */
export function ShortcutRow({
  action,
  binding,
  isCapturing,
  conflictWith,
  onToggleCapture,
  onSwap,
  onKeep,
}: ShortcutRowProps) {
  const { t: translate } = useI18n();
  const t = useScopedTranslation('dialogs');
  const { isMac } = useShortcuts();
  const label = translate(commands[action].name);
  const keys = formatShortcut(binding, isMac);
  const hint = isCapturing
    ? t('shortcutsConfig.pressEscToCancel')
    : t('shortcutsConfig.clickToChange');
  return (
    <li className="py-1.5">
      <div className="flex items-center justify-between gap-4 text-base">
        {label}
        <Tooltip label={hint} side="left">
          <button
            type="button"
            aria-label={`${label}: ${isCapturing ? t('shortcutsConfig.pressAKey') : keys}`}
            aria-description={hint}
            onClick={onToggleCapture}
            className={classNames(
              'h-8 min-w-32 rounded-control px-3 font-mono text-sm transition-colors',
              isCapturing &&
                'animate-pulse bg-accent-soft text-accent-text shadow-[inset_0_0_0_1.5px_var(--accent)]',
              conflictWith && 'bg-warning-soft text-warning',
              !isCapturing && !conflictWith && 'bg-control text-ink hover:bg-control-hover',
            )}
          >
            {isCapturing ? t('shortcutsConfig.pressAKey') : <KeyNames>{keys}</KeyNames>}
          </button>
        </Tooltip>
      </div>
      {conflictWith && <ConflictNotice owner={conflictWith} onSwap={onSwap} onKeep={onKeep} />}
    </li>
  );
}
