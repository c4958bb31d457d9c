/*
 * Publishes the bridge as a global that can't be reassigned, then calls `guardPage`.
 */
import * as connection from '../shell/page/connection';
import { guardPage } from '../shell/page/guards';
import { createBridge } from './createBridge';

Object.defineProperty(globalThis, 'quillaryBridge', { value: createBridge(connection) });
guardPage();
