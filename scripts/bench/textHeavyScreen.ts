/*
 * Makes a short video of a desktop on which an article and a code editor scroll. The browser draws
 * three HTML pictures once, as PNG files; ffmpeg then cuts a moving window out of the two tall
 * ones and lays both over the desk. The text is computed from line numbers and the scrolling from
 * the time, so nothing is random and runs can be compared.
 */
import { execFileSync } from 'node:child_process';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';

/**
 * Whoever compares the frames relies on this length too: times the frame rate, it is the number of
 * frames expected.
 */
export const SCREEN_SECONDS = 10;

const words =
  'recording cursor moves across the window while text scrolls and every letter has to stay readable in a finished video that people watch on small and large screens'.split(
    ' ',
  );

/**
 * The square makes the steps between words grow, so the text doesn't simply repeat the list. Seed
 * 1 picks words 7, 8 and 11: "text scrolls letter".
 */
const sentence = (seed: number, length: number) =>
  Array.from({ length }, (_, i) => words[(seed * 7 + i * i + (i >> 2)) % words.length]).join(' ');

const keyword = (text: string) => `<b>${text}</b>`;

/** Plausible enough for an encoder: indented lines of many colours. */
const codeLine = (line: number) => {
  const name = words[(line * 5) % words.length];
  const other = words[(line * 11 + 3) % words.length];
  // The lines are inserted as HTML, hence the escaped `&gt;`. The tags only carry colours, which
  // the styles of the code picture assign.
  const lines = [
    `${keyword('export function')} <i>${name}${line}</i>(${other}: <u>number</u>, index = ${line * 37}) {`,
    `  ${keyword('const')} ${other} = ${name}.map((item) =&gt; item.<i>${other}</i> * ${line}.${line % 10});`,
    `  ${keyword('if')} (${other}.length &gt; ${line % 17}) ${keyword('return')} <s>'${name} ${other}'</s>;`,
    `  <em>// ${sentence(line, 14)}</em>`,
    `  ${keyword('return')} { ${name}, ${other}, total: ${other}.length + ${line}, text: <s>'${sentence(line, 6)}'</s> };`,
    '}',
  ];
  return `<p><small>${line + 1}</small>${lines[line % lines.length]}</p>`;
};

const repeat = (count: number, make: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => make(index)).join('');

/** The parts of a screen: what lies still, and two windows that scroll. */
const pictures = {
  desk: {
    ...{ width: 1920, height: 1080 },
    html: `<style>
      body { background: linear-gradient(120deg, #dfe9f7, #f6e3ee 60%, #fdf3d8); font-size: 11px; }
      table { position: absolute; left: 40px; top: 770px; width: 880px; border-collapse: collapse; background: white; }
      td { border: 1px solid #d7dae0; padding: 3px 6px; color: #3c4453; }
      svg { position: absolute; left: 980px; top: 790px; background: white; }
      h1 { position: absolute; left: 40px; top: 6px; font-size: 15px; }
    </style>
    <h1>Quarterly notes, draft 3</h1>
    <table>${repeat(13, (row) => `<tr>${repeat(11, (cell) => `<td>${((row + 3) * (cell + 7) * 131) % 9973}</td>`)}</tr>`)}</table>
    <svg width="900" height="270" stroke="#4b6bd6" fill="none">
      ${repeat(45, (i) => `<path stroke="#e3e6ec" d="M${i * 20}.5 0V270M0 ${i * 6}.5H900"/>`)}
      ${repeat(6, (i) => `<path d="M0 ${200 - i * 20}${repeat(90, (x) => `L${x * 10} ${(135 + 90 * Math.sin(x / (3 + i)) * Math.cos(x / 17 + i)).toFixed(1)}`)}"/>`)}
    </svg>`,
  },
  article: {
    ...{ width: 880, height: 3000 },
    html: `<style>
      body { padding: 20px 28px; font-size: 13px; line-height: 1.5; color: #222; background: white; }
      h2 { font-size: 18px; margin: 14px 0 4px } p { margin: 0 0 8px }
    </style>${repeat(40, (i) => `${i % 4 ? '' : `<h2>${i / 4 + 1}. ${sentence(i, 5)}</h2>`}<p>${sentence(i, 34)}, ${sentence(i + 9, 21)}.</p>`)}`,
  },
  code: {
    ...{ width: 900, height: 3000 },
    html: `<style>
      body { background: #1e2230; color: #c9d1e6; font: 12px/17px monospace; white-space: pre; }
      p { margin: 0 } small { display: inline-block; width: 34px; color: #5b647e; font-size: 11px }
      b { color: #c792ea; font-weight: normal } i { color: #82aaff; font-style: normal }
      u { color: #ffcb6b; text-decoration: none } s { color: #c3e88d; text-decoration: none } em { color: #697098 }
    </style>${repeat(176, codeLine)}`,
  },
};

