import { type CursorType, cursorTypes } from '../../../bridge/records/recording';
import type { Film } from '../../mediaTiming/film';
import type { CursorImage } from '../../scene/cursor/CursorPicture';
import { type CursorAsset, getCursorAsset } from '../../scene/cursor/cursorAssets';
import type { StreamingDecoder } from '../../scene/media/StreamingDecoder';
import type { SharedEncoding } from '../encode/videoRoute';
import { ExportScene } from '../picture/ExportScene';
import { toFrameTimes } from '../picture/frameContent';
import { SceneScript } from '../picture/SceneScript';
import type { ExportRendererConfig } from '../types';
import { LaneWorker } from './LaneWorker';
import type { LaneFrame, LaneSetup } from './laneMessages';
import { PacketQueue } from './PacketQueue';
import { packPictures } from './packPictures';

export interface LanesRequest {
  look: ExportRendererConfig;
  film: Film;
  frameRate: number;
  decoder: StreamingDecoder;
  encoding: SharedEncoding;
}

/**
 * Exports different stretches of a video at the same time, each in a thread that decodes, draws and
 * encodes. The page says what every frame shows, because that depends on the frames before.
 */
export class ExportLanes {
  private readonly packets: PacketQueue;
  private readonly lanes: LaneWorker[] = [];
  private onFrame: (finishedFrames: number) => void = () => {};

  private constructor(
    private readonly request: LanesRequest,
    private readonly script: SceneScript,
    private readonly scene: ExportScene,
  ) {
    this.packets = new PacketQueue(request.encoding.write);
  }

  /** Rejects when something in the edit can only be drawn by the page. */
  static async open(request: LanesRequest, count: number): Promise<ExportLanes> {
    const { look } = request;
    const parts = [SceneScript.open(look), ExportScene.open(look)] as const;
    const lanes = new ExportLanes(request, ...(await Promise.all(parts)));
    try {
      await Promise.all(Array.from({ length: count }, () => lanes.addLane()));
      return lanes;
    } catch (error) {
      lanes.close();
      throw error;
    }
  }

  async run(onFrame: (finishedFrames: number) => void): Promise<void> {
    this.onFrame = onFrame;
    const stretches = this.writeStretches();
    await Promise.all(
      this.lanes.map(async (lane) => {
        // They all take from the same queue.
        for await (const frames of stretches) {
          await lane.call('draw', ...(await packPictures(frames)));
          await this.packets.waitForRoom();
        }
        await lane.call('finish');
      }),
    );
    await this.packets.finish();
  }

  close(): void {
    for (const lane of this.lanes) lane.close();
    this.scene.close();
  }

  private async addLane(): Promise<void> {
    const [setup, transfer] = await this.prepareSetup();
    const lane = new LaneWorker((packet) => {
      this.packets.add(packet);
      this.onFrame(this.packets.count);
    });
    this.lanes.push(lane);
    await lane.call('open', setup, transfer);
  }

  private async *writeStretches(): AsyncGenerator<LaneFrame[], void, undefined> {
    const { decoder, film, frameRate, encoding } = this.request;
    let frames: LaneFrame[] = [];
    for await (const { frame, pictureMs } of decoder.planAll(film, frameRate)) {
      const times = toFrameTimes(frame);
      this.packets.expect(times.timestamp);
      frames.push({ ...times, pictureMs, script: await this.script.write(frame) });
      if (frames.length < encoding.settings.keyFrameInterval) continue;
      yield frames;
      frames = [];
    }
    if (frames.length > 0) yield frames;
  }

  private async prepareSetup(): Promise<[LaneSetup, Transferable[]]> {
    const { look, decoder, encoding } = this.request;
    const { zoomRegions, annotationRegions, autoCaptions, cursorTelemetry, ...rest } = look;
    const scene = await this.scene.share();
    const recording = decoder.share();
    const { background, webcam } = scene;
    const setup: LaneSetup = {
      look: rest,
      scene,
      recording,
      encoder: { ...encoding.settings, maxQueue: 2 },
      cursorImages: await copyCursorImages(look.cursorStyle),
    };
    const ports = [recording, webcam, 'video' in background ? background.video : null];
    return [setup, ports.flatMap((media) => media?.port ?? [])];
  }
}

async function copyCursorImages(style: string): Promise<Map<CursorType, CursorImage>> {
  const copies = new Map<CursorAsset, CursorImage>();
  const images = new Map<CursorType, CursorImage>();
  for (const type of cursorTypes) {
    const asset = getCursorAsset(style, type);
    const copy = copies.get(asset) ?? { ...asset, image: await createImageBitmap(asset.image) };
    copies.set(asset, copy);
    images.set(type, copy);
  }
  return images;
}
