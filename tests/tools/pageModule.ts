import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, extname, join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { createMediaCopies } from '../../main/ffmpeg/mediaCopies';
import { createMediaServer } from '../../main/servers/mediaServer';
import { createRendererServer } from '../../main/servers/rendererServer';
import { pagesFolder } from './buildProgram';
import { eventually } from './program';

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
    const pageFile = `${basename(modulePath, extname(modulePath))}.html`;
    await eventually('the pages', () => existsSync(join(pagesFolder(), pageFile)), 60_000);
    const pageOrigins: string[] = [];
    const mediaServer = createMediaServer({
      approvedMedia: { isApprovedMediaPath: () => true },
      lateFilms: { beginAtFirstPicture: async (path) => path },
      pageOrigins,
      resolveFfmpegPath: () => 'ffmpeg',
      mediaCopies: createMediaCopies({ lastingTemp: folder, userData: folder }, () => 'ffmpeg'),
    });
    const mediaUrl = await mediaServer.startMediaServer();
    const pageUrl = await createRendererServer(pagesFolder(), mediaUrl).startRendererServer();
    pageOrigins.push(pageUrl);
    browser = await chromium.launch({
      executablePath: execFileSync('which', ['chromium'], { encoding: 'utf8' }).trim(),
      args: ['--autoplay-policy=no-user-gesture-required', '--ignore-gpu-blocklist'],
    });
    // Some pages send what they have drawn to another server.
    const page = await browser.newPage({ bypassCSP: true });
    page.on('pageerror', (error) => console.error('In the page:', error));
    page.on('console', (message) => console.log(`In the page: ${message.text()}`));
    await page.goto(new URL(pageFile, pageUrl).href);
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
