/*
 * Draws the article panel and decides what it shows from the account, the linked script session
 * and the desk of that session. Without a sign-in or a session, the user is led to what is needed
 * first; otherwise the panel offers to generate an article, or shows the one there is with its
 * tools. The parts below the session share one desk and read its store, so a single `busy` value
 * blocks their buttons and picks the waiting text. The desk is taken once for each session and
 * opened in an effect.
 */
import { BookOpenTextIcon, SparkleIcon } from '@phosphor-icons/react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type {
  ArticleDownloadFormat,
  InstructionArticle,
} from '../../../bridge/records/cloudDocuments';
import { articleAssetUrl } from '../../../bridge/records/cloudService';
import { useCloudAccount, useCloudAccountState } from '../../account/CloudAccountProvider';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { toast } from '../../ui/toasts';
import {
  CloudPanelHint,
  CloudPanelNotice,
  CloudPanelSection,
  CloudPanelShell,
  CloudPanelWaiting,
} from '../cloud/CloudPanel';
import { SignInPrompt } from '../cloud/SignInPrompt';
import { TranslationPicker } from '../cloud/TranslationPicker';
import { WebPicture } from '../cloud/WebPicture';
import { useEditorStores } from '../document/EditorStoresProvider';
import { useVoiceoverState } from '../script/VoiceoverProvider';
import { ArticleDownloadControls } from './ArticleDownloadControls';
import { ArticleViewer } from './ArticleViewer';
import { AskForm } from './AskForm';
import { type ArticleDesk, takeArticleDesk } from './createArticleDesk';

function ArticleCard({ article, onOpen }: { article: InstructionArticle; onOpen(): void }) {
  const { t } = useI18n();
  const { title, segments = [] } = article;
  // Takes the first step that has a screenshot, which need not be the first step. Without an
  // address the card has no picture at all.
  const cover = articleAssetUrl(segments.find((step) => step.screenshotUrl)?.screenshotUrl);
  return (
    <button
      type="button"
      onClick={onOpen}
      className="group overflow-hidden rounded-panel bg-control text-left transition-colors hover:bg-control-hover"
    >
      {cover && (
        <WebPicture
          address={cover}
          loading="lazy"
          className="h-36 w-full object-cover object-top"
        />
      )}
      <span className="block p-3">
        <span className="line-clamp-2 text-base font-semibold">
          {title || t('cloud.article.untitled')}
        </span>
        <span className="mt-0.5 block text-sm text-muted">
          {t('cloud.article.openHint', { count: segments.length })}
        </span>
      </span>
    </button>
  );
}

/** Which text tells what the service does. */
const busyTexts = {
  saving: 'cloud.article.saving',
  generating: 'cloud.article.patience',
  exporting: 'cloud.article.downloading',
  chatting: 'cloud.article.asking',
  translating: 'cloud.article.translating',
} as const;

function Waiting({ desk }: { desk: ArticleDesk }) {
  const { t } = useI18n();
  const busy = useStore(desk.state, (state) => state.busy);
  // `loading` has no text in `busyTexts`, as `ArticleOfSession` shows its own hint for it. This
  // check also narrows `busy` to the keys of that table.
  if (busy === null || busy === 'loading') return null;
  return <CloudPanelWaiting text={t(busyTexts[busy])} onCancel={desk.stopWaiting} />;
}

function GenerateArticle({ desk }: { desk: ArticleDesk }) {
  const { t } = useI18n();
  const busy = useStore(desk.state, (state) => state.busy);
  const isGenerating = busy === 'generating';
  return (
    <>
      <p className="text-base text-pretty text-muted">{t('cloud.article.introduction')}</p>
      <Button
        variant="primary"
        icon={<SparkleIcon size={16} weight="fill" />}
        busy={isGenerating}
        disabled={busy !== null}
        onClick={() => void desk.generate()}
      >
        {isGenerating ? t('cloud.article.generating') : t('cloud.article.generate')}
      </Button>
      <Waiting desk={desk} />
    </>
  );
}

