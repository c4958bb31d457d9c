/*
 * Offers the ways to begin as a row of cards: recording, editing a video, and the studio where
 * there is a cloud service. A click goes through `run`, which starts the action on the bridge and
 * logs its failure. The parent decides by `isAlone` whether the cards are tall or leave room for
 * other content.
 */
import type { ReactNode } from 'react';
import { getBridge } from '../../bridge/page';
import { useCloudAccount } from '../account/CloudAccountProvider';
import { useI18n } from '../locales/i18n';
import { classNames } from '../ui/classNames';
import { EditArt, RecordArt, StudioArt } from './StartCardArt';

/**
 * Ends without a word when the picker was cancelled. The path has to be set before the switch, so
 * that it is in place when the editor starts.
 */
async function editVideo() {
  const bridge = getBridge();
  const picked = await bridge.openVideoFilePicker({ includeProjects: false });
  if (!picked.success || !picked.path) return;
  await bridge.setCurrentVideoPath(picked.path);
  await bridge.switchToEditor();
}

/** Dismissing a dialog or a closed window is no reason for a message. */
function run(action: () => Promise<unknown>) {
  // Gives back a click handler; the action, and with it the bridge, isn't touched until the click.
  return () => void action().catch((error: unknown) => console.warn(error));
}

interface StartCardProps {
  art: ReactNode;
  title: string;
  text: string;
  isTall: boolean;
  onClick(): void;
}

/**
 * A low card draws its art at twice the width and the full height of h-64, then scales it by half
 * from the top left corner. That fills the card's width and its h-32 exactly, so the drawings need
 * just one size.
 */
function StartCard({ art, title, text, isTall, onClick }: StartCardProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="group relative flex flex-col overflow-hidden rounded-dialog bg-panel text-left shadow-popover transition duration-200 after:pointer-events-none after:absolute after:inset-0 after:rounded-dialog after:shadow-[inset_0_0_0_1px_var(--line)] hover:-translate-y-0.5 hover:bg-raised hover:shadow-dialog"
    >
      <span
        aria-hidden
        className={classNames('block w-full overflow-hidden', isTall ? 'h-64' : 'h-32')}
      >
        {/* The same drawing, only smaller. */}
        <span className={classNames('block h-64', !isTall && 'w-[200%] origin-top-left scale-50')}>
          {art}
        </span>
      </span>
      <span className={classNames('block', isTall ? 'px-6 pt-5 pb-6' : 'px-5 pt-3.5 pb-4')}>
        <span className="block text-lg font-semibold">{title}</span>
        <span className="mt-0.5 block text-base text-muted">{text}</span>
      </span>
    </button>
  );
}

/** The ways to begin. They fill the page as long as there is nothing else to see. */
export function CreateSection({ isAlone }: { isAlone: boolean }) {
  const { t } = useI18n();
  // The third card and the third column come together; without a service two cards share the row.
  const { hasService } = useCloudAccount();
  const title = t('home.create.title');
  return (
    <section aria-label={title}>
      <h2 className="mb-3 text-lg font-semibold">{title}</h2>
      <div className={classNames('grid gap-5', hasService ? 'grid-cols-3' : 'grid-cols-2')}>
        <StartCard
          art={<RecordArt />}
          title={t('home.create.record')}
          text={t('home.create.recordHint')}
          isTall={isAlone}
          onClick={run(() => getBridge().quillary.showRecorder())}
        />
        <StartCard
          art={<EditArt />}
          title={t('home.create.edit')}
          text={t('home.create.editHint')}
          isTall={isAlone}
          onClick={run(editVideo)}
        />
        {hasService && (
          <StartCard
            art={<StudioArt />}
            title={t('home.create.studio')}
            text={t('home.create.studioHint')}
            isTall={isAlone}
            onClick={run(() => getBridge().quillary.openStudio('/dashboard'))}
          />
        )}
      </div>
    </section>
  );
}
