import type { Stereo } from '../../scene/audio/stereo';
import { ExportStream } from '../ExportStream';
import { type AudioEdit, type AudioSource, getSourceDurationMs } from './audioEdit';
import { countSamples, mixSound } from './mixSound';
import type { EditedAudio } from './nativeAudioPlan';
import { planSound } from './planSound';
import { EXPORT_AUDIO_SAMPLE_RATE } from './SoundFile';
import { createWavHeader, toPcm } from './wavFile';

/** Makes the sound of one export. */
export class AudioProcessor {
  private isCancelled = false;

  /** `onProgress` gets fractions from 0 to 1. */
  constructor(private readonly onProgress: (fraction: number) => void = () => {}) {}

  /**
   * Writes the mix into a WAV file of the main process, which puts it into the video and deletes it.
   * An export that ends before that has to discard it.
   */
  async renderEditedAudioTrack(edit: AudioEdit, source: AudioSource): Promise<EditedAudio> {
    const sampleCount = countSamples(planSound(edit, source).durationMs);
    const file = await ExportStream.open('wav');
    try {
      let position = 0;
      const append = async (data: Uint8Array) => {
        await file.write(position, data);
        position += data.length;
      };
      await append(createWavHeader(sampleCount, EXPORT_AUDIO_SAMPLE_RATE));
      for await (const block of this.mix(edit, source)) await append(toPcm(block));
      return { editedAudioPath: (await file.close()).tempPath };
    } finally {
      await file.abort();
    }
  }

  /** Everything that awaits the sound then fails with the error "Export cancelled". */
  cancel(): void {
    this.isCancelled = true;
  }

  private async *mix(edit: AudioEdit, source: AudioSource): AsyncGenerator<Stereo> {
    const plan = planSound(edit, source);
    const total = countSamples(plan.durationMs);
    let mixed = 0;
    this.onProgress(0);
    for await (const block of mixSound(plan, getSourceDurationMs(source) / 1000)) {
      if (this.isCancelled) throw new Error('Export cancelled');
      yield block;
      mixed += block[0].length;
      this.onProgress(mixed / total);
    }
  }
}
