import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useState,
} from 'react';

export type LaunchPopoverId = 'sources' | 'mic' | 'webcam' | 'countdown' | 'more' | 'projects';

interface LaunchPopoverCoordinator {
  openId: LaunchPopoverId | null;
  /** Closes any other. */
  requestOpen(id: LaunchPopoverId): void;
  /** Does nothing when another one has taken its place. */
  requestClose(id: LaunchPopoverId): void;
  isOpen(id: LaunchPopoverId): boolean;
}

const CoordinatorContext = createContext<LaunchPopoverCoordinator | null>(null);

export function LaunchPopoverCoordinatorProvider({ children }: { children: ReactNode }) {
  const [openId, setOpenId] = useState<LaunchPopoverId | null>(null);

  useEffect(() => {
    // Some desktops take the focus away for a moment while the window is being clicked; a menu that
    // closed then would be opened again by the same click.
    const closeWithoutFocus = () =>
      setTimeout(() => {
        if (!document.hasFocus()) setOpenId(null);
      }, 50);
    window.addEventListener('blur', closeWithoutFocus);
    return () => window.removeEventListener('blur', closeWithoutFocus);
  }, []);

  const requestClose = useCallback(
    (id: LaunchPopoverId) => setOpenId((current) => (current === id ? null : current)),
    [],
  );
  const coordinator = useMemo(
    () => ({
      openId,
      requestOpen: setOpenId,
      requestClose,
      isOpen: (id: LaunchPopoverId) => openId === id,
    }),
    [openId, requestClose],
  );
  return <CoordinatorContext value={coordinator}>{children}</CoordinatorContext>;
}

export function useLaunchPopoverCoordinator(): LaunchPopoverCoordinator {
  const coordinator = useContext(CoordinatorContext);
  if (!coordinator) {
    throw new Error(
      'useLaunchPopoverCoordinator must be used within LaunchPopoverCoordinatorProvider',
    );
  }
  return coordinator;
}

/** The state of one popover, as its frame wants it. */
export function useLaunchPopover(id: LaunchPopoverId) {
  const { isOpen, requestOpen, requestClose } = useLaunchPopoverCoordinator();
  return {
    open: isOpen(id),
    onOpenChange(open: boolean) {
      if (open) requestOpen(id);
      else requestClose(id);
    },
    close: () => requestClose(id),
  };
}
