import { findBridge } from '../../bridge/page';
import type { AudioMuxOptions } from '../../bridge/records/nativeExport';
import { AudioProcessor, canProcessSound } from '../videoColorSpace/AudioProcessor';
import type { AudioEdit, AudioSource } from '../videoColorSpace/audioEdit';
import type { ExportMuxer } from '../videoColorSpace/ExportMuxer';
import {
  buildNativeAudioPlan,
  type EditedAudio,
  type NativeAudioPlan,
  toAudioMuxOptions,
} from '../videoColorSpace/nativeAudioPlan';
import type { ExportMeter } from './ExportMeter';
import type { ExportProgressMeter } from './ExportProgressMeter';

/** What the last steps of an export work with. */
export interface FinishingTools {
  meter: ExportMeter;
  progress: ExportProgressMeter;
}

/** How far an export is when only its sound is missing. */
const PICTURE_DONE = 99;

/** The sound of one export: put into the video here, or by FFmpeg in the main process. */
export class ExportSound {
  private readonly plan: NativeAudioPlan;
  private readonly processor: AudioProcessor;
  /** A file that waits for FFmpeg. */
  private rendered: EditedAudio | null = null;

  constructor(
    private readonly edit: AudioEdit,
    private readonly source: AudioSource,
    private readonly tools: FinishingTools,
  ) {
    this.plan = buildNativeAudioPlan(edit, source);
    this.processor = new AudioProcessor((fraction) =>
      tools.progress.reportFinalizing(PICTURE_DONE, fraction),
    );
  }

  get isSilent(): boolean {
    return this.plan.audioMode === 'none';
  }

  /** Whether `writeInto` can do it. */
  canBeMadeHere(): Promise<boolean> {
    return canProcessSound(this.plan);
  }

  writeInto(muxer: ExportMuxer): Promise<void> {
    return this.render('audioProcessingMs', 'audio processing', () =>
      this.processor.process(this.edit, this.source, muxer),
    );
  }

  /** What FFmpeg has to know; renders the sound first where FFmpeg can't make it. */
  async prepareForFfmpeg(): Promise<AudioMuxOptions> {
    const { plan } = this;
    if (plan.audioMode === 'edited-track' && plan.strategy === 'offline-render-fallback') {
      this.rendered = await this.render('editedAudioRenderMs', 'edited audio rendering', () =>
        this.processor.renderEditedAudioTrack(this.edit, this.source),
      );
    }
    return toAudioMuxOptions(plan, {
      outputDurationSec: this.tools.meter.effectiveDurationSec,
      editedAudio: this.rendered ?? undefined,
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

  private render<Result>(key: string, name: string, work: () => Promise<Result>): Promise<Result> {
    const { meter, progress } = this.tools;
    return meter.finishStage(
      {
        key,
        name,
        workload: 'audio',
        onWatchdogChanged: (watchdog) => {
          progress.watchdog = watchdog;
        },
      },
      work,
    );
  }
}
