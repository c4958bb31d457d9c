/**
 * The program on this desktop, told that it runs on macOS or Windows. It is started like the real
 * one; what a system has of its own is in the application folder that the test has made.
 */
import { join } from 'node:path';
import { start } from '../../main/app/start';
import type { Platform } from '../../shell';
import { createShell } from '../../shell/real/createShell';

const { PLAYED_SYSTEM, PLAYED_APPLICATION: applicationFolder = '' } = process.env;

const shell = await createShell({
  name: 'Quillary',
  version: '0.1.0',
  isPackaged: false,
  applicationFolder,
  env: process.env,
  pageScriptPath: join(applicationFolder, 'build/bridge.js'),
  debugSocket: process.env.QUILLARY_DEBUG_SOCKET,
});
process.once('SIGTERM', () => shell.app.quit());
await start({ ...shell, platform: PLAYED_SYSTEM as Platform, release: '10.0.22631' });
