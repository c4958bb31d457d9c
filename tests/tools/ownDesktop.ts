import { afterAll } from 'vitest';
import { startDesktop } from './desktop';

// Each file of tests begins on an empty screen, whatever the one before has left open.
const desktop = await startDesktop();
Object.assign(process.env, desktop.env);
afterAll(() => desktop.stop());
