import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { chromium } from 'playwright-core';

interface Point {
  x: number;
  y: number;
}

/** The page is laid out for this size, and fills every screen of the same shape. */
const pageSize = { width: 1280, height: 720 };

export interface Scene {
  /** Somebody writes a postcard, chooses the evening light and sends it. */
  play(voiceOutput: string): Promise<void>;
  close(): Promise<void>;
}

const xdotool = async (...args: string[]) => {
  const [code] = await once(spawn('xdotool', args, { stdio: 'inherit' }), 'exit');
  if (code !== 0) throw new Error(`xdotool ${args[0]} has failed`);
};

/** As a calm hand does it: slow at both ends, along a slight curve. */
async function moveTo(from: Point, to: Point, seconds: number): Promise<void> {
  const steps = Math.round(seconds * 60);
  const path = Array.from({ length: steps }, (_, index) => {
    const time = (index + 1) / steps;
    const way = time * time * (3 - 2 * time);
    const bend = Math.sin(Math.PI * way) * 0.06;
    const x = from.x + (to.x - from.x) * way + (to.y - from.y) * bend;
    const y = from.y + (to.y - from.y) * way - (to.x - from.x) * bend;
    return ['mousemove', String(Math.round(x)), String(Math.round(y)), 'sleep', '0.0155'];
  });
  await xdotool(...path.flat());
}

/** Opens the page that the film shows, on the whole screen. */
export async function openScene(screenWidth: number): Promise<Scene> {
  const scale = screenWidth / pageSize.width;
  const context = await chromium.launchPersistentContext('', {
    executablePath: execFileSync('which', ['chromium'], { encoding: 'utf8' }).trim(),
    headless: false,
    viewport: null,
    args: [
      `--app=file://${join(import.meta.dirname, 'page.html')}`,
      `--force-device-scale-factor=${scale}`,
      // Nothing here comes from the web, and the browser would ask its maker for news.
      '--host-resolver-rules=MAP * ~NOTFOUND',
      // The second one is for the font, which lies beside the page; the last one spares a warning.
      ...['--kiosk', '--allow-file-access-from-files', '--test-type'],
    ],
  });
  const page = context.pages()[0]!;
  await page.evaluate('document.fonts.ready');

  let pointer: Point = { x: 700 * scale, y: 620 * scale };
  await moveTo(pointer, pointer, 0.05);
  const press = async (selector: string, seconds: number) => {
    const { x, y, width, height } = (await page.locator(selector).boundingBox())!;
    // Beside the words, which the pointer would cover.
    const target = { x: (x + 0.84 * width) * scale, y: (y + 0.6 * height) * scale };
    await moveTo(pointer, target, seconds);
    pointer = target;
    await xdotool('click', '1');
  };

  return {
    close: () => context.close(),
    async play(voiceOutput) {
      const file = join(import.meta.dirname, 'voice.ogg');
      const voice = spawn('paplay', [`--device=${voiceOutput}`, file]);
      // Clicks that follow each other soon share one zoom, which goes along with the pointer.
      await press('#message', 1.1);
      await xdotool('type', '--delay', '50', 'Hello from the lake!');
      await sleep(300);
      await press('[data-time=evening]', 0.6);
      await sleep(1300);
      await press('#send', 0.6);
      await sleep(2600);
      if (voice.exitCode === null) await once(voice, 'exit');
    },
  };
}
