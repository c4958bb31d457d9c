import { useEffect, useState } from 'react';

/** What an element can show of a reference; undefined until that is known. */
export function useResolvedUrl(
  reference: string,
  resolve: (reference: string) => Promise<string>,
): string | undefined {
  const [resolved, setResolved] = useState<string>();
  useEffect(() => {
    let isCurrent = true;
    resolve(reference).then(
      (url) => isCurrent && setResolved(url),
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [reference, resolve]);
  return resolved;
}
