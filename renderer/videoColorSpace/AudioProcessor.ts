import { openMedia } from '../EditorWindow/scene/media/MediaDemuxer';
import { isAacEncodingSupported, isPassthroughAudioCodec } from './aacEncoding';
import { type AudioEdit, type AudioSource, getSourceDurationMs } from './audioEdit';
import type { ExportMuxer } from './ExportMuxer';
import { ExportStream } from './ExportStream';
import { encodeSound } from './encodeSound';
import { countSamples, mixSound } from './mixSound';
import { buildNativeAudioPlan, type EditedAudio, type NativeAudioPlan } from './nativeAudioPlan';
import { planSound } from './planSound';
import { EXPORT_AUDIO_SAMPLE_RATE, type Stereo } from './SoundFile';
import { createWavHeader, toPcm } from './wavFile';

function passesThrough(plan: NativeAudioPlan): boolean {
  return plan.audioMode === 'copy-source' && isPassthroughAudioCodec(plan.audioSourceCodec);
}

/** Whether the editor can put the sound into the video itself. If not, FFmpeg does it afterwards. */
export async function canProcessSound(plan: NativeAudioPlan): Promise<boolean> {
  if (plan.audioMode === 'none') return false;
  if (passesThrough(plan)) return true;
  const isFasterInFfmpeg =
    plan.audioMode === 'edited-track' && plan.strategy === 'filtergraph-fast-path';
  return !isFasterInFfmpeg && (await isAacEncodingSupported());
}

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

  /** Puts the sound into the video's file, unchanged where that is right; see `canProcessSound`. */
  async process(edit: AudioEdit, source: AudioSource, muxer: ExportMuxer): Promise<void> {
    const plan = buildNativeAudioPlan(edit, source);
    if (plan.audioMode === 'none') return;
    if (passesThrough(plan)) await this.passSoundThrough(edit, source, muxer);
    else await encodeSound(this.mix(edit, source), muxer);
  }

  /** Whoever waits for the sound gets the error "Export cancelled". */
  cancel(): void {
    this.isCancelled = true;
  }

  private async *mix(edit: AudioEdit, source: AudioSource): AsyncGenerator<Stereo> {
    const plan = planSound(edit, source);
    const total = countSamples(plan.durationMs);
    let mixed = 0;
    this.onProgress(0);
    for await (const block of mixSound(plan, getSourceDurationMs(source) / 1000)) {
      this.checkCancelled();
      yield block;
      mixed += block[0].length;
      this.onProgress(mixed / total);
    }
  }

  private async passSoundThrough(
    { videoUrl }: AudioEdit,
    source: AudioSource,
    muxer: ExportMuxer,
  ): Promise<void> {
    const demuxer = await openMedia(videoUrl);
    try {
      const decoderConfig = demuxer.info.audio?.decoderConfig ?? undefined;
      const durationUs = 1000 * getSourceDurationMs(source);
      for await (const packet of demuxer.readPackets({ track: 'audio' })) {
        this.checkCancelled();
        await muxer.addAudioChunk(new EncodedAudioChunk(packet), { decoderConfig });
        this.onProgress(Math.min(1, Math.max(0, packet.timestamp / durationUs)));
      }
      this.onProgress(1);
    } finally {
      demuxer.destroy();
    }
  }

  private checkCancelled(): void {
    if (this.isCancelled) throw new Error('Export cancelled');
  }
}
