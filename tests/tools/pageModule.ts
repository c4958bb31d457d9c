import { execFileSync } from 'node:child_process';
import { mkdtemp, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { createMediaCopies } from '../../main/ffmpeg/mediaCopies';
import { createMediaServer } from '../../main/servers/mediaServer';
import { createRendererServer } from '../../main/servers/rendererServer';

const root = fileURLToPath(new URL('../..', import.meta.url));

type Functions<Module> = {
  [Name in keyof Module]: Module[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : never;
};

/** A browser page with a module of the project in it, built as the program's own pages are. */
export interface PageModule<Module> {
  readonly page: Page;
  /** The module's functions. They run in the page; what goes in and out is copied. */
  readonly call: Functions<Module>;
  /** The address under which pages play a local file. */
  mediaUrl(path: string): string;
  close(): Promise<void>;
}

async function buildPage(modulePath: string, folder: string): Promise<void> {
  await build({
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'warn',
    publicDir: false,
    build: {
      outDir: folder,
      minify: false,
      rolldownOptions: {
        input: join(root, modulePath),
        preserveEntrySignatures: 'strict',
        output: { entryFileNames: 'module.js', assetFileNames: '[name][extname]' },
      },
    },
  });
  for (const artwork of ['cursors', 'wallpapers']) {
    await symlink(join(root, 'public', artwork), join(folder, artwork));
  }
  const styles = (await readdir(folder)).filter((name) => name.endsWith('.css'));
  await writeFile(
    join(folder, 'index.html'),
    `<!doctype html><meta charset="utf-8"><title>Test</title><link rel="icon" href="data:,">
${styles.map((name) => `<link rel="stylesheet" href="/${name}">`).join('')}<div id="root"></div>
<script type="module">globalThis.testModule = import('/module.js');</script>`,
  );
}

/**
 * For code that needs what Node.js lacks: decoders, canvases, sound. Export from a module what the
 * page shall do, and call it:
 *
 *     const decoding = await openPageModule<typeof import('./decoding.page')>('tests/pages/decoding.page.ts');
 *     expect(await decoding.call.countFrames(decoding.mediaUrl(path))).toBe(30);
 */
export async function openPageModule<Module>(modulePath: string): Promise<PageModule<Module>> {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-page-'));
  let browser: Browser | undefined;
  const close = async () => {
    await browser?.close();
    await rm(folder, { recursive: true, force: true });
  };
  try {
    await buildPage(modulePath, folder);
    const pageUrl = await createRendererServer(folder).startRendererServer();
    const mediaServer = createMediaServer({
      approvedMedia: { isApprovedMediaPath: () => true },
      lateFilms: { beginAtFirstPicture: async (path) => path },
      pageOrigins: [pageUrl],
      resolveFfmpegPath: () => 'ffmpeg',
      mediaCopies: createMediaCopies({ lastingTemp: folder, userData: folder }, () => 'ffmpeg'),
    });
    await mediaServer.startMediaServer();
    browser = await chromium.launch({
      executablePath: execFileSync('which', ['chromium'], { encoding: 'utf8' }).trim(),
      args: ['--autoplay-policy=no-user-gesture-required', '--ignore-gpu-blocklist'],
    });
    const page = await browser.newPage();
    page.on('pageerror', (error) => console.error('In the page:', error));
    page.on('console', (message) => console.log(`In the page: ${message.text()}`));
    await page.goto(pageUrl);
    const call = new Proxy({} as Functions<Module>, {
      get:
        (_, name: string) =>
        (...args: unknown[]) =>
          page.evaluate(
            async ([member, values]) => {
              const { testModule } = globalThis as unknown as {
                testModule: Promise<Record<string, (...args: unknown[]) => unknown>>;
              };
              return (await testModule)[member]!(...values);
            },
            [name, args] as const,
          ),
    });
    return { page, call, mediaUrl: (path) => mediaServer.mediaUrlForPath(path)!, close };
  } catch (error) {
    await close();
    throw error;
  }
}
