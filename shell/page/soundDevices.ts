import type { CaptureConnection } from './CaptureConnection';
import { layerChannels, silentDeviceLabel, soundDeviceLabel } from './layerChannels';
import { whenEnded } from './whenEnded';

/** The browser's name of whichever microphone the system prefers. */
const defaultDeviceId = 'default';
const ownLabels = [soundDeviceLabel, silentDeviceLabel];

/** How long a new device may take until the browser lists it. */
const listingLimitMs = 1000;

const isSoundDevice = ({ kind }: MediaDeviceInfo) => kind.startsWith('audio');
const isSystemAudio = ({ label }: MediaDeviceInfo) => label === soundDeviceLabel;
const isMicrophone = ({ kind }: MediaDeviceInfo) => kind === 'audioinput';

/** Pages must not be offered what is there only for the recording, nor a default that is nothing else. */
function withoutOwn(devices: MediaDeviceInfo[]): MediaDeviceInfo[] {
  const others = devices.filter(({ label }) => !ownLabels.includes(label));
  const hasMicrophone = others.some(
    (device) => isMicrophone(device) && device.deviceId !== defaultDeviceId,
  );
  return hasMicrophone ? others : others.filter((device) => !isMicrophone(device));
}

/**
 * Keeps a page's microphones apart from the system's sound, and ends those that are unplugged. The
 * browser doesn't notice either: the sound server gives its streams the sound of another device. Answers
 * how to open the system's sound.
 */
export function serveSoundDevices({
  request,
  post,
  subscribe,
}: CaptureConnection): () => Promise<MediaStreamTrack> {
  const devices = globalThis.MediaDevices?.prototype;
  if (!devices) return () => Promise.reject(new Error('This page has no media devices'));
  const { enumerateDevices, getUserMedia } = devices;
  const list = () => enumerateDevices.call(navigator.mediaDevices);
  const tracks = new Set<MediaStreamTrack>();
  let isFollowing = false;

  /**
   * A browser that has lost the sound server lists no devices until its sound is revived, and then one after
   * the other.
   */
  async function listRevived(isWanted = isSoundDevice): Promise<MediaDeviceInfo[]> {
    let all = await list();
    if (!all.some(isSoundDevice)) {
      const isRevived = await request(layerChannels.soundRevive).catch(() => false);
      if (!isRevived) return all;
    }
    const end = performance.now() + listingLimitMs;
    while (!all.some(isWanted) && performance.now() < end) {
      await new Promise((resolve) => setTimeout(resolve, 20));
      all = await list();
    }
    return all;
  }

  function endMissing(all: MediaDeviceInfo[]): void {
    const named = all.filter(({ deviceId }) => deviceId !== defaultDeviceId);
    const present = new Set([...named, ...withoutOwn(all)].map(({ deviceId }) => deviceId));
    for (const track of tracks) {
      const hasEnded = track.readyState === 'ended';
      if (!hasEnded && present.has(track.getSettings().deviceId ?? '')) continue;
      tracks.delete(track);
      if (hasEnded) continue;
      track.stop();
      track.dispatchEvent(new Event('ended'));
    }
  }

  function follow(): void {
    if (isFollowing) return;
    isFollowing = true;
    // The browser learns of wireless devices only when it is asked, and then sends "devicechange".
    subscribe(layerChannels.soundChanged, () => void list().then(endMissing));
    post(layerChannels.soundFollow);
  }

  async function open(constraints?: MediaStreamConstraints): Promise<MediaStream> {
    const stream = await getUserMedia.call(navigator.mediaDevices, constraints);
    for (const track of stream.getAudioTracks()) tracks.add(track);
    // It may have been unplugged just before.
    if (constraints?.audio) endMissing(await list());
    return stream;
  }

  devices.enumerateDevices = async () => {
    follow();
    return withoutOwn(await listRevived());
  };
  devices.getUserMedia = async (constraints) => {
    if (constraints?.audio && !(await devices.enumerateDevices()).some(isMicrophone)) {
      throw new DOMException('There is no microphone', 'NotFoundError');
    }
    return open(constraints);
  };

  async function openSystemAudio(): Promise<MediaStreamTrack> {
    follow();
    const device = (await listRevived(isSystemAudio)).find(isSystemAudio);
    if (!device) throw new Error("The sound output can't be recorded");
    const stream = await open({
      audio: {
        deviceId: { exact: device.deviceId },
        echoCancellation: false,
        noiseSuppression: false,
        autoGainControl: false,
        channelCount: { ideal: 2 },
        sampleRate: { ideal: 48_000 },
      },
    });
    return stream.getAudioTracks()[0]!;
  }

  return async () => {
    const end = () => post(layerChannels.soundEnded);
    await request(layerChannels.soundPrepare);
    try {
      const sound = await openSystemAudio();
      whenEnded(sound, end);
      return sound;
    } catch (error) {
      end();
      throw error;
    }
  };
}
