import { readColor } from './readColor';

/** Tells the colour that the page lies on, before the page is first painted and whenever it changes. */
export function reportGround(report: (color: string) => void): void {
  let lastReport = '';
  const check = () => {
    const color = readColor(getComputedStyle(document.body).backgroundColor, 'white');
    if (color !== lastReport) report(color);
    lastReport = color;
  };
  addEventListener('DOMContentLoaded', () => {
    check();
    // A class of the whole document switches between light and dark.
    new MutationObserver(check).observe(document.documentElement, { attributeFilter: ['class'] });
  });
}
