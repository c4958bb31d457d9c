import { awaitedLater } from '../../../bridge/awaitedLater';
import { findBridge } from '../../../bridge/page';
import type { AudioMuxOptions } from '../../../bridge/records/nativeExport';
import type { FinishedVideo } from '../encode/videoRoute';
import type { FinishingTools } from '../progress/FinishingTools';
import { AudioProcessor } from './AudioProcessor';
import type { AudioEdit, AudioSource } from './audioEdit';
import { checkSounds } from './mixSound';
import {
  buildNativeAudioPlan,
  type EditedAudio,
  type NativeAudioPlan,
  toAudioMuxOptions,
} from './nativeAudioPlan';
import { planSound } from './planSound';

/** How far an export is when only its sound is missing. */
const PICTURE_DONE = 99;

/**
 * The sound of one export, for FFmpeg in the main process to put into the video: most browsers can't
 * write the sound of an MP4 file.
 */
export class ExportSound {
  private readonly plan: NativeAudioPlan;
  private readonly processor: AudioProcessor;
  /** The mix, when the editor itself has to make it. */
  private mixing: Promise<EditedAudio> | null = null;
  /** A finished file that FFmpeg hasn't taken yet. */
  private rendered: EditedAudio | null = null;
  /** The picture is finished, and the export waits for the sound. */
  private isAwaited = false;

  constructor(
    private readonly edit: AudioEdit,
    private readonly source: AudioSource,
    private readonly tools: FinishingTools,
  ) {
    this.plan = buildNativeAudioPlan(edit, source);
    this.processor = new AudioProcessor((fraction) => {
      if (this.isAwaited) tools.progress.reportFinalizing(PICTURE_DONE, fraction);
    });
  }

  private get isSilent(): boolean {
    return this.plan.audioMode === 'none';
  }

  private get isMixed(): boolean {
    return 'strategy' in this.plan && this.plan.strategy === 'offline-render-fallback';
  }

  /** Fails when a sound file is missing or can't be decoded. */
  check(): Promise<void> {
    return checkSounds(planSound(this.edit, this.source), this.isMixed);
  }

  /** What FFmpeg can make of the files while the video is drawn; null where the editor has to mix them. */
  describeForFfmpeg(): AudioMuxOptions | null {
    if (this.isSilent || this.isMixed) return null;
    const outputDurationSec = this.tools.meter.effectiveDurationSec;
    return toAudioMuxOptions(this.plan, { outputDurationSec });
  }

  /** Begins with what takes a third of the time of a long export, so that it is ready with the picture. */
  startMixing(): void {
    if (!this.isMixed) return;
    this.mixing = awaitedLater(this.mix());
  }

  /** Answers the video with this sound. The silent one goes once that is there. */
  async addTo(video: FinishedVideo): Promise<FinishedVideo> {
    if (this.isSilent || video.hasSound) return video;
    this.isAwaited = true;
    const { meter } = this.tools;
    const { muxExportedVideoAudioFromPath, muxExportedVideoAudio } = findBridge();
    const options = await this.prepareForFfmpeg();
    const reply = await meter.finishStage(
      { key: 'ffmpegAudioMuxMs', name: 'FFmpeg audio muxing' },
      async () =>
        video.tempFilePath !== undefined
          ? muxExportedVideoAudioFromPath?.(video.tempFilePath, options)
          : muxExportedVideoAudio?.(new Uint8Array(await video.blob.arrayBuffer()), options),
    );
    if (!reply) throw new Error('FFmpeg audio fallback is unavailable in this environment.');
    if (!reply.success) throw new Error(reply.error || 'Failed to mux exported audio with FFmpeg');
    // Where the main process has rendered the picture, too, it has told of that already.
    const breakdown = Object(meter.stages.ffmpegAudioMuxBreakdown);
    meter.stages.ffmpegAudioMuxBreakdown = { ...breakdown, ...reply.metrics };
    return { tempFilePath: reply.tempPath };
  }

  /** What FFmpeg has to know; renders the sound first where FFmpeg can't make it. */
  private async prepareForFfmpeg(): Promise<AudioMuxOptions> {
    return toAudioMuxOptions(this.plan, {
      outputDurationSec: this.tools.meter.effectiveDurationSec,
      editedAudio: this.isMixed ? await this.awaitMix() : undefined,
    });
  }

  /** Ends the work and leaves no file behind, also where FFmpeg hasn't got to it. */
  close(): void {
    this.processor.cancel();
    if (!this.rendered) return;
    findBridge()
      .discardExportedTemp?.(this.rendered.editedAudioPath)
      .catch(() => {});
    this.rendered = null;
  }

  private async mix(): Promise<EditedAudio> {
    const wav = await this.processor.renderEditedAudioTrack(this.edit, this.source);
    this.rendered = wav;
    const reply = await findBridge()
      .encodeExportedAudio?.(wav.editedAudioPath)
      .catch(() => null);
    // Otherwise it is encoded when it gets to the picture.
    if (reply?.success) this.rendered = { editedAudioPath: reply.tempPath };
    return this.rendered;
  }

  private awaitMix(): Promise<EditedAudio> {
    const { meter, progress } = this.tools;
    return meter.finishStage(
      {
        key: 'editedAudioRenderMs',
        name: 'FFmpeg edited audio rendering',
        onWatchdogChanged: (watchdog) => {
          progress.watchdog = watchdog;
        },
      },
      () => this.mixing ?? this.mix(),
    );
  }
}
