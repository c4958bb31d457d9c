import { awaitedLater } from '../../../bridge/awaitedLater';
import type { CursorType } from '../../../bridge/records/recording';
import type { Film } from '../../mediaTiming/film';
import { countFilmFrames } from '../../mediaTiming/filmFrames';
import type { CursorImage } from '../../scene/cursor/CursorPicture';
import { type CursorAsset, getCursorAsset } from '../../scene/cursor/cursorAssets';
import type { StreamingDecoder } from '../../scene/media/StreamingDecoder';
import type { SharedEncoder, SharedFrames } from '../encode/videoRoute';
import { toFrameTimes } from '../picture/frameContent';
import { SceneScript } from '../picture/SceneScript';
import type { ExportRendererConfig } from '../types';
import type { LaneSupplies } from './LaneSupplies';
import type { LaneWorker } from './LaneWorker';
import type { LaneEncoderSetup, LaneFrame, LaneSetup, Stretch } from './laneMessages';
import { PacketQueue } from './PacketQueue';
import { packPictures } from './packPictures';
import { chooseStretchLength, isStretchOver, LONGEST_SECONDS } from './stretchLength';

interface LanesRequest {
  look: ExportRendererConfig;
  /** The caller keeps and closes them. */
  supplies: LaneSupplies;
  film: Film;
  frameRate: number;
  decoder: StreamingDecoder;
  encoding: SharedEncoder | SharedFrames;
}

/**
 * Exports different stretches of a video at the same time, each in a thread that decodes, draws and
 * encodes. The page says what every frame shows, because that depends on the frames before.
 */
export class ExportLanes {
  /** Null when the lanes send drawn frames to x264 instead of encoding them. */
  private readonly packets: PacketQueue | null;
  private frameCount = 0;
  private readonly lanes: { worker: LaneWorker; opened: Promise<void> }[] = [];
  private onFrame: (finishedFrames: number) => void = () => {};

  private constructor(
    private readonly request: LanesRequest,
    private readonly script: SceneScript,
  ) {
    const { encoding } = request;
    this.packets = 'write' in encoding ? new PacketQueue(encoding.write) : null;
  }

  /** Rejects when something in the edit can only be drawn by the page. */
  static async open(request: LanesRequest, count: number): Promise<ExportLanes> {
    const { look, supplies } = request;
    const lanes = new ExportLanes(request, await SceneScript.open(look));
    try {
      const cursorImages = await copyCursorImages(look);
      for (const worker of supplies.workers.slice(0, count)) {
        await lanes.addLane(worker, cursorImages);
      }
      supplies.layers.background.forgetPicture();
      // Drawing begins with the first lane that is ready; the others join in later.
      await Promise.any(lanes.lanes.map(({ opened }) => opened));
      return lanes;
    } catch (error) {
      lanes.close();
      throw error;
    }
  }

  async run(onFrame: (finishedFrames: number) => void): Promise<void> {
    this.onFrame = onFrame;
    const stretches = readAhead(this.writeStretches());
    await Promise.all(
      this.lanes.map(async ({ worker, opened }) => {
        // A lane that gets no memory is left out, and the others do its work.
        const isOpen = await opened.then(() => true).catch(() => false);
        if (!isOpen) return;
        // All lanes take their stretches from the same queue.
        for await (const { index, frames } of stretches) {
          const [packed, pictures] = await packPictures(frames);
          await worker.call('draw', { index, frames: packed }, pictures);
          await this.packets?.waitForRoom();
        }
        await worker.call('finish');
      }),
    );
    await this.packets?.finish();
  }

  close(): void {
    for (const { worker } of this.lanes) worker.close();
  }

  private async addLane(
    worker: LaneWorker,
    cursorImages: LaneSetup['cursorImages'],
  ): Promise<void> {
    const [setup, transfer] = await this.prepareSetup(cursorImages);
    worker.onPacket = (packet) => {
      this.packets?.add(packet);
      this.countFrames(1);
    };
    const opened = awaitedLater(worker.call('open', setup, transfer));
    this.lanes.push({ worker, opened });
  }

  private async *writeStretches(): AsyncGenerator<Stretch, void, undefined> {
    const { decoder, film, frameRate } = this.request;
    const total = countFilmFrames(film, frameRate);
    const laneCount = this.lanes.length;
    const longestSeconds = LONGEST_SECONDS[this.packets ? 'browser' : 'x264'];
    let frames: LaneFrame[] = [];
    let wanted = 0;
    let count = 0;
    for await (const { frame, pictureMs, isKeyPicture } of decoder.planAll(film, frameRate)) {
      const left = total - frame.index;
      const length = frames.length;
      if (length > 0 && isStretchOver({ length, wanted, left, isKeyPicture })) {
        yield { index: count, frames };
        frames = [];
        count++;
      }
      // Every lane gets stretches of the same length.
      if (frames.length === 0 && count % laneCount === 0) {
        wanted = chooseStretchLength(left, laneCount, frameRate, longestSeconds);
      }
      const times = toFrameTimes(frame);
      this.packets?.expect(times.timestamp);
      frames.push({ ...times, pictureMs, script: await this.script.write(frame, pictureMs) });
    }
    yield { index: count, frames };
  }

  private async prepareSetup(
    cursorImages: LaneSetup['cursorImages'],
  ): Promise<[LaneSetup, Transferable[]]> {
    const { look, supplies, decoder } = this.request;
    const { film, zoomRegions, annotationRegions, autoCaptions, cursorTelemetry, ...rest } = look;
    const recording = decoder.share();
    const layers = await supplies.layers.share();
    const { background, webcam } = layers;
    const encoder = this.shareEncoder();
    const setup: LaneSetup = {
      look: rest,
      layers,
      recording,
      encoder,
      cursorImages,
    };
    return [
      setup,
      [
        recording.port,
        ...(webcam ? [webcam.port] : []),
        'video' in background ? background.video.port : background.picture,
        ...('port' in encoder ? [encoder.port] : []),
      ],
    ];
  }

  private shareEncoder(): LaneEncoderSetup {
    const { encoding } = this.request;
    if ('settings' in encoding) return { ...encoding.settings, maxQueue: 2 };
    return { port: encoding.connect((count) => this.countFrames(count)) };
  }

  private countFrames(count: number): void {
    this.frameCount += count;
    this.onFrame(this.frameCount);
  }
}

/** Fetches the next item before it is asked for. */
async function* readAhead<Item>(items: AsyncGenerator<Item, void, undefined>) {
  let coming = items.next();
  for (;;) {
    const { value, done } = await coming;
    if (done) return;
    coming = awaitedLater(items.next());
    yield value;
  }
}

/** Only the shapes that the film shows: each takes up to 4 MB in every lane. */
async function copyCursorImages({
  cursorStyle,
  cursorTelemetry,
}: ExportRendererConfig): Promise<Map<CursorType, CursorImage>> {
  const shown = new Set<CursorType>(['arrow']);
  for (const { cursorType } of cursorTelemetry ?? []) if (cursorType) shown.add(cursorType);
  const copies = new Map<CursorAsset, CursorImage>();
  const images = new Map<CursorType, CursorImage>();
  for (const type of shown) {
    const asset = getCursorAsset(cursorStyle, type);
    const copy = copies.get(asset) ?? { ...asset, image: await createImageBitmap(asset.image) };
    copies.set(asset, copy);
    images.set(type, copy);
  }
  return images;
}
