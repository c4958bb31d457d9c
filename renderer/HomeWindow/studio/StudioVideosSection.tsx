/*
 * Lists the user's website videos with a search field and pages. The hook supplies the whole list,
 * the latest error and a way to reload; the section keeps only the query and the wanted page, and
 * works out the visible part anew on each render by searching first and paging afterwards. Rows
 * open their recording through the bridge, and the pager reports the page to show back to the
 * section.
 */
import {
  ArrowSquareOutIcon,
  CaretLeftIcon,
  CaretRightIcon,
  VideoIcon,
  WarningIcon,
} from '@phosphor-icons/react';
import { type ReactNode, useState } from 'react';
import { getBridge } from '../../../bridge/page';
import type { CloudError, StudioProject } from '../../../bridge/records/cloud';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { classNames } from '../../ui/classNames';
import { IconButton } from '../../ui/IconButton';
import { Spinner } from '../../ui/Spinner';
import { TextField } from '../../ui/TextField';
import { formatRelativeTime } from '../formatRelativeTime';
import { type StudioPage, searchStudioVideos, takeStudioPage } from './studioPages';
import { useStudioVideos } from './useStudioVideos';

/**
 * The dashed frame that the loading, failure, empty and no-match texts have in common.
 */
function Note({ children }: { children: ReactNode }) {
  return (
    <p className="flex items-center gap-3 rounded-panel border border-dashed border-line-strong px-5 py-6 text-base text-muted">
      {children}
    </p>
  );
}

function StudioVideoRow({ video }: { video: StudioProject }) {
  const i18n = useI18n();
  const { name, sessionId, createdAt, updatedAt } = video;
  // Without a sessionId there is nothing to open, so the row is disabled and faded and its hint
  // tells why. The check in onClick also narrows the type for the bridge call.
  const hint = sessionId ? 'home.studio.openVideo' : 'home.studio.noRecording';
  return (
    <li>
      <button
        type="button"
        title={i18n.t(hint)}
        disabled={!sessionId}
        onClick={() => sessionId && void getBridge().quillary.openStudioRecording(sessionId)}
        className={classNames(
          'group flex h-11 w-full items-center gap-3 px-4 text-left text-base transition-colors hover:not-disabled:bg-control-hover',
          !sessionId && 'opacity-50',
        )}
      >
        <VideoIcon size={18} className="shrink-0 text-faint" />
        <span className="min-w-0 grow truncate">{name}</span>
        <ArrowSquareOutIcon
          size={14}
          className="shrink-0 text-faint opacity-0 transition-opacity group-hover:group-enabled:opacity-100"
        />
        <span className="w-32 shrink-0 text-sm text-muted">
          {formatRelativeTime(createdAt ?? updatedAt, i18n)}
        </span>
      </button>
    </li>
  );
}

/**
 * The headings are a hidden paragraph for the eye only, not table headers. Their w-32 matches the
 * date column of the rows, so change both together.
 */
function VideoTable({ videos }: Pick<StudioPage, 'videos'>) {
  const { t } = useI18n();
  return (
    <div className="overflow-hidden rounded-panel bg-panel shadow-[inset_0_0_0_1px_var(--line)]">
      <p
        aria-hidden
        className="flex justify-between border-b border-line px-4 py-2 text-sm font-medium text-faint"
      >
        <span>{t('home.studio.video')}</span>
        <span className="w-32">{t('home.studio.created')}</span>
      </p>
      <ul className="divide-y divide-line">
        {videos.map((video) => (
          <StudioVideoRow key={video.id} video={video} />
        ))}
      </ul>
    </div>
  );
}

/**
 * Counts from the page that is really shown, not the one asked for: if page 5 was wanted and only
 * 3 exist, back leads to 2. The disabled ends keep the steps between 1 and pageCount.
 */
function Pager({ shown, onPage }: { shown: StudioPage; onPage(page: number): void }) {
  const { t } = useI18n();
  const { page, pageCount, first, last, total } = shown;
  return (
    <nav className="mt-3 flex items-center gap-2 text-sm text-muted tabular-nums">
      <span className="grow">{t('home.studio.range', { first, last, total })}</span>
      <IconButton
        label={t('home.studio.previousPage')}
        icon={<CaretLeftIcon size={16} />}
        disabled={page === 1}
        onClick={() => onPage(page - 1)}
      />
      {t('home.studio.page', { page, pageCount })}
      <IconButton
        label={t('home.studio.nextPage')}
        icon={<CaretRightIcon size={16} />}
        disabled={page === pageCount}
        onClick={() => onPage(page + 1)}
      />
    </nav>
  );
}

function LoadFailure({ error, onRetry }: { error: CloudError; onRetry(): void }) {
  const { t } = useI18n();
  // Being offline gets a translated text of its own. Other errors show the message they came with,
  // and an empty message falls through to the general text.
  const isOffline = error.code === 'NETWORK';
  return (
    <Note>
      <WarningIcon size={20} className="shrink-0 text-warning" />
      <span className="grow">
        {isOffline ? t('home.studio.unreachable') : error.message || t('home.studio.loadFailed')}
      </span>
      <Button size="sm" onClick={onRetry}>
        {t('home.studio.tryAgain')}
      </Button>
    </Note>
  );
}

/** What the user has on the website. */
export function StudioVideosSection() {
  const { t } = useI18n();
  const { videos, error, reload } = useStudioVideos();
  const [query, setQuery] = useState('');
  const [page, setPage] = useState(1);
  const title = t('home.studio.title');
  // The list counts as empty until it is known. The wanted page may lie past the end after a
  // reload with fewer videos; takeStudioPage brings it back into range.
  const shown = takeStudioPage(searchStudioVideos(videos ?? [], query), page);

  function renderBody() {
    // Only a failure without any list takes over the body. Once a list is there, a failed refresh
    // leaves it in place and the header carries the warning.
    if (!videos && error) return <LoadFailure error={error} onRetry={reload} />;
    if (!videos) {
      return (
        <Note>
          <Spinner size={16} />
          {t('home.studio.loading')}
        </Note>
      );
    }
    // This must come before the test for matches, since an empty list has no matches either and
    // would be blamed on the query.
    if (videos.length === 0) {
      return (
        <Note>
          <VideoIcon size={20} className="shrink-0 text-faint" />
          {t('home.studio.empty')}
        </Note>
      );
    }
    if (shown.total === 0) return <Note>{t('home.studio.noMatch', { query })}</Note>;
    return (
      <>
        <VideoTable videos={shown.videos} />
        {shown.pageCount > 1 && <Pager shown={shown} onPage={setPage} />}
      </>
    );
  }
  return (
    <section aria-label={title}>
      <header className="mb-3.5 flex min-h-8 items-center gap-3">
        <h2 className="grow text-lg font-semibold">{title}</h2>
        {videos && error && (
          <span className="text-sm text-warning">{t('home.studio.notRefreshed')}</span>
        )}
        {videos && videos.length > 0 && (
          <TextField
            type="search"
            aria-label={t('home.studio.searchLabel')}
            placeholder={t('home.studio.search')}
            value={query}
            onChange={(text) => {
              setQuery(text);
              // Without this, a search typed on page 3 would open on the third page of its
              // matches, or on the last one if there are fewer.
              setPage(1);
            }}
            className="w-56"
          />
        )}
      </header>
      {renderBody()}
    </section>
  );
}
