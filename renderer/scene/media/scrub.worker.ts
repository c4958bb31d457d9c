import { ALL_FORMATS, EncodedPacketSink, Input } from 'mediabunny';
import { chooseDecoderConfig } from './FrameReader';
import { RecordingKeys } from './RecordingKeys';
import { openServedPlaces, readServedPlaces } from './ServedFile';
import type { ScrubAnswer, ScrubRequest } from './scrubMessages';

/** More pictures than the eye can follow would only take time from the page. */
const SHOWN_MS = 25;
/** Pictures are kept for the way back, which no decoder goes. */
const KEPT_STEP_MS = 250;
const MOST_KEPT_BYTES = 120e6;

interface Video {
  sink: EncodedPacketSink;
  keys: RecordingKeys | null;
  decoder: VideoDecoder;
}

/** The decoder needs hardly longer for the key picture of a recording. */
const DECODING_MS = 60;
/** A playhead that moves has another place by then. */
const MOVING_MS = 40;
/** To decode on so far is quicker than to look for another key picture. */
const NEAR_MS = 1000;

/** From a key picture towards the moment that is looked for. */
interface Way {
  packets: AsyncGenerator<EncodedVideoChunk, void>;
  isAtEnd: boolean;
  /** Microseconds. Until its picture comes, the decoder still gives out those of another way. */
  keyTimestamp: number | null;
  hasBegun: boolean;
  /** How long the latest picture is seen. */
  fromMs: number;
  toMs: number;
  /** No key picture lies between the first one and this moment. */
  endMs: number;
}

let video: Promise<Video> | null = null;
let wantedMs: number | null = null;
let isLooking = false;
let way: Way | null = null;
let shown: { ms: number; at: number } | null = null;
const decoded: VideoFrame[] = [];
const kept: VideoFrame[] = [];
/** Memory that was used before: the system takes longer to give out new memory than a picture needs. */
let pixels = new Uint8ClampedArray();
let copied = new Uint8Array();
/** Is called when the page has shown the latest picture. */
let onShown = () => {};
let onDecoded = () => {};
let onMoved = () => {};

const post = (answer: ScrubAnswer, transfer: Transferable[] = []) =>
  self.postMessage(answer, { transfer });

async function open(url: string): Promise<Video> {
  const input = new Input({ formats: ALL_FORMATS, source: openServedPlaces(url) });
  const track = await input.getPrimaryVideoTrack();
  if (!track || (await track.getRotation()) !== 0) throw new Error('The video lies on its side');
  const config = await chooseDecoderConfig({
    decoderConfig: await track.getDecoderConfig(),
    height: await track.getDisplayHeight(),
  });
  const decoder = new VideoDecoder({
    output(frame) {
      decoded.push(frame);
      onDecoded();
    },
    error: fail,
  });
  // One thread gives out a picture at once; several would first want more packets.
  decoder.configure({ ...config, optimizeForLatency: true });
  const keys = await RecordingKeys.open(readServedPlaces(url), track.id).catch(() => null);
  return { sink: new EncodedPacketSink(track), keys, decoder };
}

function fail(error: unknown): void {
  console.warn('No pictures while the playhead is dragged:', error);
  post({ kind: 'unable' });
}

/** In the memory of the worker, because some decoders stop while too many of their pictures are in use. */
async function copyFrame(frame: VideoFrame): Promise<VideoFrame | null> {
  const { format, timestamp, visibleRect } = frame;
  if (!format || !visibleRect) return null;
  const { width: codedWidth, height: codedHeight } = visibleRect;
  const size = frame.allocationSize();
  if (copied.length !== size) copied = new Uint8Array(size);
  const layout = await frame.copyTo(copied);
  const colorSpace = frame.colorSpace.toJSON();
  return new VideoFrame(copied, { format, timestamp, codedWidth, codedHeight, layout, colorSpace });
}

async function keep(frame: VideoFrame): Promise<void> {
  const isNear = ({ timestamp }: VideoFrame) =>
    Math.abs(timestamp - frame.timestamp) < 1000 * KEPT_STEP_MS;
  if (kept.some(isNear)) return;
  const copy = await copyFrame(frame);
  if (!copy) return;
  kept.push(copy);
  const most = Math.max(1, Math.floor(MOST_KEPT_BYTES / copy.allocationSize()));
  for (const old of kept.splice(0, kept.length - most)) old.close();
}

const distance = (ms: number) => Math.abs(ms - (wantedMs ?? ms));

/** Shows a picture that is nearer than the last one. */
async function offer(frame: VideoFrame): Promise<void> {
  const ms = frame.timestamp / 1000;
  const now = performance.now();
  if (wantedMs === null || !frame.visibleRect) return;
  const isThere = ms <= wantedMs && ms + (frame.duration ?? 0) / 1000 > wantedMs;
  if (shown?.ms === ms) return;
  const isNearer = !shown || distance(ms) < distance(shown.ms);
  const isSoon = shown !== null && now - shown.at < SHOWN_MS;
  if (!isThere && (isSoon || !isNearer)) return;
  const { width, height } = frame.visibleRect;
  const size = 4 * width * height;
  if (pixels.length !== size) pixels = new Uint8ClampedArray(size);
  await frame.copyTo(pixels, { format: 'RGBX' });
  shown = { ms, at: now };
  const isShown = new Promise<void>((resolve) => {
    onShown = resolve;
  });
  post({ kind: 'picture', pixels, width, height }, [pixels.buffer]);
  await isShown;
}