/**
 * The tall pictures have 3000 pixels, so an offset may reach 2300. The moves below stay under
 * that, at 1300 and 850 at most.
 */
const VISIBLE_HEIGHT = 700;

/** How far something has been scrolled: each time from rest to rest. */
const scroll = (...moves: [startSeconds: number, seconds: number, pixels: number][]) =>
  moves
    .map(([start, seconds, pixels], i) => {
      // `st` stores the progress of the move, held between 0 and 1, and also returns it. Each move
      // needs a register of its own, and ffmpeg has ten of them.
      const share = `st(${i},clip((t-${start})/${seconds},0,1))`;
      // This is pixels * x² * (3 - 2x), which starts and ends gently: 700 pixels are at 350
      // halfway. A finished move keeps its full value, so the moves add up: 700 and then -300 rest
      // at 400.
      return `${pixels}*${share}*ld(${i})*(3-2*ld(${i}))`;
    })
    .join('+');

/** Records what is hard to encode: small type that scrolls, a code editor, thin lines, gradients. */
export async function recordTextHeavyScreen(
  page: Page,
  folder: string,
  frameRate: number,
): Promise<string> {
  await mkdir(folder, { recursive: true });
  for (const [name, { html, width, height }] of Object.entries(pictures)) {
    // The screenshot covers just the viewport, so this sets the size of the PNG, which the crop
    // and overlay positions count on.
    await page.setViewportSize({ width, height });
    await page.setContent(`<style>body { margin: 0; font-family: sans-serif }</style>${html}`);
    await page.screenshot({ path: join(folder, `${name}.png`) });
  }
  // A looped picture never ends; `-t` below is what stops the recording.
  const still = (name: keyof typeof pictures) => [
    ...['-loop', '1', '-framerate', `${frameRate}`, '-i', join(folder, `${name}.png`)],
  ];
  const path = join(folder, 'recording.mp4');
  const articleTop = scroll([0.5, 1, 700], [2.2, 0.6, -300], [7.6, 2, 900]);
  const codeTop = scroll([1.4, 0.8, 340], [4.2, 1.2, 510], [6, 0.5, -255]);
  // The inputs are numbered in this order: desk 0, article 1, code 2. The offsets stand in quotes
  // because their commas would otherwise separate filters. The colours are converted to BT.709 in
  // limited range, and the tags at the end have to say the same.
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-y', ...still('desk'), ...still('article'), ...still('code')],
    '-filter_complex',
    [
      `[1]crop=880:${VISIBLE_HEIGHT}:0:'${articleTop}'[article]`,
      `[2]crop=900:${VISIBLE_HEIGHT}:0:'${codeTop}'[code]`,
      '[0][article]overlay=40:40[with-article]',
      '[with-article][code]overlay=980:40,scale=out_color_matrix=bt709:out_range=tv[out]',
    ].join(';'),
    ...['-map', '[out]', '-t', `${SCREEN_SECONDS}`, '-c:v', 'libx264', '-preset', 'veryfast'],
    ...['-crf', '8', '-pix_fmt', 'yuv420p', '-colorspace', 'bt709', '-color_range', 'tv', path],
  ]);
  return path;
}
