import { WarningCircleIcon } from '@phosphor-icons/react';
import { type ReactNode, useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { useScopedTranslation } from '../locales/i18n';
import { Button } from '../ui/Button';
import { classNames } from '../ui/classNames';
import { risingCard } from '../ui/floating';
import { useHudInteraction } from '../ui/launchBar/hudInteraction';

interface Message {
  text: ReactNode;
  /** What the user can choose to do. Without an offer, the message can only be read and closed. */
  offer?: ReactNode;
  close(isAccepted: boolean): void;
}

/** From the lower edge of the window. The tooltips of the bar's buttons have their place below. */
export const messageOffset = 140;

const waiting = createStore<Message[]>(() => []);

/** Answers whether the user wants what `offer` says. */
export function ask(text: ReactNode, offer?: ReactNode): Promise<boolean> {
  return new Promise((resolve) => {
    const message: Message = {
      text,
      offer,
      close(isAccepted) {
        waiting.setState((messages) => messages.filter((other) => other !== message), true);
        resolve(isAccepted);
      },
    };
    waiting.setState((messages) => [...messages, message], true);
  });
}

/**
 * Tells the user something that has to be read before the work goes on; settles when the user has
 * read it.
 */
export async function showMessage(text: string): Promise<void> {
  await ask(text);
}

/** Above the bar, one after the other. */
export function MessageBox() {
  const [message] = useStore(waiting);
  const interaction = useHudInteraction();
  const t = useScopedTranslation('launch');
  const boxRef = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!message) return;
    const dismiss = ({ key, defaultPrevented }: KeyboardEvent) => {
      // An open menu over the message takes the key for itself.
      if (key === 'Escape' && !defaultPrevented) message.close(false);
    };
    window.addEventListener('keydown', dismiss);
    // The message itself gets the focus, and not a button: a key press that was meant for something
    // else must not answer it.
    const opener = document.activeElement;
    boxRef.current?.focus();
    return () => {
      window.removeEventListener('keydown', dismiss);
      if (opener instanceof HTMLElement) opener.focus();
    };
  }, [message]);
  if (!message) return null;
  return (
    <div
      className="pointer-events-none absolute inset-x-0 flex justify-center"
      style={{ bottom: messageOffset }}
    >
      <div
        ref={boxRef}
        role="alertdialog"
        tabIndex={-1}
        aria-labelledby="message-text"
        data-window-shape=""
        data-hud-interactive=""
        data-state="open"
        {...interaction}
        className={classNames(risingCard, 'pointer-events-auto flex w-100 items-start gap-3 p-4')}
      >
        <WarningCircleIcon size={20} weight="fill" className="mt-px shrink-0 text-warning" />
        <div className="flex min-w-0 grow flex-col gap-3">
          <p id="message-text" className="text-base text-pretty wrap-anywhere select-text">
            {message.text}
          </p>
          <div className="flex justify-end gap-2">
            {message.offer && (
              <Button onClick={() => message.close(false)}>{t('recording.notNow')}</Button>
            )}
            <Button variant="primary" onClick={() => message.close(true)}>
              {message.offer ?? 'OK'}
            </Button>
          </div>
        </div>
      </div>
    </div>
  );
}