async function offerKept(): Promise<void> {
  const msOf = ({ timestamp }: VideoFrame) => timestamp / 1000;
  const [first, ...others] = kept;
  if (!first) return;
  await offer(others.reduce((a, b) => (distance(msOf(b)) < distance(msOf(a)) ? b : a), first));
}

async function takePictures(): Promise<void> {
  for (const frame of decoded.splice(0)) {
    if (way && frame.timestamp === way.keyTimestamp) way.hasBegun = true;
    if (way?.hasBegun) {
      way.fromMs = frame.timestamp / 1000;
      way.toMs = way.fromMs + (frame.duration ?? 0) / 1000;
      await offer(frame);
      if (frame.timestamp !== way?.keyTimestamp) await keep(frame);
    }
    frame.close();
  }
}

const isOnWay = (ms: number): boolean =>
  way !== null && way.fromMs <= ms && ms <= Math.max(way.endMs, way.toMs + NEAR_MS);

/** The key picture of a recording is there long before all that follows it. */
async function* readPackets(
  { sink, keys }: Video,
  momentMs: number,
): AsyncGenerator<EncodedVideoChunk, void> {
  const key = await keys?.find(momentMs);
  if (key) yield new EncodedVideoChunk({ type: 'key', timestamp: 1000 * key.ms, data: key.data });
  let packet = await sink.getKeyPacket(momentMs / 1000);
  // The list of key pictures may lack this one.
  const isKnown = key && packet && Math.abs(1000 * packet.timestamp - key.ms) < 1;
  if (isKnown) packet = await sink.getNextPacket(packet!);
  for (; packet; packet = await sink.getNextPacket(packet)) yield packet.toEncodedVideoChunk();
}

/** Whether another way would begin no nearer to the moment than this one has come. */
async function goesOn({ sink, keys }: Video, momentMs: number): Promise<boolean> {
  if (!way || way.fromMs > momentMs) return false;
  const packet = keys ? null : await sink.getKeyPacket(momentMs / 1000, { metadataOnly: true });
  const keyMs = keys?.findMs(momentMs) ?? 1000 * (packet?.timestamp ?? 0);
  if (keyMs > way.toMs) return false;
  way.endMs = momentMs;
  return true;
}

/** Answers false when nothing nearer to the moment can come. */
async function comeNearer(opened: Video, momentMs: number): Promise<boolean> {
  const isNew = !isOnWay(momentMs) && !(await goesOn(opened, momentMs));
  if (isNew) {
    await offerKept();
    const nothing = Number.NEGATIVE_INFINITY;
    way = {
      packets: readPackets(opened, momentMs),
      ...{ keyTimestamp: null, hasBegun: false, isAtEnd: false },
      ...{ fromMs: nothing, toMs: nothing, endMs: momentMs },
    };
  }
  if (!way || way.isAtEnd || way.toMs > momentMs) return false;
  // Also a playhead that never rests gets a picture of each place that was looked for.
  do await decodeNext(opened, way);
  while (!way.hasBegun && !way.isAtEnd);
  // What follows a key picture takes several times as long as the key picture of the next place.
  if (isNew && wantedMs === momentMs) await waitForMove();
  return true;
}

async function waitForMove(): Promise<void> {
  await new Promise<void>((resolve) => {
    onMoved = resolve;
    setTimeout(resolve, MOVING_MS);
  });
}

async function decodeNext({ decoder, keys }: Video, on: Way): Promise<void> {
  const { value: packet } = await on.packets.next();
  if (!packet) {
    on.isAtEnd = true;
    return;
  }
  const isDecoded = new Promise<void>((resolve) => {
    onDecoded = resolve;
  });
  decoder.decode(packet);
  while (decoder.decodeQueueSize > 1) {
    await new Promise((resolve) => decoder.addEventListener('dequeue', resolve, { once: true }));
  }
  if (keys && on.keyTimestamp === null) {
    await Promise.race([isDecoded, new Promise((resolve) => setTimeout(resolve, DECODING_MS))]);
  }
  on.keyTimestamp ??= packet.timestamp;
  await takePictures();
}

async function look(): Promise<void> {
  if (isLooking || !video) return;
  isLooking = true;
  try {
    const opened = await video;
    let foundMs: number | null = null;
    while (wantedMs !== null && wantedMs !== foundMs) {
      const soughtMs: number = wantedMs;
      if (!(await comeNearer(opened, soughtMs))) foundMs = soughtMs;
    }
  } catch (error) {
    fail(error);
  }
  isLooking = false;
  if (wantedMs === null) forget();
}

function forget(): void {
  way = null;
  shown = null;
  for (const frame of [...kept.splice(0), ...decoded.splice(0)]) frame.close();
}

self.onmessage = ({ data: request }: MessageEvent<ScrubRequest>) => {
  switch (request.kind) {
    case 'open':
      video = open(request.url);
      video.catch(fail);
      break;
    case 'look':
      wantedMs = request.momentMs;
      onMoved();
      void look();
      break;
    case 'shown':
      pixels = request.pixels;
      onShown();
      break;
    case 'rest':
      wantedMs = null;
      onMoved();
      if (!isLooking) forget();
      break;
  }
};
