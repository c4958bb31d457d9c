import { useEffect, useRef, useState } from 'react';
import { defaultDeviceId, type MediaDeviceEntry } from './deviceEntries';

interface DeviceList {
  devices: MediaDeviceEntry[];
  /** The devices haven't been read yet. */
  isSearching: boolean;
  selectedDeviceId: string;
  setSelectedDeviceId(deviceId: string): void;
}

export interface DeviceListRules {
  /** Reads the devices, with their labels as far as the user allows. */
  read(): Promise<MediaDeviceEntry[]>;
  choose(choice: {
    entries: readonly MediaDeviceEntry[];
    storedId: string | undefined;
    previousId: string;
  }): string;
}

/** The devices of one kind, kept up to date while it is enabled. */
export function useDeviceList(
  rules: DeviceListRules,
  enabled: boolean,
  storedId: string | undefined,
): DeviceList {
  const [devices, setDevices] = useState<MediaDeviceEntry[]>([]);
  const [isSearching, setIsSearching] = useState(true);
  const [selectedDeviceId, setSelectedDeviceId] = useState(defaultDeviceId);
  const latestReading = useRef(0);

  useEffect(() => {
    if (!enabled) return;
    const update = async () => {
      latestReading.current += 1;
      const reading = latestReading.current;
      const entries = await rules.read();
      if (reading !== latestReading.current) return;
      setDevices(entries);
      setSelectedDeviceId((previousId) => rules.choose({ entries, storedId, previousId }));
    };
    // When the devices can't be read, the list stays as it was.
    const updateQuietly = () =>
      void update()
        .catch(() => {})
        .then(() => setIsSearching(false));
    updateQuietly();
    navigator.mediaDevices.addEventListener('devicechange', updateQuietly);
    return () => {
      latestReading.current += 1;
      navigator.mediaDevices.removeEventListener('devicechange', updateQuietly);
    };
  }, [rules, enabled, storedId]);

  return { devices, isSearching, selectedDeviceId, setSelectedDeviceId };
}

/** Devices have no labels until a stream of their kind was open once. */
export async function readLabelledDevices(
  kind: MediaDeviceKind,
  unlock: { wasTried: boolean; constraints: MediaStreamConstraints; retriesRefusal: boolean },
): Promise<MediaDeviceInfo[]> {
  const read = async () =>
    (await navigator.mediaDevices.enumerateDevices()).filter((device) => device.kind === kind);
  const devices = await read();
  const areNameless = devices.length > 0 && devices.every(({ label }) => !label.trim());
  if (!areNameless || unlock.wasTried) return devices;
  unlock.wasTried = !unlock.retriesRefusal;
  let stream: MediaStream | undefined;
  try {
    stream = await navigator.mediaDevices.getUserMedia(unlock.constraints);
    const labelled = await read();
    unlock.wasTried = true;
    return labelled;
  } catch {
    return devices;
  } finally {
    for (const track of stream?.getTracks() ?? []) track.stop();
  }
}