function LoadAgain({ desk, text }: { desk: ArticleDesk; text: string }) {
  const { t } = useI18n();
  return (
    <CloudPanelNotice kind="error" text={text}>
      <Button size="sm" onClick={() => void desk.load()}>
        {t('cloud.script.tryAgain')}
      </Button>
    </CloudPanelNotice>
  );
}

function ArticleOfSession({ sessionId }: { sessionId: string }) {
  const { t } = useI18n();
  const account = useCloudAccount();
  // The initialiser runs on the first render only, so the desk stays the same for the life of this
  // component, even if `sessionId` or `account` were to change.
  const [desk] = useState(() => takeArticleDesk(sessionId, { account, notify: toast }));
  const [isOpen, setOpen] = useState(false);
  // Kept here so that the panel and the viewer share one choice of format.
  const [format, setFormat] = useState<ArticleDownloadFormat>('pdf');
  const { article, busy, loadError } = useStore(desk.state);
  // `open` returns the function that leaves the desk, and React calls it as the effect's cleanup
  // when the component goes away.
  useEffect(() => desk.open(), [desk]);

  if (!article) {
    if (busy === 'loading') return <CloudPanelHint>{t('cloud.article.loading')}</CloudPanelHint>;
    // There may be one, and a new one would cost credits and take its place.
    if (loadError !== null) return <LoadAgain desk={desk} text={loadError} />;
    // Also shown while the first article is being written: `article` is still null then and `busy`
    // is `generating`, so the button turns busy and the waiting text appears below it.
    return <GenerateArticle desk={desk} />;
  }
  // The element is used twice, in the panel and in the viewer. React makes an instance for each
  // place, and they agree because format and desk come from here.
  const download = <ArticleDownloadControls desk={desk} format={format} onFormat={setFormat} />;
  return (
    <>
      <ArticleCard article={article} onOpen={() => setOpen(true)} />
      <Button
        variant="primary"
        icon={<BookOpenTextIcon size={16} weight="fill" />}
        onClick={() => setOpen(true)}
      >
        {t('cloud.article.open')}
      </Button>
      <Waiting desk={desk} />
      <CloudPanelSection label={t('cloud.article.download')}>
        {download}
        <CloudPanelHint>{t('cloud.article.downloadHint')}</CloudPanelHint>
      </CloudPanelSection>
      <AskForm desk={desk} />
      <CloudPanelSection label={t('cloud.translation.title')}>
        <TranslationPicker
          label={t('cloud.article.language')}
          isBusy={busy !== null}
          isTranslating={busy === 'translating'}
          onTranslate={(language) => void desk.translate(language)}
        />
      </CloudPanelSection>
      <ArticleViewer
        desk={desk}
        article={article}
        isOpen={isOpen}
        onClose={() => setOpen(false)}
        downloadControls={download}
      />
    </>
  );
}

function ScriptFirst() {
  const { t } = useI18n();
  // Read once with `getState`, without subscribing, because only the action is needed and not a
  // value that changes.
  const { setActiveEffectSection } = useEditorStores().ui.getState();
  return (
    <>
      <p className="text-base text-pretty text-muted">{t('cloud.article.scriptFirst')}</p>
      <Button onClick={() => setActiveEffectSection('voiceover')}>
        {t('cloud.article.goToScript')}
      </Button>
    </>
  );
}

/** A step-by-step article with pictures, written from the script. */
export function ArticlePanel() {
  const { t } = useI18n();
  const isKnown = useCloudAccountState((state) => state.isKnown);
  const isSignedIn = useCloudAccountState((state) => state.account.signedIn);
  const sessionId = useVoiceoverState((state) => state.link?.sessionId);

  function renderContent() {
    // Until the account is known, nothing is shown; otherwise a signed-in user could see the
    // sign-in prompt flash by.
    if (!isKnown) return null;
    if (!isSignedIn) return <SignInPrompt reason={t('cloud.article.signInReason')} />;
    if (!sessionId) return <ScriptFirst />;
    // The key makes a new component for another session. Without it, the desk in `useState` would
    // still be that of the session before, and so would the format and the open viewer.
    return <ArticleOfSession key={sessionId} sessionId={sessionId} />;
  }
  return (
    <CloudPanelShell title={t('settings.sections.article')}>{renderContent()}</CloudPanelShell>
  );
}
