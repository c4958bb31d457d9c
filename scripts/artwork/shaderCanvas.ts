/*
 * Paints fragment shaders in a Chromium page and hands their pixels to Node. openShaderCanvas
 * starts the browser and fixes size and samples for all later draws. Each draw has preparePainter
 * compile the shader if it differs from the last one, then has paint draw it and return the pixels
 * as base64. The two meet only in the painter kept on the page's global object, so paint needs
 * preparePainter to have run first. The browser stays open until the caller calls close.
 */
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium } from 'playwright-core';

const shaderFolder = fileURLToPath(new URL('./wallpapers/', import.meta.url));

export interface Picture {
  width: number;
  height: number;
  /** RGBA, top row first. */
  pixels: Buffer;
}

interface ShaderCanvas {
  /** `time` runs from 0 to 1 over a moving picture. */
  draw(shader: string, time?: number): Promise<Picture>;
  close(): Promise<void>;
}

interface Painter {
  gl: WebGL2RenderingContext;
  program: WebGLProgram;
}

/**
 * Functions given to page.evaluate travel as text and cannot see this module's variables, so the
 * global object carries the painter from one call to the next.
 */
type PainterPage = typeof globalThis & { painter?: Painter };

/** Runs inside the page. */
function preparePainter({
  source,
  width,
  height,
}: {
  source: string;
  width: number;
  height: number;
}) {
  const page = globalThis as PainterPage;
  // Gives up the previous context at once instead of leaving it to the garbage collector, as
  // browsers allow only a limited number of live ones.
  page.painter?.gl.getExtension('WEBGL_lose_context')?.loseContext();
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const gl = canvas.getContext('webgl2', { antialias: false, preserveDrawingBuffer: true })!;
  const program = gl.createProgram();
  // The three vertices are (-1, -1), (3, -1) and (-1, 3): one triangle that covers the whole
  // picture without any vertex buffer.
  const vertexSource = `#version 300 es
    void main() { gl_Position = vec4(gl_VertexID == 1 ? 3 : -1, gl_VertexID == 2 ? 3 : -1, 0, 1); }`;
  for (const [type, text] of [
    [gl.VERTEX_SHADER, vertexSource],
    [gl.FRAGMENT_SHADER, source],
  ] as const) {
    const shader = gl.createShader(type)!;
    gl.shaderSource(shader, text);
    gl.compileShader(shader);
    // The error thrown here rejects the evaluate call, so the compiler's message reaches whoever
    // called draw.
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) {
      throw new Error(gl.getShaderInfoLog(shader) ?? 'The shader does not compile');
    }
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  // biome-ignore lint/correctness/useHookAtTopLevel: it is WebGL's, not React's
  gl.useProgram(program);
  // The size never changes for a canvas, so it is set once for each program, while paint sets
  // samples and time on every call.
  gl.uniform2f(gl.getUniformLocation(program, 'resolution'), width, height);
  page.painter = { gl, program };
}

/** Runs inside the page. A picture is painted in small tiles, so that no draw call takes long. */
function paint({ samples, time }: { samples: number; time: number }): string {
  const { gl, program } = (globalThis as PainterPage).painter!;
  const { width, height } = gl.canvas;
  gl.uniform1i(gl.getUniformLocation(program, 'samples'), samples);
  gl.uniform1f(gl.getUniformLocation(program, 'time'), time);
  gl.enable(gl.SCISSOR_TEST);
  // A picture of 2560 × 1440 takes 8 × 5 tiles; the last row reaches past the edge, where nothing
  // is drawn.
  const tile = 320;
  for (let y = 0; y < height; y += tile) {
    for (let x = 0; x < width; x += tile) {
      gl.scissor(x, y, tile, tile);
      gl.drawArrays(gl.TRIANGLES, 0, 3);
      // Waits until this tile is done, so that the tiles do not pile up into one long piece of
      // work.
      gl.finish();
    }
  }
  const pixels = new Uint8Array(width * height * 4);
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  let text = '';
  // readPixels delivers the bottom row first, so the rows are read backwards to put the top one
  // first.
  for (let row = height - 1; row >= 0; row--) {
    // Each byte becomes an argument: 10,240 for a row of 2560 pixels. A whole picture at once
    // would exceed what a call can take.
    text += String.fromCharCode(...pixels.subarray(row * width * 4, (row + 1) * width * 4));
  }
  return btoa(text);
}

/** A picture's source, with the files that it names in `#include "…"` lines. */
async function readShader(name: string): Promise<string> {
  // Splitting at a pattern with a group yields text and file names in turn, so the odd entries are
  // names to read. Included files may include others, but never in a circle, as nothing would end
  // the recursion.
  const source = await readFile(`${shaderFolder}${name}`, 'utf8');
  const parts = await Promise.all(
    source.split(/^#include "(.+)"$/m).map((part, index) => (index % 2 ? readShader(part) : part)),
  );
  return parts.join('');
}

export async function openShaderCanvas(
  width: number,
  height: number,
  samples: number,
): Promise<ShaderCanvas> {
  const browser: Browser = await chromium.launch({
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    args: ['--no-sandbox', '--use-angle=swiftshader-webgl', '--enable-unsafe-swiftshader'],
  });
  const page = await browser.newPage();
  // The name of the shader that the page holds. Draws share it and the painter, so each has to be
  // awaited before the next one starts.
  let prepared: string | null = null;
  return {
    async draw(shader, time = 0) {
      // Compiling takes longer than painting one frame of a film.
      if (prepared !== shader) {
        const common = await readShader('common.glsl');
        const source = common.replace('//PICTURE', await readShader(shader));
        await page.evaluate(preparePainter, { source, width, height });
        prepared = shader;
      }
      const pixels = Buffer.from(await page.evaluate(paint, { samples, time }), 'base64');
      return { width, height, pixels };
    },
    close: () => browser.close(),
  };
}
