import type { SharedMedia } from '../../scene/media/MediaDemuxer';
import type { SurroundingsLook } from '../types';
import { BackgroundLayer, type SharedBackground } from './BackgroundLayer';
import { WebcamLayer } from './WebcamLayer';

/** What another thread needs to show the same background and webcam. */
export interface SharedLayers {
  background: SharedBackground;
  webcam: SharedMedia | null;
}

/** What is shown around the recording, which doesn't have to be known yet. */
export class SceneLayers {
  private constructor(
    readonly background: BackgroundLayer,
    readonly webcam: WebcamLayer | null,
  ) {}

  static async open(look: SurroundingsLook): Promise<SceneLayers> {
    const layers = [BackgroundLayer.open(look), WebcamLayer.open(look)] as const;
    return new SceneLayers(...(await Promise.all(layers)));
  }

  static async join(
    look: SurroundingsLook,
    { background, webcam }: SharedLayers,
  ): Promise<SceneLayers> {
    const layers = [
      BackgroundLayer.join(look, background),
      webcam && WebcamLayer.join(look, webcam),
    ] as const;
    return new SceneLayers(...(await Promise.all(layers)));
  }

  /** For one other thread; rejects when only the page can play one of the videos. */
  async share(): Promise<SharedLayers> {
    const webcam = (await this.webcam?.share()) ?? null;
    return { background: await this.background.share(), webcam };
  }

  close(): void {
    this.background.close();
    this.webcam?.close();
  }
}
