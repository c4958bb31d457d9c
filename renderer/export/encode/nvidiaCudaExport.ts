/*
 * Keeps a store that tells whether NVIDIA export is available and whether it is on. Both start as
 * false; `connect` asks the bridge and, only if the card is there, takes over the stored choice.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import { findBridge } from '../../../bridge/page';
import { readStoredSetting, writeStoredSetting } from '../../appSettings';

const SETTING = 'quillary.export.experimentalNvidiaCuda';

/** The user's choice to let an NVIDIA card export. */
export interface NvidiaCudaExport {
  nvidiaCudaExportAvailable: boolean;
  /** Never on where it isn't available, whatever is stored. */
  experimentalNvidiaCudaExport: boolean;
  setExperimentalNvidiaCudaExport(isOn: boolean): void;
}

async function isAvailable(): Promise<boolean> {
  try {
    const reply = await findBridge().getNativeExportCapabilities?.();
    // A missing bridge method, an unsuccessful reply and an exception all count as unavailable.
    return reply?.success === true && reply.capabilities.nvidiaCuda.available;
  } catch {
    return false;
  }
}

export function createNvidiaCudaExport(): {
  state: StoreApi<NvidiaCudaExport>;
  connect(): () => void;
} {
  const state = createStore<NvidiaCudaExport>(() => ({
    nvidiaCudaExportAvailable: false,
    experimentalNvidiaCudaExport: false,
    setExperimentalNvidiaCudaExport(isOn) {
      // As long as availability isn't confirmed, turning it on has the effect of turning it off,
      // in the store and in the setting.
      const isUsed = isOn && state.getState().nvidiaCudaExportAvailable;
      state.setState({ experimentalNvidiaCudaExport: isUsed });
      writeStoredSetting(SETTING, isUsed);
    },
  }));
  return {
    state,
    connect() {
      let isConnected = true;
      void isAvailable().then((nvidiaCudaExportAvailable) => {
        // A reply that comes after disconnecting is dropped. Without a card the stored choice
        // stays as it is, merely unused.
        if (!isConnected || !nvidiaCudaExportAvailable) return;
        state.setState({
          nvidiaCudaExportAvailable,
          experimentalNvidiaCudaExport: readStoredSetting(SETTING) === true,
        });
      });
      return () => {
        isConnected = false;
      };
    },
  };
}
