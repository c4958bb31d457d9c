/** A bright arc that runs once round the window's edge, then fades. */
export function highlightPage({ isFlush }: { isFlush: boolean }): string {
  const blue = '37 99 235';
  const light = '117 166 255';
  const glow = isFlush
    ? 'inset: 0; border-width: 3px; border-radius: 0;'
    : 'inset: -4px; border-width: 6px; border-radius: 14px;';
  return `<!doctype html>
<title></title>
<style>
  @property --turn { syntax: '<angle>'; initial-value: 0deg; inherits: false; }
  html, body { margin: 0; height: 100%; overflow: hidden; background: transparent; }
  .ring {
    position: fixed; box-sizing: border-box; border-style: solid; border-color: transparent;
    mask: conic-gradient(#000 0 0) padding-box exclude, conic-gradient(#000 0 0) border-box;
    animation: turn 1.2s linear forwards, fade 1.6s ease-out forwards;
  }
  .glow {
    ${glow} filter: blur(8px);
    background: conic-gradient(from var(--turn), transparent 65%, rgb(${blue} / 30%) 78%,
      rgb(${light} / 50%) 85%, rgb(${blue} / 30%) 92%, transparent) border-box;
  }
  .edge {
    inset: 0; border-width: 3px; border-radius: ${isFlush ? 0 : 10}px;
    background: conic-gradient(from var(--turn), transparent 60%, rgb(${blue} / 15%) 70%,
      rgb(${blue} / 90%) 80%, rgb(${light}) 85%, rgb(${blue} / 90%) 90%, rgb(${blue} / 15%) 95%,
      transparent) border-box;
  }
  @keyframes turn { to { --turn: 360deg; } }
  @keyframes fade { 0%, 60% { opacity: 1; } to { opacity: 0; } }
</style>
<div class="ring glow"></div>
<div class="ring edge"></div>`;
}
