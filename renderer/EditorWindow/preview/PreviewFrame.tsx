/*
 * Works out the box in which the preview is drawn. The ratio comes from the chosen shape, the crop
 * and the video size in the view store. The width is then the smaller of the parent's width and
 * its height times the ratio: at 16:9 in a parent of 800 by 600, that is the smaller of 800 and
 * 1067, so the box is 800 by 450.
 */
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { getAspectRatioValue } from '../../project/aspectRatio';
import type { CropRegion } from '../../project/types';
import { previewAspectRatio } from './previewAspectRatio';
import type { PreviewViewStore } from './previewView';

interface PreviewFrameProps {
  aspectRatio: string;
  cropRegion: CropRegion;
  view: PreviewViewStore;
  children: ReactNode;
}

/** The largest box of the edit's shape that fits into the parent. */
export function PreviewFrame({ aspectRatio, cropRegion, view, children }: PreviewFrameProps) {
  const videoSize = useStore(view, (state) => state.videoSize);
  const ratio = getAspectRatioValue(aspectRatio, previewAspectRatio(videoSize, cropRegion));
  return (
    <div className="@container-[size] grid size-full place-items-center">
      <div
        data-preview
        className="relative isolate overflow-hidden bg-black"
        style={{ width: `min(100cqw, ${100 * ratio}cqh)`, aspectRatio: ratio }}
      >
        {children}
      </div>
    </div>
  );
}
