/*
 * Builds the list of screens and windows that a user can choose to record. The platform is asked
 * once for the wanted kinds, and its answer is split by the prefix of the ids. Screens are led by
 * the displays, which merely borrow an id and a picture from a matching source, so a refusal
 * doesn't empty the list. Windows come from the macOS listing when it has entries, otherwise from
 * the platform, and lose our own on the way. A desktop that does the asking itself skips all this
 * and gets one entry for each wanted kind.
 */
import type { CaptureSource, CaptureSourceQuery } from '../../bridge/records/recording';
import type { Display, ScreenSource, Shell } from '../../shell';
import { isDevelopmentMode } from '../ground/directories';
import { normalizeWindowName } from '../recording/captureTarget';
import { listMacWindows } from '../recording/helpers/platforms/macWindows';
import { say } from '../texts/say';

const productName = 'Quillary';

type WindowSource = ScreenSource & Pick<CaptureSource, 'appName' | 'bundleId'>;

/** The platform's source of each display, by its id or, where it tells none, by its place. */
function pairWithDisplays(
  displays: Display[],
  sources: ScreenSource[],
): [Display, ScreenSource | undefined][] {
  // Left to right, then top to bottom; the id settles ties so that the numbering doesn't waver.
  // Display 7 at x 0 and display 3 at x -1920 come out as 3, 7. The copy leaves the caller's array
  // in its order.
  const ordered = displays.toSorted(
    (a, b) => a.bounds.x - b.bounds.x || a.bounds.y - b.bounds.y || a.id - b.id,
  );
  // The place counts only when there are as many sources as displays. With one nameless source for
  // two displays nobody could say whose it is, so both go without.
  return ordered.map((display, index) => [
    display,
    sources.find(({ displayId }) => displayId === String(display.id)) ??
      (sources.length === displays.length ? sources[index] : undefined),
  ]);
}

function listScreens(
  { screens }: Pick<Shell, 'screens'>,
  sources: ScreenSource[],
): CaptureSource[] {
  const primaryId = screens.primary().id;
  return pairWithDisplays(screens.all(), sources).map(([display, source], index) => {
    const name = say(
      display.id === primaryId ? 'Screen {{number}} (Primary)' : 'Screen {{number}}',
      { number: `${index + 1}` },
    );
    // A display without a source still needs an id of its own, such as "screen:fallback:3". It
    // keeps the "screen:" prefix.
    return {
      id: source?.id ?? `screen:fallback:${display.id}`,
      name,
      originalName: source?.name ?? name,
      display_id: String(display.id),
      thumbnail: source?.thumbnail ?? null,
      appIcon: null,
      sourceType: 'screen',
    };
  });
}

/** Our own windows aren't offered; developers may record them. */
function isOwnWindow({ app, env, windows }: Pick<Shell, 'app' | 'env' | 'windows'>) {
  const ownNames = [app.name, productName, ...windows.all().map((window) => window.getTitle())];
  // Empty names are dropped, or a single untitled window of ours would exclude every nameless
  // window of other programs.
  const excluded = new Set(ownNames.map(normalizeWindowName).filter((name) => name !== ''));
  const isForDevelopers = isDevelopmentMode(env);
  return ({ name }: ScreenSource) => {
    const normalized = normalizeWindowName(name);
    // This comes before the comparison because a development window's title is also among the
    // excluded names.
    if (isForDevelopers && normalized.includes(productName.toLowerCase())) return false;
    // Whole names are compared, so a browser page that merely mentions the product stays in the
    // list.
    return excluded.has(normalized);
  };
}

async function askPlatform(
  { capture }: Pick<Shell, 'capture'>,
  { types, thumbnailSize, fetchWindowIcons }: CaptureSourceQuery,
): Promise<ScreenSource[]> {
  // No `types` means both kinds, while an empty list means none and spares the platform the
  // question.
  const wanted = (['screen', 'window'] as const).filter((type) => types?.includes(type) ?? true);
  if (wanted.length === 0) return [];
  try {
    return await capture.listSources({ types: wanted, thumbnailSize, appIcons: fetchWindowIcons });
  } catch (error) {
    console.warn(
      '[sources] Listing the sources failed; the permission to record the screen may be missing:',
      error,
    );
    // An empty list, not an error, lets the caller go on and offer the displays by themselves.
    return [];
  }
}

/** macOS tells of a window's application only to a program of its own. */
async function listMacSources(shell: Shell, sources: ScreenSource[]): Promise<WindowSource[]> {
  const ownName = normalizeWindowName(shell.app.name);
  const entries = await listMacWindows(shell);
  return entries
    .filter(
      ({ appName }) =>
        isDevelopmentMode(shell.env) || normalizeWindowName(appName ?? '') !== ownName,
    )
    .map(({ id, name, appName, windowTitle = name, bundleId, display_id, appIcon }) => {
      // The platform's source with the same id fills in the picture, and also the display and icon
      // where the entry has none.
      const source = sources.find((each) => each.id === id);
      return {
        id,
        name: windowTitle,
        displayId: display_id ?? source?.displayId ?? '',
        thumbnail: source?.thumbnail ?? null,
        appIcon: appIcon ?? source?.appIcon ?? null,
        appName,
        bundleId,
      };
    });
}

/** Where the desktop asks which one, there is only the kind to choose. */
const listPortalSources = () =>
  (['screen', 'window'] as const).map((sourceType) => ({
    id: `${sourceType}:linux-portal`,
    name: say(sourceType === 'screen' ? 'Screen' : 'Window'),
    display_id: '',
    thumbnail: null,
    appIcon: null,
    sourceType,
  }));

/** Screens first, then windows. Displays are listed even when the platform refuses its sources. */
export async function listCaptureSources(
  shell: Shell,
  query: CaptureSourceQuery,
): Promise<CaptureSource[]> {
  if (shell.capture.asksUser) {
    return listPortalSources().filter(
      ({ sourceType }) => query.types?.includes(sourceType) ?? true,
    );
  }
  const sources = await askPlatform(shell, query);
  const isOwn = isOwnWindow(shell);
  const wantsScreens = query.types?.includes('screen') ?? true;
  const screens = wantsScreens
    ? listScreens(
        shell,
        sources.filter(({ id }) => id.startsWith('screen:')),
      )
    : [];
  const wantsWindows = query.types?.includes('window') ?? true;
  const macSources = wantsWindows ? await listMacSources(shell, sources) : [];
  // One listing or the other is used, never a mixture, so no window appears twice. The prefix
  // matters for the platform's list, which may hold screens as well.
  const windows = (macSources.length > 0 ? macSources : sources)
    .filter((source) => source.id.startsWith('window:') && !isOwn(source))
    .map(({ id, name, displayId, thumbnail, appIcon, appName, bundleId }: WindowSource) => ({
      id,
      name,
      originalName: name,
      display_id: displayId,
      thumbnail,
      appIcon: query.fetchWindowIcons ? appIcon : null,
      sourceType: 'window' as const,
      ...(appName && { appName }),
      ...(bundleId && { bundleId }),
      // Said to be one, a title isn't taken apart: only macOS puts the application before it.
      windowTitle: name,
    }));
  return [...screens, ...windows];
}
