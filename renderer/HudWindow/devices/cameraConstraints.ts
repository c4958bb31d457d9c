/**
 * The browser opens a camera once for a page, in the format of whoever asks first: the small preview asks
 * for what is recorded.
 */
export const cameraConstraints = (deviceId?: string): MediaStreamConstraints => ({
  video: {
    ...(deviceId && { deviceId: { exact: deviceId } }),
    width: { ideal: 1280 },
    height: { ideal: 720 },
    frameRate: { ideal: 30, max: 30 },
  },
});
