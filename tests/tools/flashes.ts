import { execFileSync } from 'node:child_process';
import type { X11Connection } from '../../shell/real/x11/connection';

/** What flashes is black for so long, then white, in step with the clock. */
const flashMs = 400;

export interface Place {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Flashes on the screen until the returned function is called. */
export function showFlashes(x11: X11Connection, { x, y, width, height }: Place): () => void {
  const id = x11.newId();
  const noFrame = { overrideRedirect: true };
  x11.tell('CreateWindow', id, x11.root, x, y, width, height, 0, 0, 0, 0, noFrame);
  x11.tell('MapWindow', id);
  let timer: NodeJS.Timeout;
  const flash = () => {
    const isWhite = Math.floor(Date.now() / flashMs) % 2 === 1;
    x11.tell('ChangeWindowAttributes', id, { backgroundPixel: isWhite ? 0xffffff : 0 });
    x11.tell('ClearArea', id, 0, 0, 0, 0, 0);
    timer = setTimeout(flash, flashMs - (Date.now() % flashMs));
  };
  flash();
  return () => {
    clearTimeout(timer);
    x11.tell('DestroyWindow', id);
  };
}

/**
 * Run in a page, it makes flashes what the page sees through its camera, which `plugCamera` unplugs and
 * plugs in again.
 */
export const flashingCamera = `
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: 640, height: 360 });
  const context = canvas.getContext('2d');
  const camera = canvas.captureStream(30);
  setInterval(() => {
    context.fillStyle = Math.floor(Date.now() / ${flashMs}) % 2 === 1 ? 'white' : 'black';
    context.fillRect(0, 0, 640, 360);
  }, 5);
  const devices = navigator.mediaDevices;
  const [open, list] = [devices.getUserMedia.bind(devices), devices.enumerateDevices.bind(devices)];
  const device = { kind: 'videoinput', deviceId: 'flashes', groupId: '', label: 'Flashes' };
  let isPlugged = true;
  devices.enumerateDevices = async () => [...(await list()), ...(isPlugged ? [device] : [])];
  globalThis.cameraTracks = [];
  globalThis.plugCamera = (isIn) => {
    isPlugged = isIn;
    for (const track of isIn ? [] : cameraTracks) {
      track.stop();
      track.dispatchEvent(new Event('ended'));
    }
  };
  devices.getUserMedia = async (wanted) => {
    if (!wanted.video) return open(wanted);
    if (!isPlugged) throw new DOMException('It is not plugged in', 'NotFoundError');
    const stream = camera.clone();
    cameraTracks.push(...stream.getTracks());
    return stream;
  };
`;

/** Writes a tone as long as flashes are white, and makes up for the time that it did not get. */
const writeTicks = `
  onmessage = ({ data: writable }) => {
    const sound = writable.getWriter();
    const [sampleRate, numberOfFrames] = [48000, 480];
    let heardUntil = Date.now();
    setInterval(() => {
      for (; heardUntil + 10 <= Date.now(); heardUntil += 10) {
        const isWhite = Math.floor(heardUntil / ${flashMs}) % 2 === 1;
        const wave = (_, index) => 0.5 * Math.sin((2 * Math.PI * 1000 * index) / sampleRate);
        const data = new Float32Array(numberOfFrames).map(isWhite ? wave : () => 0);
        const timestamp = heardUntil * 1000;
        const format = { format: 'f32', sampleRate, numberOfFrames, numberOfChannels: 1 };
        sound.write(new AudioData({ ...format, timestamp, data }));
      }
    }, 10);
  };
`;

/** Run in a page, it makes that tone what the page hears, also while the page itself is busy. */
export const tickingMicrophone = `
  const microphone = new MediaStreamTrackGenerator({ kind: 'audio' });
  const source = new Blob([${JSON.stringify(writeTicks)}]);
  const { writable } = microphone;
  new Worker(URL.createObjectURL(source)).postMessage(writable, [writable]);
  navigator.mediaDevices.getUserMedia = async () => new MediaStream([microphone.clone()]);
`;

export interface Flash {
  atMs: number;
  isWhite: boolean;
}

/** When a part of a video turns white or black, on the video's own clock. */
export function findFlashes(path: string, { x, y, width, height }: Place): Flash[] {
  const readTimes = ['-select_streams', 'v', '-show_entries', 'packet=pts_time', '-of', 'csv=p=0'];
  const times = execFileSync('ffprobe', ['-v', 'error', ...readTimes, path], { encoding: 'utf8' });
  const onePixel = `crop=${width}:${height}:${x}:${y},scale=1:1:flags=area,format=gray`;
  const pixels = execFileSync('ffmpeg', [
    // FFmpeg would warn of frames that lie closer together than its clock can tell.
    ...['-v', 'fatal', '-i', path, '-vf', onePixel],
    ...['-fps_mode', 'passthrough', '-f', 'rawvideo', '-'],
  ]);
  const frames = times
    .trim()
    .split('\n')
    .map((time, index) => ({
      atMs: Number.parseFloat(time) * 1000,
      isWhite: pixels[index]! > 127,
    }));
  return frames.filter(({ isWhite }, index) => index > 0 && isWhite !== frames[index - 1]!.isWhite);
}

/** Lost frames make a flash late, by much on a busy machine; nothing makes it this early. */
const earliestMs = 150;

/** By how much a flash comes late when a video's clock says that it is now `epochMs`. */
export function lateness(epochMs: number, { isWhite }: Pick<Flash, 'isWhite'>): number {
  const period = 2 * flashMs;
  const sinceFlash = (epochMs - (isWhite ? flashMs : 0)) % period;
  return sinceFlash > period - earliestMs ? sinceFlash - period : sinceFlash;
}

/** Tells how late flashes are, but for those whose frames were lost. */
export const lowerQuartile = (values: number[]) =>
  values.toSorted((a, b) => a - b)[values.length >> 2]!;
