/*
 * Runs the switch against a fake bridge on `globalThis`: once with a card and a stored choice,
 * once with a stored value of the wrong type, once without a card. Each case connects, looks at
 * the state, then turns the switch on and looks at what was written.
 */
import { afterEach, expect, test } from 'vitest';
import type { NativeExportCapabilities } from '../../../bridge/records/exportHardware';
import { createNvidiaCudaExport } from './nvidiaCudaExport';

afterEach(() => {
  globalThis.quillaryBridge = undefined;
});

test.each([
  { available: true, stored: true, isOn: true, stores: true },
  { available: true, stored: 'true', isOn: false, stores: true },
  { available: false, stored: true, isOn: false, stores: false },
])('the switch is on where the card is there and the user chose it: %o', async (situation) => {
  const written: unknown[] = [];
  const nvidiaCuda = { available: situation.available };
  globalThis.quillaryBridge = {
    getNativeExportCapabilities: async () => ({
      success: true,
      capabilities: { nvidiaCuda } as NativeExportCapabilities,
    }),
    getAppSetting: () => situation.stored,
    // `push` returns the new length, so this reports success with `true`.
    setAppSetting: (_key, value) => written.push(value) > 0,
  };
  const { state, connect } = createNvidiaCudaExport();
  const stop = connect();
  // The capabilities arrive through promises, which settle before a timer fires.
  await new Promise((resolve) => setTimeout(resolve));
  expect(state.getState()).toMatchObject({
    nvidiaCudaExportAvailable: situation.available,
    experimentalNvidiaCudaExport: situation.isOn,
  });
  state.getState().setExperimentalNvidiaCudaExport(true);
  // Without a card, turning it on writes `false`.
  expect(written).toEqual([situation.stores]);
  stop();
});
