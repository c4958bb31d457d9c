import sharp from 'sharp';

/** The mark: a calligraphic ring, open where a quill crosses it, which together read as a Q. */

type Point = [number, number];

const toPath = (points: Point[]) =>
  `M${points.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join('L')}Z`;

/** A square whose corners bend without the visible seam of a circular arc. */
function squircle(centre: number, radius: number): string {
  const bend = (value: number) => Math.sign(value) * Math.abs(value) ** 0.4;
  return toPath(
    Array.from({ length: 360 }, (_, step): Point => {
      const angle = (step / 180) * Math.PI;
      return [centre + radius * bend(Math.cos(angle)), centre + radius * bend(Math.sin(angle))];
    }),
  );
}

/** A ring drawn as with a broad nib: thin where the pen touches and leaves the paper. */
function penRing([cx, cy]: Point, radius: number, thickness: number): string {
  const start = 54;
  const sweep = 328;
  const outer: Point[] = [];
  const inner: Point[] = [];
  for (let step = 0; step <= 240; step++) {
    const along = step / 240;
    const angle = ((start + sweep * along) / 180) * Math.PI;
    const half = (thickness * (0.05 + 0.95 * Math.sin(Math.PI * along) ** 0.72)) / 2;
    outer.push([cx + (radius + half) * Math.cos(angle), cy + (radius + half) * Math.sin(angle)]);
    inner.push([cx + (radius - half) * Math.cos(angle), cy + (radius - half) * Math.sin(angle)]);
  }
  return toPath([...outer, ...inner.reverse()]);
}

interface IconDetail {
  /** Half the width of the tile, of 512. */
  tile: number;
  /** Enlarges the mark, so that it keeps its weight on a few pixels. */
  markScale: number;
  ringThickness: number;
  shadow: boolean;
}

function drawIcon({ tile, markScale, ringThickness, shadow }: IconDetail): string {
  const tilePath = squircle(512, tile);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="1024" height="1024" viewBox="0 0 1024 1024">
  <defs>
    <linearGradient id="tile" x1="0.1" y1="0" x2="0.9" y2="1">
      <stop offset="0" stop-color="#4a5fe0"/>
      <stop offset="0.5" stop-color="#242c8c"/>
      <stop offset="1" stop-color="#0f1242"/>
    </linearGradient>
    <radialGradient id="light" cx="0.28" cy="0.04" r="0.85">
      <stop offset="0" stop-color="#9cc0ff" stop-opacity="0.6"/>
      <stop offset="1" stop-color="#9cc0ff" stop-opacity="0"/>
    </radialGradient>
    <linearGradient id="edge" x1="0" y1="0" x2="0" y2="1">
      <stop offset="0" stop-color="#fff" stop-opacity="0.5"/>
      <stop offset="0.4" stop-color="#fff" stop-opacity="0.04"/>
      <stop offset="1" stop-color="#fff" stop-opacity="0.1"/>
    </linearGradient>
    <linearGradient id="ring" x1="0.2" y1="0" x2="0.6" y2="1">
      <stop offset="0" stop-color="#ffffff"/>
      <stop offset="1" stop-color="#c3d1ff"/>
    </linearGradient>
    <linearGradient id="vane" gradientUnits="userSpaceOnUse" x1="540" y1="530" x2="850" y2="850">
      <stop offset="0" stop-color="#ffdc9a"/>
      <stop offset="0.45" stop-color="#ff9a62"/>
      <stop offset="1" stop-color="#f4487c"/>
    </linearGradient>
    <filter id="drop" x="-20%" y="-20%" width="140%" height="150%">
      <feDropShadow dx="0" dy="14" stdDeviation="14" flood-color="#05061f" flood-opacity="0.38"/>
    </filter>
  </defs>
  <g ${shadow ? 'filter="url(#drop)"' : ''}>
    <path d="${tilePath}" fill="url(#tile)"/>
  </g>
  <path d="${tilePath}" fill="url(#light)"/>
  ${shadow ? `<path d="${squircle(512, tile - 3)}" fill="none" stroke="url(#edge)" stroke-width="6"/>` : ''}
  <g transform="translate(512 512) scale(${markScale}) translate(-530 -527)">
    <path d="${penRing([505, 495], 248, ringThickness)}" fill="url(#ring)"/>
    <path d="M528 524C668 552 806 676 866 878C694 826 562 690 528 524Z" fill="url(#vane)"/>
    <path d="M528 524C562 690 694 826 866 878C740 790 618 664 528 524Z" fill="#a81f5b" fill-opacity="0.34"/>
  </g>
</svg>`;
}

export function drawAppIcon(size: number, platform: 'linux' | 'darwin'): Promise<Buffer> {
  // macOS draws every icon on a grid that leaves a tenth of the picture free for the shadow.
  const tile = platform === 'darwin' ? 412 : 488;
  const room = tile / 488;
  const detail: IconDetail =
    size <= 24
      ? { tile: 512, markScale: 1.22, ringThickness: 176, shadow: false }
      : size <= 48
        ? { tile: tile * 1.02, markScale: 1.1 * room, ringThickness: 166, shadow: false }
        : { tile, markScale: 0.98 * room, ringThickness: 154, shadow: true };
  return sharp(Buffer.from(drawIcon(detail)))
    .resize(size, size, { kernel: 'lanczos3' })
    .png({ compressionLevel: 9 })
    .toBuffer();
}

/** Shown in the tray while a recording runs; it has to stand out on light and dark panels. */
export function drawRecordingIcon(size: number): Promise<Buffer> {
  return sharp(
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" viewBox="0 0 512 512">
  <defs><radialGradient id="lamp" cx="0.36" cy="0.28" r="0.8">
    <stop offset="0" stop-color="#ff7a6e"/><stop offset="1" stop-color="#e5202e"/>
  </radialGradient></defs>
  <circle cx="256" cy="256" r="236" fill="#ffffff"/>
  <circle cx="256" cy="256" r="236" fill="none" stroke="#1b1e3c" stroke-opacity="0.22" stroke-width="14"/>
  <circle cx="256" cy="256" r="158" fill="url(#lamp)"/>
</svg>`),
  )
    .resize(size, size, { kernel: 'lanczos3' })
    .png({ compressionLevel: 9 })
    .toBuffer();
}
