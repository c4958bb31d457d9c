/*
 * Shows the source picker in a window of its own, beside a cancel button. Without an owner's props
 * the picker uses its own list and selection and starts open. The cancel button and the Escape key
 * close the window; a choice alone doesn't close it here.
 */
import { XIcon } from '@phosphor-icons/react';
import { useEffect } from 'react';
import { useScopedTranslation } from '../locales/i18n';
import { HudButton } from '../ui/launchBar/HudButton';
import { TooltipProvider } from '../ui/Tooltip';
import { SourceSelector } from './SourceSelector';

const close = () => window.close();

/** The picker in a window of its own; its list opens upwards from the button. */
export default function SourceSelectorWindow() {
  const t = useScopedTranslation('launch');

  useEffect(() => {
    const closeOnEscape = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') close();
    };
    // Listens on the window, because the list is drawn in a portal outside of this component's
    // elements and key presses there bubble up to here.
    window.addEventListener('keydown', closeOnEscape);
    return () => window.removeEventListener('keydown', closeOnEscape);
  }, []);

  return (
    <main className="mx-auto flex h-full w-80 items-end pb-3">
      <div
        data-window-shape=""
        className="flex w-full items-center justify-between rounded-popover bg-raised p-2 shadow-popover"
      >
        <TooltipProvider>
          <SourceSelector sideOffset={16} />
          <HudButton
            label={t('sourceSelector.cancel')}
            icon={<XIcon size={16} />}
            onClick={close}
          />
        </TooltipProvider>
      </div>
    </main>
  );
}
