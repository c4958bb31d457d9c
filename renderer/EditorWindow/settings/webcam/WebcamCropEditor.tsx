/*
 * Lets the user move and resize the webcam crop on top of the footage, by pointer or by keys. The
 * video follows the preview's time and reports its size, which the parent hands back as `size` to
 * give the box its shape. Dragging works on the crop as it appears on screen; for mirrored footage
 * it is flipped on the way in and flipped back before it is reported.
 */
import { useEffect, useRef, useState } from 'react';
import { useI18n } from '../../../locales/i18n';
import type { CropRegion } from '../../../project/types';
import type { Size } from '../../../scene/frame/frameLayout';
import { classNames } from '../../../ui/classNames';
import { moveByKeys } from '../../../ui/moveByKeys';
import { useBoxDrag } from '../../../ui/useBoxDrag';
import { useEditorStores } from '../../document/EditorStoresProvider';
import { useEditingController } from '../../editor/EditorProvider';
import { dragWebcamCrop, mirrorWebcamCrop, type WebcamCropPart } from './dragWebcamCrop';
import { followPreviewTime } from './followPreviewTime';

/**
 * The four corners. `move` is excluded because the body of the crop frame takes that part. Each
 * `place` puts the handle's top left corner on a corner of the frame, and the handle's own
 * translation then centres it there.
 */
const webcamCropHandles: readonly { part: Exclude<WebcamCropPart, 'move'>; place: string }[] = [
  {
    part: 'nw',
    place: 'top-0 left-0 cursor-nwse-resize',
  },
  {
    part: 'ne',
    place: 'top-0 left-full cursor-nesw-resize',
  },
  {
    part: 'se',
    place: 'top-full left-full cursor-nwse-resize',
  },
  {
    part: 'sw',
    place: 'top-full left-0 cursor-nesw-resize',
  },
];

/** Thirds, to place a face by. */
const grid =
  'bg-[linear-gradient(to_right,transparent_33%,#fff6_33%_33.6%,transparent_33.6%_66.3%,#fff6_66.3%_67%,transparent_67%),linear-gradient(transparent_33%,#fff6_33%_33.6%,transparent_33.6%_66.3%,#fff6_66.3%_67%,transparent_67%)]';

interface WebcamCropEditorProps {
  /** Counts in the footage as it was filmed. */
  cropRegion: CropRegion;
  /**
   * Flips what is on screen; the crop given to `onCropChange` still counts in the footage as
   * filmed.
   */
  mirrored: boolean;
  /** A URL that the page can play; null without footage. */
  source: string | null;
  timeOffsetMs: number;
  /** The size of the footage, null until it is known. */
  size: Size | null;
  /**
   * A dependency of the effect that follows the preview, so a function that is new on each render
   * would restart that effect each time.
   */
  onSizeChange(size: Size): void;
  onCropChange(crop: CropRegion): void;
}

/**
 * Mounted only with a source, and keyed by it, so other footage gets a fresh video element that is
 * hidden again until its first picture.
 */
function WebcamPicture({
  source,
  timeOffsetMs,
  onPicture,
}: Pick<WebcamCropEditorProps, 'timeOffsetMs'> & {
  source: string;
  onPicture(size: Size): void;
}) {
  const stores = useEditorStores();
  const { projection } = useEditingController();
  const videoRef = useRef<HTMLVideoElement>(null);
  // Keeps the video transparent until `followPreviewTime` reports a picture.
  const [isShown, setIsShown] = useState(false);
  // The value that `followPreviewTime` returns serves as the effect's cleanup. The video is
  // rendered unconditionally, so its ref is set by the time the effect runs.
  useEffect(
    () =>
      followPreviewTime(stores, projection, {
        video: videoRef.current!,
        timeOffsetMs,
        onPicture(size) {
          // The size goes to the parent in the same step that reveals the video, so the box can
          // take the footage's shape as the picture appears. This matters because `object-fill`
          // stretches the video to the box.
          onPicture(size);
          setIsShown(true);
        },
      }),
    [stores, projection, timeOffsetMs, onPicture],
  );
  return (
    <video
      ref={videoRef}
      src={source}
      muted
      playsInline
      preload="auto"
      aria-hidden
      className={classNames('size-full object-fill', !isShown && 'opacity-0')}
    />
  );
}

