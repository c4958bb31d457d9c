/*
 * Mounts the real preview player in a page and lets a test drive it. Opening and changing both go
 * through one render function: opening raises the number used as React's key and so gets a new
 * player, while a change keeps the number and hands new properties to the old one. What the player
 * reports lands in variables of the module, which other functions read. A preview must be open
 * before anything seeks or plays.
 */
import { createRef } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { PreviewControls } from '../../renderer/EditorWindow/document/windowParts';
import { PreviewPlayer } from '../../renderer/EditorWindow/preview/PreviewPlayer';
import { I18nProvider } from '../../renderer/locales/i18n';
import { deriveFilm, mapRegionsToFilm } from '../../renderer/mediaTiming/film';
import { normalizeEditorState } from '../../renderer/project/normalizeEditorState';
import type { ClipRegion } from '../../renderer/project/types';
import { blurUnder } from '../../renderer/scene/annotations/blurUnder';
import '../../renderer/styles.css';

export interface PreviewOptions {
  source: string;
  /** An editor state, as a project file has it. */
  edit?: Record<string, unknown>;
  clips?: ClipRegion[];
  /** Where the recorded cursor stands all the time. */
  cursor?: { cx: number; cy: number };
}

const root = createRoot(document.getElementById('root')!);
const player = createRef<PreviewControls>();
let playerCount = 0;
let reportedTime = 0;
const messages: string[] = [];

/** Lets the preview take the renderer of this machine for a graphics card. */
export function pretendGraphicsCard(): void {
  // Kept because the replacement calls it; that one has to be in place before the player asks for
  // its context.
  const getContext = HTMLCanvasElement.prototype.getContext as (
    this: HTMLCanvasElement,
    type: string,
    options?: object,
  ) => RenderingContext | null;
  HTMLCanvasElement.prototype.getContext = function (
    this: HTMLCanvasElement,
    type: string,
    options?: object,
  ) {
    // Placed last, so it also overrides a caller who asks for true, which would refuse a software
    // renderer.
    return getContext.call(this, type, { ...options, failIfMajorPerformanceCaveat: false });
  } as typeof HTMLCanvasElement.prototype.getContext;
  const { getParameter } = WebGL2RenderingContext.prototype;
  WebGL2RenderingContext.prototype.getParameter = function (name) {
    const value = getParameter.call(this, name);
    // A name such as SwiftShader turns into card; numbers and other values pass unchanged.
    return typeof value === 'string' ? value.replace(/swiftshader|llvmpipe/gi, 'card') : value;
  };
}

function show({ source, edit, clips = [], cursor }: PreviewOptions, onReady: () => void): void {
  const state = normalizeEditorState({ shadowIntensity: 0, wallpaper: '#0000ff', ...edit });
  const film = deriveFilm({ clipRegions: clips });
  const note = (message: string) => void messages.push(message);
  // The player is mounted when this returns, so its ref can be used right away.
  flushSync(() =>
    root.render(
      <I18nProvider>
        <PreviewPlayer
          key={playerCount}
          ref={player}
          look={state}
          videoPath={source}
          webcamVideoPath={null}
          aspectRatio="16:9"
          exportSettings={state}
          volume={0}
          film={film}
          zoomRegions={mapRegionsToFilm(state.zoomRegions, film)}
          annotationRegions={mapRegionsToFilm(state.annotationRegions, film)}
          autoCaptions={state.autoCaptions}
          autoCaptionSettings={state.autoCaptionSettings}
          cursorTelemetry={cursor ? [{ timeMs: 0, ...cursor }] : []}
          showCursor
          selectedZoomId={null}
          selectedAnnotationId={null}
          getStartTime={() => 0}
          onDurationChange={() => {}}
          onPreviewReadyChange={(isReady) => isReady && onReady()}
          onTimeUpdate={(seconds) => {
            reportedTime = seconds;
          }}
          onPlayStateChange={() => {}}
          onError={note}
          onBreak={() => note('break')}
          onUnplayable={note}
          onWarning={note}
          onSelectZoom={() => {}}
          onZoomFocusChange={() => {}}
          onSelectAnnotation={() => {}}
          onEditAnnotation={() => {}}
          onAnnotationPositionChange={() => {}}
          onAnnotationSizeChange={() => {}}
        />
      </I18nProvider>,
    ),
  );
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

export async function openPreview(options: PreviewOptions): Promise<void> {
  playerCount++;
  // Emptied in place: readMessages hands out this very array.
  messages.length = 0;
  // Settles at the first report that the preview is ready; later ones change nothing.
  await new Promise<void>((resolve) => show(options, resolve));
}

/** Changes the edit under the same player. */
export async function changePreview(options: PreviewOptions): Promise<void> {
  show(options, () => {});
  await pause(300);
}

export function seek(seconds: number): void {
  player.current!.video!.currentTime = seconds;
}

/** Plays until the position is reached or playback stops by itself. */
export async function playTo(seconds: number) {
  // The player's video elements take turns, so the current one is looked up each time.
  const getVideo = () => player.current!.video!;
  await player.current!.play();
  // Gives up after 500 waits of 20 ms, about ten seconds, and then answers with the position
  // reached so far.
  for (let waited = 0; waited < 10_000; waited += 20) {
    if (getVideo().paused || getVideo().currentTime >= seconds) break;
    await pause(20);
  }
  // Has to be read before the pause below, after which it would be true in any case.
  const isStopped = getVideo().paused;
  player.current!.pause();
  // Lets a last report of the time come in, so that reportedTime can be compared with the
  // position.
  await pause(100);
  return { position: getVideo().currentTime, reportedTime, isStopped };
}

/** How often the page asks the browser for a frame in half a second. */
export async function countAskedFrames(): Promise<number> {
  const ask = window.requestAnimationFrame;
  let count = 0;
  // Counts and passes the request on, so the page keeps running. The browser's own function comes
  // back after the half second.
  window.requestAnimationFrame = (callback) => {
    count++;
    return ask(callback);
  };
  await pause(500);
  window.requestAnimationFrame = ask;
  return count;
}

export function readMessages(): string[] {
  return messages;
}

export function isPaintedByGraphicsCard(): boolean {
  return player.current!.containerRef!.current!.querySelector(':scope > canvas') !== null;
}

export { buildCursorAtlas } from '../../renderer/scene/cursor/cursorAtlas';

/** How far black and white stripes still differ under a blur at the canvas's edge: 0 to 255. */
export function readBlurredContrast(): number {
  const context = new OffscreenCanvas(200, 100).getContext('2d', { willReadFrequently: true })!;
  for (let x = 0; x < 200; x += 4) {
    // Stripes of 4 pixels: black from 0, white from 4, black again from 8.
    context.fillStyle = x % 8 ? '#ffffff' : '#000000';
    context.fillRect(x, 0, 4, 100);
  }
  const { annotationRegions } = normalizeEditorState({
    annotationRegions: [{ id: 'a', type: 'blur' }],
  });
  blurUnder(context, annotationRegions[0]!, { x: 0, y: 0, width: 100, height: 100 }, 1);
  const { data } = context.getImageData(0, 50, 40, 1);
  // Pixel x and x + 4 always lie in opposite stripes, so without a blur each pair would differ by
  // 255. There are 36 pairs because the row read has 40 pixels, and the first of four bytes, red,
  // stands for the grey.
  const differences = Array.from({ length: 36 }, (_, x) =>
    Math.abs(data[4 * x]! - data[4 * (x + 4)]!),
  );
  return Math.max(...differences);
}
