import { useEffect, useState } from 'react';
import { useI18n } from '../../locales/i18n';

const TIP_MS = 6000;

const TIPS = ['editor.exportTips.autoZooms', 'editor.exportTips.cursorAppearance'] as const;

/** Something to read while an export runs; null while none does. */
export function useExportTips(isActive: boolean): string | null {
  const { t } = useI18n();
  const [index, setIndex] = useState(0);
  useEffect(() => {
    if (!isActive) return;
    const timer = setInterval(() => setIndex((shown) => (shown + 1) % TIPS.length), TIP_MS);
    return () => clearInterval(timer);
  }, [isActive]);
  return isActive ? t(TIPS[index]!) : null;
}
