import type { OutputMs, SourceMs } from '../../mediaTiming/clocks';
import type { FilmMoment } from '../../mediaTiming/filmFrames';
import { getCaptionFontFamily } from '../../project/captionDefaults';
import type { AnnotationRegion } from '../../project/types';
import {
  type AnnotationAssets,
  preloadAnnotationImages,
} from '../../scene/annotations/annotationImages';
import {
  activeAnnotationsAt,
  annotationScale,
  placeAnnotation,
} from '../../scene/annotations/annotationPlacement';
import { drawAnnotationContent } from '../../scene/annotations/drawAnnotationContent';
import { computeCaptionBox, drawCaptionBox } from '../../scene/captions/captionBox';
import { captionFont, forgetTextWidths } from '../../scene/captions/captionTextMeasurer';
import { toFontStack } from '../../scene/fontFamily';
import type { MaskRect } from '../../scene/frame/frameLayout';
import type { Rect } from '../../scene/geometry';
import type { ExportRendererConfig } from '../types';
import { createPictureCanvas } from './FrameCanvas';
import type { FrameContent, PlacedPicture } from './frameContent';

/** How long an export waits for a font that comes from the web. */
const FONT_TIMEOUT_MS = 3000;

/**
 * A canvas doesn't wait for fonts, so the first frames would be drawn in another one. A font from the web comes
 * in a file for each script, of which only those are loaded that the text needs.
 */
async function loadFonts({
  annotationRegions,
  autoCaptions,
  autoCaptionSettings,
}: ExportRendererConfig) {
  const texts = annotationRegions
    .flat()
    .filter(({ type }) => type === 'text')
    .map(({ style, content }) => ({
      font: `${style.fontStyle} ${style.fontWeight} 16px ${toFontStack(style.fontFamily)}`,
      text: content,
    }));
  const captionFamily = autoCaptionSettings.fontFamily || getCaptionFontFamily();
  texts.push({
    font: captionFont(16, captionFamily),
    text: autoCaptions
      .flat()
      .map(({ text }) => text)
      .join(''),
  });
  await Promise.race([
    Promise.allSettled(
      texts.map(({ font, text }) => document.fonts.load(font, [...new Set(text)].join(''))),
    ),
    new Promise((resolve) => setTimeout(resolve, FONT_TIMEOUT_MS)),
  ]);
  forgetTextWidths();
}

/** Browsers refuse much larger canvases. */
const LARGEST_CANVAS_PX = 4096;

/**
 * The pictures of annotations and captions. Each is drawn once and then moved: letters that are drawn
 * anew for every step of a zoom or a fade would jitter.
 */
export class OverlayPictures {
  private readonly annotations = new Map<
    AnnotationRegion,
    { magnification: number; picture: PlacedPicture }
  >();
  private caption: { key: string; picture: PlacedPicture } | null = null;

  private constructor(
    private readonly config: ExportRendererConfig,
    /** The visible video, without the camera. */
    private readonly videoRect: MaskRect,
    private readonly assets: AnnotationAssets,
  ) {}

  static async prepare(
    config: ExportRendererConfig,
    videoRect: MaskRect,
  ): Promise<OverlayPictures> {
    const [assets] = await Promise.all([
      preloadAnnotationImages(config.annotationRegions.flat()),
      loadFonts(config),
    ]);
    return new OverlayPictures(config, videoRect, assets);
  }

  /**
   * For a frame and the picture that it shows, in source time. The annotations are fine enough for the
   * scale that the camera has.
   */
  async annotationsAt(
    { passage, sourceMs }: FilmMoment,
    pictureMs: SourceMs,
    zoomScale: number,
  ): Promise<FrameContent['annotations']> {
    const regions = this.config.annotationRegions[passage] ?? [];
    const active = activeAnnotationsAt(regions, sourceMs, pictureMs);
    for (const annotation of this.annotations.keys()) {
      if (!active.includes(annotation)) this.annotations.delete(annotation);
    }
    const shown: FrameContent['annotations'][number][] = [];
    for (const annotation of active) {
      const place = placeAnnotation(annotation, this.videoRect);
      if (annotation.type === 'blur') {
        shown.push({
          blurredBy: annotation,
          drawingScale: annotationScale(this.videoRect, annotation),
          ...place,
        });
        continue;
      }
      shown.push(await this.drawAnnotation(annotation, place, Math.ceil(zoomScale - 0.01)));
    }
    return shown;
  }

  private async drawAnnotation(
    annotation: AnnotationRegion,
    place: Rect,
    magnification: number,
  ): Promise<PlacedPicture> {
    const known = this.annotations.get(annotation);
    if (known?.magnification === magnification) return known.picture;
    const largest = Math.max(place.width, place.height, 1);
    const fineness = Math.min(magnification, (LARGEST_CANVAS_PX - 2) / largest);
    const { context, rect, picture } = startPicture(place, fineness);
    const drawingScale = annotationScale(this.videoRect, annotation) * fineness;
    await drawAnnotationContent(context, annotation, rect, drawingScale, this.assets);
    this.annotations.set(annotation, { magnification, picture });
    return picture;
  }

  captionAt(passage: number, timeMs: OutputMs): PlacedPicture | null {
    const { autoCaptions, autoCaptionSettings: settings } = this.config;
    const cues = autoCaptions[passage] ?? [];
    const box = computeCaptionBox({ cues, settings, timeMs, surface: this.config });
    if (!box) return null;
    const { width, height, centerX, centerY } = box;
    if (this.caption?.key !== box.key) {
      const place = { x: centerX - width / 2, y: centerY - height / 2, width, height };
      const { context, rect, picture } = startPicture(place, 1);
      context.translate(rect.x, rect.y);
      drawCaptionBox(context, box, settings);
      this.caption = { key: box.key, picture };
    }
    const { picture } = this.caption;
    const { opacity, translateY, scale } = box.layout;
    return {
      image: picture.image,
      x: centerX + (picture.x - centerX) * scale,
      y: centerY + (picture.y - centerY) * scale + translateY,
      width: picture.width * scale,
      height: picture.height * scale,
      opacity,
    };
  }
}

/**
 * A picture for what lies in this place. Its pixels are those of the output, wherever the place
 * begins; otherwise everything in it would be drawn a little blurred.
 */
function startPicture(place: Rect, fineness: number) {
  const left = Math.floor(place.x * fineness);
  const top = Math.floor(place.y * fineness);
  const rect = {
    x: place.x * fineness - left,
    y: place.y * fineness - top,
    width: place.width * fineness,
    height: place.height * fineness,
  };
  const context = createPictureCanvas({ width: rect.x + rect.width, height: rect.y + rect.height });
  const { canvas: image } = context;
  const picture: PlacedPicture = {
    image,
    x: left / fineness,
    y: top / fineness,
    width: image.width / fineness,
    height: image.height / fineness,
  };
  return { context, rect, picture };
}
