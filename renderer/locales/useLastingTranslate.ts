import { useCallback, useLayoutEffect, useRef } from 'react';
import { type Translate, useI18n } from './i18n';

/** For what outlives a change of the language: it always speaks the latest one. */
export function useLastingTranslate(): Translate {
  const { t } = useI18n();
  const latest = useRef(t);
  useLayoutEffect(() => {
    latest.current = t;
  }, [t]);
  return useCallback<Translate>((...message) => latest.current(...message), []);
}