/** The webcam's picture with the part of it that the bubble shows. */
export function WebcamCropEditor({
  cropRegion,
  mirrored,
  source,
  timeOffsetMs,
  size,
  onSizeChange,
  onCropChange,
}: WebcamCropEditorProps) {
  const { t } = useI18n();
  const boxRef = useRef<HTMLDivElement>(null);
  // The crop as the user sees it. Everything below that draws or drags uses this one, not
  // `cropRegion`.
  const shown = mirrored ? mirrorWebcamCrop(cropRegion) : cropRegion;
  // Uses the same mirroring as above to get back, which relies on mirroring twice giving the
  // original crop. Drags and arrow keys both report through here, so neither has to know about
  // mirroring.
  const report = (crop: CropRegion) => onCropChange(mirrored ? mirrorWebcamCrop(crop) : crop);
  const toDragged = useBoxDrag(boxRef, shown, report);

  /** Each handle is a slider whose value is the width of the crop. */
  const partProps = (part: WebcamCropPart) => ({
    role: 'slider',
    tabIndex: 0,
    'aria-label': t(`settings.effects.webcamCropParts.${part}`),
    'aria-valuemin': 8,
    'aria-valuemax': 100,
    'aria-valuenow': Math.round(100 * shown.width),
    'aria-valuetext': `${Math.round(100 * shown.width)}%`,
    ...toDragged((begun, dx, dy) => dragWebcamCrop(begun, part, dx, dy)),
    onKeyDown: moveByKeys((dx, dy) => report(dragWebcamCrop(shown, part, dx, dy))),
  });
  // Percents of the box, used for two elements. One lies in the clipped layer, where its huge
  // shadow darkens everything outside the crop; the other lies outside that layer, so that the
  // corner handles can stick out over the edge.
  const place = {
    left: `${100 * shown.x}%`,
    top: `${100 * shown.y}%`,
    width: `${100 * shown.width}%`,
    height: `${100 * shown.height}%`,
  };
  // Square until the size is known. The width limit of 200 times the ratio keeps the height at
  // 200px or less: 16:9 footage gets at most about 356px by 200px, and a narrower panel shrinks
  // both.
  const ratio = size ? size.width / size.height : 1;
  return (
    <div
      ref={boxRef}
      className="relative mx-auto touch-none rounded-control bg-control"
      style={{ aspectRatio: ratio, width: `min(100%, ${200 * ratio}px)` }}
    >
      <div className="absolute inset-0 overflow-hidden rounded-control">
        <div className="size-full" style={{ transform: mirrored ? 'scaleX(-1)' : undefined }}>
          {source && (
            <WebcamPicture
              key={source}
              source={source}
              timeOffsetMs={timeOffsetMs}
              onPicture={onSizeChange}
            />
          )}
        </div>
        <div className="absolute shadow-[0_0_0_9999px_oklch(0_0_0/0.58)]" style={place} />
      </div>
      <div className="absolute" style={place}>
        <div
          {...partProps('move')}
          className={classNames(
            'absolute inset-0 cursor-move border-[1.5px] border-white outline-offset-2 active:cursor-grabbing',
            grid,
          )}
        />
        {webcamCropHandles.map(({ part, place: corner }) => (
          <div
            key={part}
            {...partProps(part)}
            className={classNames(
              'absolute grid size-6 -translate-1/2 place-items-center transition-transform before:size-3 before:rounded-[3px] before:bg-white before:shadow-[0_0_0_1px_oklch(0_0_0/0.4)] hover:scale-125 active:scale-125',
              corner,
            )}
          />
        ))}
      </div>
    </div>
  );
}
