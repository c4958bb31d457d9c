import { findBridge } from '../../../bridge/page';
import { isVideoWallpaper } from '../../project/wallpapers';
import { resolveLocalMediaPath } from '../../scene/media/mediaReferences';
import type { VideoExportConfig } from '../types';

/**
 * What of an edit only the page can draw; nothing where the main process can render it whole. A program
 * for graphics cards draws cursor and zooms too, but no click effects.
 */
export function findSkipReasons(config: VideoExportConfig, hasCardProgram: boolean): string[] {
  const { film, width, height, webcam, cursorTelemetry, autoCaptions } = config;
  const { nativeStaticLayoutExport, nativeStaticLayoutExportCancel } = findBridge();
  const lastPassage = film.stretches.at(-1)?.passage ?? 0;
  const hasCursor = config.showCursor && cursorTelemetry.length > 0;
  const reasons: Record<string, boolean> = {
    'native-static-api-unavailable': !nativeStaticLayoutExport || !nativeStaticLayoutExportCancel,
    'missing-source-path': resolveLocalMediaPath(config.videoUrl) === null,
    'odd-output-dimensions': width % 2 !== 0 || height % 2 !== 0,
    'unsupported-background-video': isVideoWallpaper(config.wallpaper),
    'native-cursor-requires-windows-gpu': hasCursor && !hasCardProgram,
    // They are drawn without the cursor, too.
    'unsupported-cursor-click-effect':
      cursorTelemetry.length > 0 && config.cursorClickEffect !== 'none',
    'unsupported-native-trim-timeline': lastPassage > 0,
    'native-zoom-requires-windows-gpu': config.zoomRegions.flat().length > 0 && !hasCardProgram,
    'unsupported-annotation-overlay': config.annotationRegions.flat().length > 0,
    'unsupported-caption-overlay':
      config.autoCaptionSettings.enabled && autoCaptions.flat().length > 0,
    'native-webcam-style-mismatch': webcam.enabled && config.webcamUrl !== null,
  };
  return Object.keys(reasons).filter((reason) => reasons[reason]);
}
