import { useEffect, useState } from 'react';

/**
 * Whether the letters of captions and annotations are there. Text that is measured or drawn before
 * keeps the shape of another typeface.
 */
export function useVideoFont(): boolean {
  const [isLoaded, setIsLoaded] = useState(false);
  useEffect(() => {
    const faces = [...document.fonts].filter(({ family }) => family.includes('Hanken Grotesk'));
    void Promise.allSettled(faces.map((face) => face.load())).then(() => setIsLoaded(true));
  }, []);
  return isLoaded;
}
