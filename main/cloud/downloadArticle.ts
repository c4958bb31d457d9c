import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { awaitedLater } from '../../bridge/awaitedLater';
import type { ArticleDownloadFormat } from '../../bridge/records/cloudDocuments';
import type { Shell, ShellWindow } from '../../shell';
import { addMissingExtension } from '../ground/addMissingExtension';
import { produceInPlace } from '../ground/replaceFile';
import { say } from '../texts/say';
import { requireSessionId } from './checks';
import { toCloudError } from './errors';
import type { CloudServices } from './service/createCloudServices';

const formatNames: Record<ArticleDownloadFormat, () => string> = {
  md: () => 'Markdown',
  html: () => say('Web page'),
  rtf: () => say('Rich text'),
  pdf: () => say('PDF document'),
};

const picturesLimitMs = 30_000;

function articleFileName(title: unknown): string {
  const name = typeof title === 'string' ? title.replace(/[\\/:*?"<>|]+/g, ' ').trim() : '';
  return name.slice(0, 120).trim() || 'Quillary article';
}

/** The page with the address that its relative ones belong to. */
function withBase(page: string, cdnUrl: string): string {
  const base = `<base href="${cdnUrl.replace(/\/+$/, '').replaceAll('"', '')}/">`;
  return /<head(\s[^>]*)?>/i.test(page)
    ? page.replace(/<head(\s[^>]*)?>/i, (head) => head + base)
    : base + page;
}

/** Prints a page from the service. It can't run anything, and leads nowhere. */
async function renderArticlePdf(
  { windows }: Pick<Shell, 'windows'>,
  page: Uint8Array,
  cdnUrl: string,
): Promise<Uint8Array> {
  const window = windows.create({
    bounds: { x: 0, y: 0, width: 1100, height: 1400 },
    bridge: false,
    scripts: false,
  });
  try {
    window.page.setNavigationRules({ allowNavigation: () => false, onWindowRefused: () => {} });
    const loading = window.page.loadInline(withBase(new TextDecoder().decode(page), cdnUrl));
    // A picture that never comes doesn't keep the rest from being printed.
    await Promise.race([awaitedLater(loading), sleep(picturesLimitMs, null, { ref: false })]);
    return await window.page.printToPdf();
  } finally {
    window.destroy();
  }
}

/** The export is paid for by now: when its download breaks off, it is fetched again. */
async function fetchPaidExport(
  { fetchExport }: Pick<CloudServices, 'fetchExport'>,
  url: string,
): Promise<Uint8Array> {
  for (let triesLeft = 2; ; triesLeft -= 1) {
    try {
      return await fetchExport(url);
    } catch (error) {
      if (triesLeft === 0 || toCloudError(error).code === 'VALIDATION') throw error;
      await sleep(1000);
    }
  }
}

/**
 * Asks the user for a place first and then the service. Answers the path, or null when the user
 * cancels.
 */
export async function downloadArticle(
  shell: Pick<Shell, 'app' | 'dialogs' | 'windows'>,
  services: Pick<CloudServices, 'exportArticle' | 'fetchExport'>,
  cdnUrl: string,
  request: { sessionId: string; format: ArticleDownloadFormat; title: unknown; by: ShellWindow },
): Promise<string | null> {
  const { format, title, by } = request;
  if (!Object.hasOwn(formatNames, format)) throw new Error('Invalid format');
  const dialogTitle = say('Save article');
  const chosen = await shell.dialogs.saveFile({
    title: dialogTitle,
    defaultPath: join(shell.app.getFolder('documents'), `${articleFileName(title)}.${format}`),
    filters: [{ name: formatNames[format](), extensions: [format] }],
    parent: by,
  });
  const naming = { title: dialogTitle, extension: `.${format}` };
  const path = chosen && (await addMissingExtension(shell.dialogs, chosen, naming));
  if (!path) return null;
  const sessionId = requireSessionId(request.sessionId);
  await produceInPlace(path, async () => {
    const url = await services.exportArticle(sessionId, format === 'pdf' ? 'html' : format);
    const file = await fetchPaidExport(services, url);
    return format === 'pdf' ? renderArticlePdf(shell, file, cdnUrl) : file;
  });
  return path;
}
