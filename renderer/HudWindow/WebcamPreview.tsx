import { useScopedTranslation } from '../locales/i18n';
import { HudTooltip } from '../ui/launchBar/HudTooltip';
import { useHudInteraction } from '../ui/launchBar/hudInteraction';
import type { useWebcamPreview } from './interaction/useWebcamPreview';

/** The user's own picture, which can be moved anywhere on the screen. */
export function WebcamPreview({ preview }: { preview: ReturnType<typeof useWebcamPreview> }) {
  const t = useScopedTranslation('launch');
  return (
    <div
      ref={preview.recordingWebcamPreviewContainerRef}
      style={preview.webcamPreviewTransform}
      data-hud-interactive=""
      className="pointer-events-auto absolute right-8 bottom-30 z-10 size-72 cursor-grab touch-none overflow-hidden rounded-[24px] bg-raised shadow-dialog active:cursor-grabbing"
      {...useHudInteraction()}
      {...preview.webcamPreviewHandlers}
    >
      {/* Within the box, so that a press hides it before a drag takes the pointer. */}
      <HudTooltip label={t('recording.webcam')}>
        <div className="size-full">
          <video
            ref={preview.setRecordingWebcamPreviewNode}
            aria-label={t('recording.webcam')}
            muted
            playsInline
            className="size-full -scale-x-100 object-cover"
          />
        </div>
      </HudTooltip>
    </div>
  );
}
