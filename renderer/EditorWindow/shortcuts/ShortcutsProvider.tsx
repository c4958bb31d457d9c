import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useState,
} from 'react';
import { findBridge } from '../../../bridge/page';
import { detectPlatform } from './detectPlatform';
import { mergeStoredShortcuts } from './shortcutKeys';
import { defaultShortcuts, type ShortcutMap } from './shortcutTables';

interface ShortcutsContextValue {
  shortcuts: ShortcutMap;
  isMac: boolean;
  /** Changes the keys of this window at once, and only there. */
  setShortcuts(shortcuts: ShortcutMap): void;
  /** Keeps them for the next start; fails when that isn't possible. */
  persistShortcuts(shortcuts?: ShortcutMap): Promise<void>;
  isConfigOpen: boolean;
  openConfig(): void;
  closeConfig(): void;
}

const ShortcutsContext = createContext<ShortcutsContextValue | null>(null);

async function persist(shortcuts: ShortcutMap) {
  const reply = await findBridge().saveShortcuts?.(shortcuts);
  if (!reply?.success) throw new Error(reply?.error || 'The shortcuts could not be saved');
}

/** The keys that the user has chosen, for every part of the window. */
export function ShortcutsProvider({ children }: { children: ReactNode }) {
  const [shortcuts, setShortcuts] = useState(defaultShortcuts);
  const [isMac, setIsMac] = useState(false);
  const [isConfigOpen, setIsConfigOpen] = useState(false);

  useEffect(() => {
    void detectPlatform().then((platform) => setIsMac(platform === 'darwin'));
    const load = async () => findBridge().getShortcuts?.();
    load().then(
      (stored) => setShortcuts(mergeStoredShortcuts(stored)),
      () => {
        // When the stored keys can't be read, the default ones stay.
      },
    );
  }, []);

  const persistShortcuts = useCallback(
    (chosen: ShortcutMap = shortcuts) => persist(chosen),
    [shortcuts],
  );
  const value = useMemo<ShortcutsContextValue>(
    () => ({
      shortcuts,
      isMac,
      setShortcuts,
      persistShortcuts,
      isConfigOpen,
      openConfig: () => setIsConfigOpen(true),
      closeConfig: () => setIsConfigOpen(false),
    }),
    [shortcuts, isMac, persistShortcuts, isConfigOpen],
  );
  return <ShortcutsContext value={value}>{children}</ShortcutsContext>;
}

export function useShortcuts(): ShortcutsContextValue {
  const value = useContext(ShortcutsContext);
  if (!value) throw new Error('useShortcuts must be used within <ShortcutsProvider>');
  return value;
}
