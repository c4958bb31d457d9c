/*
 * Lets the user pick a file format and download the article in it through the desk. The chosen
 * format is held by the caller, while the work in progress is read from the desk's store, so the
 * controls look the same wherever they are shown for one desk.
 */
import { useStore } from 'zustand';
import {
  ARTICLE_DOWNLOAD_FORMATS,
  type ArticleDownloadFormat,
} from '../../../bridge/records/cloudDocuments';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Select } from '../../ui/Select';
import type { ArticleDesk } from './createArticleDesk';

export function ArticleDownloadControls({
  desk,
  format,
  onFormat,
}: {
  desk: ArticleDesk;
  format: ArticleDownloadFormat;
  onFormat(format: ArticleDownloadFormat): void;
}) {
  const { t } = useI18n();
  const busy = useStore(desk.state, (state) => state.busy);
  // Only an export turns the button into a busy one; other work, such as a translation, merely
  // disables it.
  const isDownloading = busy === 'exporting';
  return (
    <div className="flex gap-2">
      <Select
        label={t('cloud.article.format')}
        value={format}
        options={ARTICLE_DOWNLOAD_FORMATS.map((value) => ({
          value,
          label: t(`cloud.article.formats.${value}`),
        }))}
        onChange={onFormat}
        className="w-[150px]"
      />
      <Button
        busy={isDownloading}
        disabled={busy !== null}
        onClick={() => void desk.download(format)}
        className="grow"
      >
        {isDownloading ? t('cloud.article.downloading') : t('cloud.article.download')}
      </Button>
    </div>
  );
}
