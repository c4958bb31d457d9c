/**
 * Builds the modules that tests run in a page, all at once: one after another would take each of them
 * several seconds. Run in a process of its own, with the folder for the pages.
 */
import { readdir, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { build, type Rolldown } from 'vite';

const root = join(import.meta.dirname, '../..');
const folder = process.argv[2]!;

const modules = (await readdir(join(root, 'tests/pages'))).filter((name) =>
  name.includes('.page.'),
);
const { output } = (await build({
  configFile: join(root, 'vite.config.ts'),
  logLevel: 'warn',
  publicDir: false,
  build: {
    outDir: folder,
    minify: false,
    rolldownOptions: {
      input: modules.map((name) => join(root, 'tests/pages', name)),
      preserveEntrySignatures: 'strict',
      output: { entryFileNames: '[name].js' },
    },
  },
})) as Rolldown.RolldownOutput;

const chunks = new Map(
  output.flatMap((file) => (file.type === 'chunk' ? [[file.fileName, file] as const] : [])),
);

/** Those of a chunk and of all that it shares with others. */
function listStyles(fileName: string, seen = new Set<string>()): string[] {
  const chunk = chunks.get(fileName);
  if (!chunk || seen.has(fileName)) return [];
  seen.add(fileName);
  const own = [...(chunk.viteMetadata?.importedCss ?? [])];
  return [...own, ...chunk.imports.flatMap((each) => listStyles(each, seen))];
}

for (const artwork of ['cursors', 'wallpapers']) {
  await symlink(join(root, 'public', artwork), join(folder, artwork));
}
for (const { fileName, isEntry, name } of chunks.values()) {
  if (!isEntry) continue;
  const links = listStyles(fileName).map((style) => `<link rel="stylesheet" href="/${style}">`);
  await writeFile(
    join(folder, `${name}.html`),
    `<!doctype html><meta charset="utf-8"><title>Test</title><link rel="icon" href="data:,">
${links.join('')}<div id="root"></div>
<script type="module">globalThis.testModule = import('/${fileName}');</script>`,
  );
}
