import { WarningCircleIcon } from '@phosphor-icons/react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { Button } from '../ui/Button';
import { classNames } from '../ui/classNames';
import { risingCard } from '../ui/floating';
import { useHudInteraction } from './interaction/hudInteraction';

interface Message {
  text: string;
  close(): void;
}

const waiting = createStore<Message[]>(() => []);

/** Tells the user something that he has to know before it goes on; settles when he has read it. */
export function showMessage(text: string): Promise<void> {
  return new Promise((resolve) => {
    const message: Message = {
      text,
      close() {
        waiting.setState((messages) => messages.filter((other) => other !== message), true);
        resolve();
      },
    };
    waiting.setState((messages) => [...messages, message], true);
  });
}

/** Above the bar, one after the other. */
export function MessageBox() {
  const [message] = useStore(waiting);
  const interaction = useHudInteraction();
  if (!message) return null;
  return (
    <div className="pointer-events-none absolute inset-x-0 bottom-27 flex justify-center">
      <div
        role="alertdialog"
        aria-describedby="message-text"
        data-window-shape=""
        data-hud-interactive=""
        data-state="open"
        {...interaction}
        className={classNames(risingCard, 'pointer-events-auto flex w-100 items-start gap-3 p-4')}
      >
        <WarningCircleIcon size={20} weight="fill" className="mt-px shrink-0 text-warning" />
        <div className="flex min-w-0 grow flex-col gap-3">
          <p id="message-text" className="text-base text-pretty select-text">
            {message.text}
          </p>
          <Button variant="primary" className="self-end" onClick={message.close}>
            OK
          </Button>
        </div>
      </div>
    </div>
  );
}
