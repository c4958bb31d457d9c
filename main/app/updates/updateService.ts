export interface DownloadFigures {
  transferredBytes?: number;
  totalBytes?: number;
  bytesPerSecond?: number;
}

/**
 * A downloaded version that was checked. Only such a version can be installed, so only this object
 * can install.
 */
export interface VerifiedUpdate {
  /** Ends the program and starts the new version. */
  installAndRestart(): void;
}

/** Where new versions come from. */
export interface UpdateService {
  /** Chooses between finished versions and those that are still tried out. Never an older one. */
  setChannel(channel: 'latest' | 'beta'): void;
  download(
    version: string,
    onProgress: (figures: DownloadFigures) => void,
  ): Promise<VerifiedUpdate>;
}

/** No versions are published that the program could fetch by itself. */
export const noUpdateService: UpdateService = {
  setChannel() {},
  download: async () => {
    throw new Error('This version of Quillary can’t update itself.');
  },
};

const MIB = 2 ** 20;
const previewBytes = 20 * MIB;

/** For trying out what the user sees: it takes a second and a half and installs nothing. */
export const previewUpdateService: UpdateService = {
  setChannel() {},
  async download(_, onProgress) {
    for (let percent = 20; percent <= 100; percent += 20) {
      await new Promise((resolve) => setTimeout(resolve, 300));
      onProgress({
        transferredBytes: (percent / 100) * previewBytes,
        totalBytes: previewBytes,
        bytesPerSecond: 5 * MIB,
      });
    }
    return { installAndRestart() {} };
  },
};
