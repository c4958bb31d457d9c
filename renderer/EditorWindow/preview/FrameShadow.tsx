/*
 * Draws the shadow of the framed video in the shape of the layout's mask. Layers and corner radius
 * are worked out on render, while camera moves reach the finished shadow through CameraFollower
 * alone.
 */
import type { AppearanceSettings } from '../../project/editFields';
import { videoShadowLayers } from '../../scene/frame/frameEffects';
import type { SceneLayout } from '../../scene/frame/frameLayout';
import { cornerRadiusFromPercent } from '../../scene/frame/squircle';
import { CameraFollower } from './CameraFollower';
import type { PreviewViewStore } from './previewView';
import { SquircleShadow } from './SquircleShadow';

interface FrameShadowProps {
  look: Pick<AppearanceSettings, 'shadowIntensity' | 'borderRadius'>;
  layout: SceneLayout;
  view: PreviewViewStore;
}

/** The shadow that the framed video throws on the background. */
export function FrameShadow({ look, layout, view }: FrameShadowProps) {
  const { maskRect, stageSize } = layout;
  const layers = videoShadowLayers(stageSize.width, look.shadowIntensity);
  // The percentage is applied to the mask's own width and height, whereas the layers above depend
  // on the stage's width.
  const radius = cornerRadiusFromPercent(maskRect.width, maskRect.height, look.borderRadius);
  return (
    <CameraFollower view={view}>
      <SquircleShadow rect={{ ...maskRect, radius }} layers={layers} />
    </CameraFollower>
  );
}
