// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useCameraStream } from './useCameraStream';

/**
 * A plain object with just the two methods that attach calls; srcObject becomes an ordinary
 * property that the test can read.
 */
const video = { play: async () => {}, pause() {} } as HTMLVideoElement;

function Preview(props: { isWanted: boolean; device: string }) {
  useCameraStream(props.isWanted, props.device).setWebcamPreviewNode(video);
  return null;
}

test('a camera that is refused late takes nothing from the one that was chosen meanwhile', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  onTestFinished(() => void vi.unstubAllGlobals());
  const track = { stop: vi.fn() };
  const camera = { active: true, getTracks: () => [track] } as unknown as MediaStream;
  // Replaced as soon as the pending promise below is created, since its executor runs
  // synchronously.
  let refuse = () => {};
  const getUserMedia = vi
    .fn()
    .mockReturnValueOnce(
      new Promise((_, reject) => {
        refuse = () => reject(new DOMException('Another program has it', 'NotReadableError'));
      }),
    )
    .mockResolvedValueOnce(camera);
  // The hook also listens for devicechange, so the stub has to be a real event target.
  const mediaDevices = Object.assign(new EventTarget(), { getUserMedia });
  vi.stubGlobal('navigator', { mediaDevices });
  const root = createRoot(document.createElement('div'));
  const show = (isWanted: boolean, device: string) =>
    act(async () => root.render(<Preview isWanted={isWanted} device={device} />));

  await show(true, 'taken');
  await show(true, 'free');
  // The first effect has already ended by now. Its refusal turns into a null stream, which must
  // not be shown over the second camera.
  await act(async () => refuse());
  expect(video.srcObject).toBe(camera);
  await show(false, 'free');
  // Unwanting the camera runs the effect's cleanup, which stops the tracks.
  expect(track.stop).toHaveBeenCalled();
});
