import { createStore, type StoreApi } from 'zustand/vanilla';
import type { EncoderSupport, SupportedSourceDimensions } from '../../export/encode/encoderSupport';
import {
  calculateOutputDimensions,
  computeAspectTargetSize,
  computeQualityDimensions,
} from '../../export/exportSize';
import type { Size } from '../../export/types';
import type { ExportQuality } from '../../project/exportOptions';
import { GIF_SIZE_PRESETS } from '../../project/exportOptions';
import { computeFrameLayout } from '../../scene/frame/frameLayout';
import type { EditorStores } from '../document/editorStores';

/** How large exports of the open edit become. */
export interface ExportDimensions {
  /**
   * True when no larger size is offered because the recording would have to be enlarged for it; the menu
   * explains that.
   */
  isSmallRecording: boolean;
  gifOutputDimensions: Size;
  mp4OutputDimensions: Readonly<Record<ExportQuality, Size>>;
}

export interface ExportDimensionsFollower {
  /** For the export menu: up to date while it is connected. */
  readonly dimensions: StoreApi<ExportDimensions>;
  /** Fails when there is no encoder. */
  ensureSupportedMp4SourceDimensions(frameRate: number): Promise<SupportedSourceDimensions>;
  /** Starts to follow the edit; returns the way to stop. */
  connect(): () => void;
}

/** While the crop is dragged, its size changes faster than an encoder can be asked. */
const DRAG_PAUSE_MS = 200;

/** What the size of a video export depends on. */
interface Facts {
  source: Size;
  target: Size;
  aspectRatio: string;
  frameRate: number;
}

const isSameSize = (a: Size, b: Size) => a.width === b.width && a.height === b.height;

/** Only the crop has changed. */
function isCropDrag(before: Facts, now: Facts): boolean {
  return (
    before.aspectRatio === 'native' &&
    now.aspectRatio === 'native' &&
    before.frameRate === now.frameRate &&
    isSameSize(before.source, now.source)
  );
}

function isSame(before: Facts, now: Facts): boolean {
  return (
    before.aspectRatio === now.aspectRatio &&
    before.frameRate === now.frameRate &&
    isSameSize(before.source, now.source) &&
    isSameSize(before.target, now.target)
  );
}

export function createExportDimensions(
  stores: Pick<EditorStores, 'ui' | 'parts' | 'appearance' | 'exportSettings'>,
  support: Pick<EncoderSupport, 'findSupportedDimensions'>,
): ExportDimensionsFollower {
  const { ui, parts, appearance, exportSettings } = stores;

  const readFacts = (): Facts => {
    const { isPreviewReady, aspectRatio } = ui.getState();
    const video = isPreviewReady ? parts.videoPlaybackRef.current?.video : null;
    const source = { width: video?.videoWidth || 1920, height: video?.videoHeight || 1080 };
    const { cropRegion } = appearance.getState();
    return {
      source,
      target: computeAspectTargetSize(source.width, source.height, aspectRatio, cropRegion),
      aspectRatio,
      frameRate: exportSettings.getState().mp4FrameRate,
    };
  };

  /** Whether the recording has fewer pixels than a video in full HD shows of it. */
  const isTooSmall = ({ source, target }: Facts) => {
    const { cropRegion, padding } = appearance.getState();
    const { scale } = computeFrameLayout({
      ...target,
      padding,
      cropRegion,
      videoWidth: source.width,
      videoHeight: source.height,
    });
    const missing = 1080 / Math.min(target.width, target.height);
    return missing > 1 && scale * missing > 1;
  };

  const sizesOf = (facts: Facts, base: Size): ExportDimensions => {
    const { target } = facts;
    const scaled = (quality: ExportQuality) =>
      computeQualityDimensions(base.width, base.height, quality);
    return {
      isSmallRecording: isTooSmall(facts),
      gifOutputDimensions: calculateOutputDimensions(
        target.width,
        target.height,
        exportSettings.getState().gifSizePreset,
        GIF_SIZE_PRESETS,
      ),
      mp4OutputDimensions: {
        medium: scaled('medium'),
        good: scaled('good'),
        high: scaled('high'),
        source: scaled('source'),
      },
    };
  };

  const start = readFacts();
  const dimensions = createStore(() => sizesOf(start, start.target));

  return {
    dimensions,
    ensureSupportedMp4SourceDimensions: (frameRate) =>
      support.findSupportedDimensions(readFacts().target, frameRate),
    connect() {
      let latest: Facts | null = null;
      let base: Size = start.target;
      let timer: ReturnType<typeof setTimeout> | undefined;

      const probe = async (facts: Facts) => {
        const found = await support
          .findSupportedDimensions(facts.target, facts.frameRate)
          // A failure is shown when an export starts. Until then the menu shows the wanted size.
          .catch(() => null);
        if (!found || latest !== facts) return;
        base = found;
        dimensions.setState(sizesOf(facts, base));
      };
      const follow = () => {
        const facts = readFacts();
        if (!latest || !isSame(latest, facts)) {
          const pauseMs = latest && isCropDrag(latest, facts) ? DRAG_PAUSE_MS : 0;
          latest = facts;
          base = facts.target;
          clearTimeout(timer);
          if (pauseMs) timer = setTimeout(() => void probe(facts), pauseMs);
          else void probe(facts);
        }
        dimensions.setState(sizesOf(facts, base));
      };

      const stops = [
        ui.subscribe((now, before) => {
          if (
            now.isPreviewReady !== before.isPreviewReady ||
            now.aspectRatio !== before.aspectRatio
          ) {
            follow();
          }
        }),
        appearance.subscribe((now, before) => {
          if (now.cropRegion !== before.cropRegion || now.padding !== before.padding) follow();
        }),
        exportSettings.subscribe(follow),
      ];
      // The recording's size isn't known before its first picture, and asking an encoder would
      // delay that.
      if (ui.getState().isPreviewReady) follow();
      return () => {
        for (const stop of stops) stop();
        clearTimeout(timer);
        latest = null;
      };
    },
  };
}
