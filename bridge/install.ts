import * as connection from '../shell/page/connection';
import { createBridge } from './createBridge';

Object.defineProperty(globalThis, 'quillaryBridge', { value: createBridge(connection) });
