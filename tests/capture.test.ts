import { execFileSync, spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { CaptureTarget } from '../shell/real/capture/filter/captureView';
import { startDisplayFilter } from '../shell/real/capture/filter/displayFilter';
import { answer, X11Connection } from '../shell/real/x11/connection';
import { createKeyEntry, readKeys, serializeKeys } from '../shell/real/x11/displayKeys';
import type { SharedMemoryExtension } from '../shell/real/x11/drawing';
import { readMonitors } from '../shell/real/x11/readMonitors';
import { soundServerArguments } from './tools/desktop';
import { openForFile } from './tools/openForFile';
import { desktopWindows, eventually, Program } from './tools/program';

let program: Program;
let x11: X11Connection;

openForFile(
  async () => {
    [program, x11] = await Promise.all([Program.start(), X11Connection.open(process.env.DISPLAY!)]);
  },
  async () => {
    x11.close();
    await program.stop();
  },
);

const red = 0xff0000;
const green = 0x00ff00;

/** A window that is nothing but its colour; the X server paints it by itself. */
function createWindow(color: number, place: number[], values = {}): number {
  const id = x11.newId();
  const noBorder = [0, 0, 0, 0];
  x11.tell('CreateWindow', id, x11.root, ...place, ...noBorder, {
    backgroundPixel: color,
    ...values,
  });
  onTestFinished(() => x11.tell('DestroyWindow', id));
  return id;
}

function openWindow(title: string, color: number, width: number, height: number): number {
  const id = createWindow(color, [100, 100, width, height]);
  x11.setText(id, 'WM_NAME', 'STRING', title);
  x11.tell('MapWindow', id);
  return id;
}

const isShown = (id: number) => desktopWindows().some((shown) => Number(shown.id) === id);

/** Below all windows; the window manager leaves it alone. */
function paintDesktop(color: number, width: number): void {
  const id = createWindow(color, [0, 0, width, 1080], { overrideRedirect: true });
  x11.tell('LowerWindow', id);
  x11.tell('MapWindow', id);
}

/** As when a projector is plugged in. */
function resizeScreen(width: number, height: number) {
  const name = `${width}x${height}`;
  const xrandr = (...args: string[]) => execFileSync('xrandr', args);
  const timing = [width, height].flatMap((length) => [0, 1, 2, 3].map((gap) => length + gap));
  xrandr('--newmode', name, '30', ...timing.map(String));
  xrandr('--addmode', 'screen', name);
  xrandr('--output', 'screen', '--mode', name);
}

const inBar = <T>(code: string, of = program) =>
  of.inPage<T>('hud-overlay', `(async () => {${code}})()`);

/** Opens a stream in the launch bar, where it stays as `stream`. */
const openStream = (sourceId: string, { cursor = 'never', audio = false } = {}) =>
  inBar<boolean>(`
    const options = { cursor: '${cursor}', maxWidth: 3840, maxHeight: 2160, frameRate: 30, audio: ${audio} };
    const opened = await quillaryBridge.openDesktopStream('${sourceId}', options);
    globalThis.stream = opened.stream;
    return opened.isPointerInPicture;
  `);

/** The next picture of the stream: its size, and the share of its pixels that are red. */
const look = () =>
  inBar<{ width: number; height: number; red: number }>(`
    const [track] = stream.getVideoTracks();
    const reader = new MediaStreamTrackProcessor({ track }).readable.getReader();
    const { value: frame } = await reader.read();
    const { displayWidth: width, displayHeight: height } = frame;
    const context = new OffscreenCanvas(width, height).getContext('2d');
    context.drawImage(frame, 0, 0);
    frame.close();
    await reader.cancel();
    const { data } = context.getImageData(0, 0, width, height);
    let red = 0;
    for (let at = 0; at < data.length; at += 4) red += data[at] > 240 && data[at + 1] < 15;
    return { width, height, red: red / (width * height) };
  `);

const stopStream = () => inBar('for (const track of stream.getTracks()) track.stop()');

test('a window is captured alone, without what covers it and without the pointer', async () => {
  const id = openWindow('wanted', red, 640, 480);
  await eventually('the window', () => isShown(id));
  openWindow('above', green, 300, 300);
  execFileSync('xdotool', ['mousemove', '--window', String(id), '20', '20']);
  expect(await openStream(`window:${id}:0`)).toBe(false);
  expect(await look()).toEqual({ width: 640, height: 480, red: 1 });

  // A recorder that gets frames of another size may fail.
  execFileSync('xdotool', ['windowsize', String(id), '800', '600']);
  await eventually('the larger window', () =>
    execFileSync('xwininfo', ['-id', String(id)]).includes('Width: 800'),
  );
  expect(await look()).toMatchObject({ width: 640, height: 480 });

  await inBar('stream.getVideoTracks()[0].onended = () => { globalThis.hasEnded = true; }');
  x11.tell('DestroyWindow', id);
  await eventually('the end of the stream', () => inBar('return globalThis.hasEnded'));
});

test('a faint colour is recorded as it is, from the first picture on', async () => {
  const color = [246, 247, 251];
  const id = openWindow('faint', color[0]! * 0x10000 + color[1]! * 0x100 + color[2]!, 640, 480);
  await openStream(`window:${id}:0`);
  const film = await inBar<string>(`
    const recorder = new MediaRecorder(stream, { mimeType: 'video/webm;codecs=h264' });
    const film = new Promise((resolve) => { recorder.ondataavailable = ({ data }) => resolve(data); });
    recorder.start();
    await new Promise((resolve) => setTimeout(resolve, 500));
    recorder.stop();
    const reader = new FileReader();
    reader.readAsDataURL(await film);
    await new Promise((resolve) => { reader.onload = resolve; });
    return reader.result.split(',').at(-1);
  `);
  await stopStream();
  const toPixels = ['-vf', 'scale=flags=accurate_rnd,crop=1:1:320:240', '-pix_fmt', 'rgb24'];
  const pixels = execFileSync(
    'ffmpeg',
    ['-v', 'fatal', '-i', '-', ...toPixels, '-fps_mode', 'passthrough', '-f', 'rawvideo', '-'],
    { input: Buffer.from(film, 'base64') },
  );
  expect(pixels.length).toBeGreaterThan(0);
  const errors = [...pixels].map((value, index) => Math.abs(value - color[index % 3]!));
  expect(Math.max(...errors)).toBeLessThanOrEqual(2);
});

test('a screen is captured without the pointer, unless it is wanted', async () => {
  const [screen] = await inBar<{ id: string }[]>(
    `return quillaryBridge.getSources({ types: ['screen'] })`,
  );
  const id = openWindow('below the pointer', red, 500, 500);
  await eventually('the window', () => isShown(id));
  execFileSync('xdotool', ['mousemove', '--window', String(id), '200', '200']);
  expect(await openStream(screen!.id)).toBe(false);
  const without = await look();
  await stopStream();
  expect(await openStream(screen!.id, { cursor: 'always' })).toBe(true);
  const withPointer = await look();
  await stopStream();
  expect(without).toMatchObject({ width: 1920, height: 1080 });
  expect(without.red).toBeCloseTo((500 * 500) / (1920 * 1080), 2);
  expect(withPointer.red).toBeLessThan(without.red);
});

test('the launch bar is left out of the screen unless it is wanted, also when the screen is resized', async () => {
  // The launch bar would lie on the red part, and take more of it than two digits allow.
  paintDesktop(red, 1200);
  paintDesktop(green, 1920);
  await openStream('screen:linux-portal');
  // What lies under the launch bar is known a moment after it was painted.
  await eventually('the whole red part', async () => (await look()).red > 1200 / 1920 - 0.005);
  await inBar('await quillaryBridge.setHudOverlayCaptureProtection(false)');
  await eventually('the launch bar', async () => (await look()).red < 1200 / 1920 - 0.01);
  await inBar('await quillaryBridge.setHudOverlayCaptureProtection(true)');
  resizeScreen(1600, 900);
  try {
    await eventually('the smaller screen', async () => (await look()).red > 0.7);
    const { red: share, ...size } = await look();
    expect(share).toBeCloseTo(1200 / 1600, 2);
    expect(size).toEqual({ width: 1920, height: 1080 });
  } finally {
    execFileSync('xrandr', ['--output', 'screen', '--mode', '1920x1080']);
    await stopStream();
  }
});

test('of a display that is unplugged, the last picture stays', async () => {
  paintDesktop(red, 1920);
  execFileSync('xrandr', ['--setmonitor', 'stays', '960/254x1080/286+0+0', 'screen']);
  execFileSync('xrandr', ['--setmonitor', 'leaves', '960/254x1080/286+960+0', 'none']);
  try {
    const leaving = await eventually('the second display', () =>
      inBar<string | undefined>(
        `return (await quillaryBridge.getSources({ types: ['screen'] }))[1]?.id`,
      ),
    );
    await openStream(leaving);
    expect(await look()).toEqual({ width: 960, height: 1080, red: 1 });
    execFileSync('xrandr', ['--delmonitor', 'leaves']);
    for (let picture = 0; picture < 5; picture += 1) expect((await look()).red).toBe(1);
  } finally {
    execFileSync('xrandr', ['--delmonitor', 'stays']);
    await stopStream();
  }
});

/** Captures as the browser does, but without the browser. */
async function openCapture(target: CaptureTarget, leftOut: number[] = []) {
  const key = randomBytes(16);
  const filter = await startDisplayFilter(process.env.DISPLAY!, key);
  onTestFinished(() => filter.close());
  filter.leaveOut(leftOut);
  await filter.setView({ target, showsPointer: false });
  const keys = [createKeyEntry(key, String(filter.number)), ...(await readKeys(process.env))];
  const keyFile = join(program.home, 'keys');
  await writeFile(keyFile, serializeKeys(keys));
  vi.stubEnv('XAUTHORITY', keyFile);
  onTestFinished(() => void vi.unstubAllEnvs());
  return { filter, capture: await X11Connection.open(`127.0.0.1:${filter.number}`) };
}

const wholePixels = 2;
const allBits = 0xffffffff;

test('a capture gets its picture also when it is late to look at it, as on a busy machine', async () => {
  paintDesktop(red, 1920);
  const leftOut = openWindow('left out', green, 640, 480);
  await eventually('the window', () => isShown(leftOut));
  const [monitor] = await readMonitors(x11, await x11.extension('randr'));
  const target = { kind: 'monitor', id: monitor!.id } as const;
  const { filter, capture } = await openCapture(target, [leftOut]);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  try {
    await filter.setView(null);
    vi.advanceTimersByTime(60_000);
  } finally {
    vi.useRealTimers();
  }
  const pixel = [capture.root, 300, 300, 1, 1];
  const { data } = await capture.ask<{ data: Buffer }>('GetImage', wholePixels, ...pixel, allBits);
  expect([...data.subarray(0, 3)]).toEqual([0, 0, 255]);
}, 10_000);

/** Shows everything on a window of its own, above all others, as compositors do. */
async function actAsCompositor() {
  const composite = (await x11.extension<{
    GetOverlayWindow(
      root: number,
      callback: Parameters<Parameters<typeof answer<number>>[0]>[0],
    ): void;
    ReleaseOverlayWindow(root: number): void;
  }>('composite'))!;
  const overlay = await answer<number>((done) => composite.GetOverlayWindow(x11.root, done));
  onTestFinished(() => composite.ReleaseOverlayWindow(x11.root));
  const owner = createWindow(red, [0, 0, 1, 1]);
  x11.tell('SetSelectionOwner', owner, x11.atom('_NET_WM_CM_S0'), 0);
  return (color: number, ...place: number[]) => {
    const pen = x11.newId();
    x11.tell('CreateGC', pen, overlay, { foreground: color });
    x11.tell('PolyFillRectangle', overlay, pen, place);
  };
}

/** Answers the colour of a pixel in each picture of a capture that leaves a window out. */
async function watchWithout(window: number, x: number, y: number) {
  const [monitor] = await readMonitors(x11, await x11.extension('randr'));
  const { capture } = await openCapture({ kind: 'monitor', id: monitor!.id }, [window]);
  const pixel = [capture.root, x, y, 1, 1];
  return async () => {
    const image = ['GetImage', wholePixels, ...pixel, allBits] as const;
    return (await capture.ask<{ data: Buffer }>(...image)).data.readUIntLE(0, 3);
  };
}

test.each([
  ['lets shine through', 0xc08073],
  ['darkens', 0xa86060],
])('a window that a compositor %s looks so where the launch bar is left out', async (_, mixed) => {
  const colors = { ground: 0x408040, dimmed: 0xe08080, mixed, bar: 0x0000ff };
  paintDesktop(colors.ground, 1920);
  const dimmed = openWindow('dimmed', colors.dimmed, 640, 480);
  const { x, y } = await eventually('the window', () =>
    desktopWindows().find(({ id }) => Number(id) === dimmed),
  );
  const barPlace = [x + 100, y + 100, 300, 60];
  const bar = createWindow(colors.bar, barPlace, { overrideRedirect: true });
  x11.tell('MapWindow', bar);
  const show = await actAsCompositor();
  show(colors.ground, 0, 0, 1920, 1080);
  show(colors.mixed, x, y, 640, 480);
  show(colors.bar, ...barPlace);
  const look = await watchWithout(bar, x + 200, y + 130);
  expect(await look()).toBe(colors.mixed);
});

test('what a window hides stays hidden while a compositor is late', async () => {
  paintDesktop(0xffffff, 1920);
  const bar = createWindow(green, [600, 500, 300, 60], { overrideRedirect: true });
  const hidden = createWindow(red, [600, 500, 300, 60], { overrideRedirect: true });
  const upper = createWindow(0x000000, [100, 100, 1600, 800], { overrideRedirect: true });
  for (const id of [hidden, upper, bar]) x11.tell('MapWindow', id);
  const show = await actAsCompositor();
  show(0xffffff, 0, 0, 1920, 1080);
  show(green, 600, 500, 300, 60);
  const look = await watchWithout(bar, 700, 530);
  expect(await look()).toBe(0x000000);
});

test('a window without a frame stays in the picture when a program asks for it', async () => {
  const [bar, asked] = [green, red].map((color) => {
    const id = createWindow(color, [600, 500, 300, 60], { overrideRedirect: true });
    x11.tell('MapWindow', id);
    x11.tell('LowerWindow', id);
    return id;
  }) as [number, number];
  const look = await watchWithout(bar, 700, 530);
  expect(await look()).toBe(red);
  x11.sendToWindowManager(asked, '_NET_WM_STATE', []);
  await x11.drawn();
  expect(await look()).toBe(red);
});

test('a window can be read through shared memory also where it reaches over the edge of the screen', async () => {
  const id = openWindow('at the edge', red, 640, 480);
  await eventually('the window', () => isShown(id));
  x11.tell('ConfigureWindow', id, { x: -300 });
  await eventually('its new place', () =>
    desktopWindows().some((shown) => Number(shown.id) === id && shown.x < 0),
  );
  const { capture } = await openCapture({ kind: 'window', id });
  const created = execFileSync('ipcmk', ['--shmem', String(640 * 480 * 4)], { encoding: 'utf8' });
  const memoryId = created.match(/\d+/)![0];
  onTestFinished(() => void execFileSync('ipcrm', ['--shmem-id', memoryId]));
  const sharedMemory = (await capture.extension<SharedMemoryExtension>('shm'))!;
  const segment = capture.newId();
  sharedMemory.Attach(segment, Number(memoryId), false);
  // The browser would get each picture through its connection instead, a few in a second.
  const image = await answer((done) => {
    const whole = [capture.root, 0, 0, 640, 480] as const;
    sharedMemory.GetImage(...whole, allBits, wholePixels, segment, 0, done);
  });
  expect(image).toMatchObject({ size: 640 * 480 * 4 });
});

test('a film of a window has what that window opens, and nothing else that lies over it', async () => {
  const [blue, shadow] = [0x0000ff, { left: 10, right: 20, top: 30, bottom: 40 }];
  const place = async (id: number) =>
    eventually('a window', () => desktopWindows().find((shown) => Number(shown.id) === id));
  const other = openWindow('of the same program', green, 640, 480);
  await place(other);
  const id = openWindow('opens menus', red, 640, 480);
  x11.setNumbers(id, '_GTK_FRAME_EXTENTS', 'CARDINAL', Object.values(shadow));
  const { x, y } = await place(id);
  const { capture } = await openCapture({ kind: 'window', id });
  const size = await capture.ask('GetGeometry', capture.root);
  expect(size).toMatchObject({ width: 610, height: 410 });
  const colorAt = async (left: number, top: number) => {
    const image = ['GetImage', wholePixels, capture.root, left, top, 1, 1, allBits] as const;
    return (await capture.ask<{ data: Buffer }>(...image)).data.readUIntLE(0, 3);
  };

  const openMenu = (left: number, opener: number | null, from = x11) => {
    const menu = from.newId();
    const corner = [x + shadow.left + left, y + shadow.top];
    const values = { backgroundPixel: blue, overrideRedirect: true };
    from.tell('CreateWindow', menu, from.root, ...corner, 50, 50, 0, 0, 0, 0, values);
    if (opener !== null) from.setNumbers(menu, 'WM_TRANSIENT_FOR', 'WINDOW', [opener]);
    from.tell('MapWindow', menu);
    onTestFinished(() => from.tell('DestroyWindow', menu));
    return menu;
  };
  const stranger = await X11Connection.open(process.env.DISPLAY!);
  onTestFinished(() => stranger.close());
  openMenu(300, null, stranger);
  openMenu(200, other);
  const dialog = createWindow(green, [0, 0, 100, 100]);
  x11.setNumbers(dialog, 'WM_TRANSIENT_FOR', 'WINDOW', [id]);
  x11.tell('MapWindow', dialog);
  const inFrame = await place(dialog);
  const menu = openMenu(0, id);
  openMenu(50, menu);
  await stranger.drawn();
  const colors = () => Promise.all([0, 50, 100, 200, 300].map((left) => colorAt(left, 0)));
  await eventually('the menus', async () => (await colorAt(50, 0)) === blue);
  expect(await colors()).toEqual([blue, blue, red, red, red]);
  const corner = [inFrame.x - x - shadow.left, inFrame.y - y - shadow.top] as const;
  expect(await colorAt(...corner)).toBe(green);
  // Many programs don't tell which window a menu belongs to.
  openMenu(100, null);
  await eventually('the last menu', async () => (await colorAt(100, 0)) === blue);
  x11.activate(other);
  await eventually('the menu to be of another window', async () => (await colorAt(100, 0)) === red);
  expect(await colors()).toEqual([blue, blue, red, red, red]);
});

test('a source that has gone is told soon', async () => {
  const start = Date.now();
  await expect(openStream('window:12345:0')).rejects.toThrow('no longer there');
  expect(Date.now() - start).toBeLessThan(4000);
});

test('a window that closes before its recorder is ready keeps nobody waiting', async () => {
  const id = openWindow('closes', red, 640, 480);
  await eventually('the window', () => isShown(id));
  await inBar(`
    const options = { cursor: 'never', maxWidth: 3840, maxHeight: 2160, frameRate: 30, audio: false };
    globalThis.opened = await quillaryBridge.openDesktopStream('window:${id}:0', options);
  `);
  x11.tell('DestroyWindow', id);
  const isOver = `return opened.stream.getTracks().every(({ readyState }) => readyState === 'ended')`;
  await eventually('the end of the picture', () => inBar(isOver));
  await inBar('await opened.hold()');
});

test('the sound of the default output is recorded, also when that output changes', async () => {
  const pactl = (...args: string[]) => execFileSync('pactl', args, { encoding: 'utf8' }).trim();
  const list = (kind: string) =>
    pactl('list', 'short', kind)
      .split('\n')
      .map((line) => line.split('\t'));
  const isRecorded = (output: string) => {
    const source = list('sources').find(([, name]) => name === `${output}.monitor`)?.[0];
    return list('source-outputs').some(([, recorded]) => recorded === source);
  };
  const headphones = pactl('load-module', 'module-null-sink', 'sink_name=headphones');
  try {
    await openStream('screen:linux-portal', { audio: true });
    expect(await inBar('return stream.getTracks().map(({ kind }) => kind).sort()')).toEqual([
      'audio',
      'video',
    ]);
    expect(isRecorded('speakers')).toBe(true);
    pactl('set-default-sink', 'headphones');
    await eventually('the sound of the headphones', () => isRecorded('headphones'));
    await stopStream();
    await eventually('the end of the sound', () => !isRecorded('headphones'));
  } finally {
    pactl('set-default-sink', 'speakers');
    pactl('unload-module', headphones);
  }
});

test('sound can be recorded again after the sound server was restarted', async () => {
  const socket = join(program.home, 'sound');
  const startSoundServer = () => {
    // There is one for each runtime folder. It would first start a message bus, and answer late.
    const noBus = { DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' };
    const env = { ...process.env, ...noBus, HOME: program.home, XDG_RUNTIME_DIR: program.home };
    const server = spawn('pulseaudio', soundServerArguments(socket), { env, stdio: 'ignore' });
    onTestFinished(() => void server.kill('SIGKILL'));
    return server;
  };
  const server = startSoundServer();
  await eventually('the sound server', () => existsSync(socket));
  const other = await Program.start({ PULSE_SERVER: `unix:${socket}` });
  onTestFinished(() => other.stop());
  await inBar(
    `const options = { cursor: 'never', maxWidth: 3840, maxHeight: 2160, frameRate: 30, audio: true };
    globalThis.opened = await quillaryBridge.openDesktopStream('screen:linux-portal', options);
    globalThis.sound = opened.stream.getAudioTracks()[0];`,
    other,
  );
  server.kill('SIGKILL');
  await eventually('the end of the sound', () =>
    inBar(`return sound.readyState === 'ended'`, other),
  );
  startSoundServer();
  await eventually('new sound', () =>
    inBar(`return (await opened.reopenSound()).readyState === 'live'`, other),
  );
});
