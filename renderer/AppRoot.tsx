import { type ComponentType, useEffect, useLayoutEffect, useState } from 'react';
import { findBridge } from '../bridge/page';
import { useI18n } from './locales/i18n';
import { SplashCard } from './SplashCard';
import { followThemePreference } from './ui/themePreference';

interface WindowKind {
  load(): Promise<{ default: ComponentType }>;
  /**
   * Only what the page draws is to be seen of the window. Where the system can't blend windows, the
   * desktop layer cuts it to the elements with the attribute `data-window-shape`, and one with
   * `data-window-drag` moves it.
   */
  transparent?: boolean;
  /** Stays dark, as `index.html` has made it. */
  isAlwaysDark?: boolean;
}

/** Each kind is loaded when it is opened, so that a window loads no other window's code. */
const windowKinds = new Map<string, WindowKind>(
  Object.entries({
    'hud-overlay': { load: () => import('./HudWindow/HudWindow'), transparent: true },
    'source-selector': {
      load: () => import('./SourceSelector/SourceSelectorWindow'),
      transparent: true,
    },
    countdown: {
      load: () => import('./CountdownOverlay/CountdownOverlay'),
      transparent: true,
    },
    'update-toast': {
      load: () => import('./UpdateToastWindow/UpdateToastWindow'),
      transparent: true,
    },
    editor: { load: () => import('./EditorWindow/EditorWindowRoot') },
    home: { load: () => import('./HomeWindow/HomeWindow'), isAlwaysDark: true },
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

/**
 * The page of the kind, or nothing until it is loaded. Not by way of Suspense, which holds back for
 * 300 ms what comes after its fallback.
 */
function useWindowPage(kind: WindowKind | undefined): ComponentType | null {
  // While this page is still being built up.
  const [loading] = useState(() => kind?.load());
  const [Page, setPage] = useState<ComponentType | null>(null);
  useEffect(() => {
    void loading?.then((module) => setPage(() => module.default));
  }, [loading]);
  return Page;
}

/** Decides from the page's address which window this is, and shows it. */
export function AppRoot() {
  const [windowType] = useState(
    () => new URLSearchParams(window.location.search).get('windowType') ?? '',
  );
  const { t } = useI18n();
  const kind = windowKinds.get(windowType);
  const Page = useWindowPage(kind);

  useLayoutEffect(() => {
    prepareDocument(windowType);
    if (!kind?.isAlwaysDark) return followThemePreference();
  }, [windowType, kind]);

  const title = windowType === 'editor' ? t('common.app.editorTitle') : t('common.app.name');
  useEffect(() => {
    document.title = title;
  }, [title]);

  if (!kind) return <SplashCard />;
  return Page && <Page />;
}
