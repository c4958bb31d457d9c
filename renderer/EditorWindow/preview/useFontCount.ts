import { useEffect, useEffectEvent, useState } from 'react';

/**
 * Redraws its component whenever the page has loaded another font. Answers a number that grows each
 * time.
 */
export function useFontCount(onLoaded?: () => void): number {
  const [count, setCount] = useState(0);
  const handleLoaded = useEffectEvent(() => {
    onLoaded?.();
    setCount(count + 1);
  });
  useEffect(() => {
    const listen = () => handleLoaded();
    document.fonts.addEventListener('loadingdone', listen);
    return () => document.fonts.removeEventListener('loadingdone', listen);
  }, []);
  return count;
}
