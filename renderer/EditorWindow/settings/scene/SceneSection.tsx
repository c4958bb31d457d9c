/*
 * Stacks the background, frame and crop settings in that order, without a wrapping element.
 */
import { BackgroundSection } from './BackgroundSection';
import { CropSection } from './CropSection';
import { FrameSection } from './FrameSection';

export function SceneSection() {
  return (
    <>
      <BackgroundSection />
      <FrameSection />
      <CropSection />
    </>
  );
}
