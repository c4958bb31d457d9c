import { type ComponentType, lazy, Suspense, useEffect, useLayoutEffect, useState } from 'react';
import { findBridge } from '../bridge/page';
import { useI18n } from './locales/i18n';
import { SplashCard } from './SplashCard';
import { followThemePreference } from './ui/themePreference';

interface WindowKind {
  Page: ComponentType;
  /**
   * Only what the page draws is to be seen of the window. Where the system can't blend windows, the
   * desktop layer cuts it to the elements with the attribute `data-window-shape`, and one with
   * `data-window-drag` moves it.
   */
  transparent?: boolean;
}

/** Each kind is loaded when it is drawn, so that a window loads no other window's code. */
const windowKinds = new Map<string, WindowKind>(
  Object.entries({
    'hud-overlay': { Page: lazy(() => import('./HudWindow/HudWindow')), transparent: true },
    'source-selector': {
      Page: lazy(() => import('./SourceSelector/SourceSelectorWindow')),
      transparent: true,
    },
    countdown: {
      Page: lazy(() => import('./CountdownOverlay/CountdownOverlay')),
      transparent: true,
    },
    'update-toast': {
      Page: lazy(() => import('./UpdateToastWindow/UpdateToastWindow')),
      transparent: true,
    },
    editor: { Page: lazy(() => import('./EditorWindow/EditorWindow')) },
    home: { Page: lazy(() => import('./HomeWindow/HomeWindow')) },
  }),
);

function prepareDocument(windowType: string): void {
  const root = document.documentElement;
  const surfaces = [root, document.body, document.getElementById('root')].filter((e) => e !== null);
  root.dataset.windowType = windowType;
  for (const surface of surfaces) {
    if (windowKinds.get(windowType)?.transparent) surface.style.background = 'transparent';
    if (windowType === 'hud-overlay') surface.classList.add('hud-overlay-window');
    if (windowType === 'update-toast') surface.style.overflow = 'visible';
  }
  if (windowType === 'hud-overlay') findBridge().hudOverlaySetIgnoreMouse?.(true);
}

/** Decides from the page's address which window this is, and shows it. */
export function AppRoot() {
  const [windowType] = useState(
    () => new URLSearchParams(window.location.search).get('windowType') ?? '',
  );
  const { t } = useI18n();
  const kind = windowKinds.get(windowType);

  useLayoutEffect(() => {
    prepareDocument(windowType);
    if (windowType !== 'home') return followThemePreference();
    document.documentElement.classList.add('dark');
  }, [windowType]);

  const title =
    windowType === 'editor' ? t('app.editorTitle', 'Quillary Editor') : t('app.name', 'Quillary');
  useEffect(() => {
    document.title = title;
  }, [title]);

  if (!kind) return <SplashCard />;
  return (
    <Suspense fallback={null}>
      <kind.Page />
    </Suspense>
  );
}
