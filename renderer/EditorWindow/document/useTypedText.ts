import { useEffect, useEffectEvent } from 'react';

/**
 * For a field whose text reaches the document only when it is left: tells whether there is any. Until
 * then that text counts as unsaved.
 */
export function useTypedText(
  isTyped: boolean,
  onChange: ((isTyped: boolean) => void) | undefined,
): void {
  const report = useEffectEvent((isUnsaved: boolean) => onChange?.(isUnsaved));
  useEffect(() => {
    if (!isTyped) return;
    report(true);
    return () => report(false);
  }, [isTyped]);
}
