/** Writes the application icons and the cursor images into `public/`. */
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { drawAppIcon, drawRecordingIcon } from './appIcon';
import { cursorPacks, drawCursor, drawLabelArrow } from './cursorPacks';

/**
 * Resolved from this module's place, so the command works from any working directory.
 */
const publicFolder = fileURLToPath(new URL('../../public/', import.meta.url));

/**
 * `name` may contain folders. They are created first, because writeFile does not do that, and an
 * existing file is replaced.
 */
async function write(name: string, content: Buffer | string) {
  const file = join(publicFolder, name);
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, content);
}

for (const size of [16, 24, 32, 48, 64, 128, 256, 512, 1024]) {
  await write(`app-icons/quillary-${size}.png`, await drawAppIcon(size, 'linux'));
  await write(`app-icons/quillarymac-${size}.png`, await drawAppIcon(size, 'darwin'));
}
await write('rec-button.png', await drawRecordingIcon(96));

// The first image of the macos pack, for example, goes to `cursors/macos/pointer-1__34-24.svg`.
for (const [name, pack] of Object.entries(cursorPacks)) {
  for (const image of pack.images) {
    await write(`cursors/${name}/${image.name}.svg`, drawCursor(image, pack));
  }
}
await write('cursors/figma-arrow.svg', drawLabelArrow());
