/*
 * Checks how normalizeCaptureSource fills in the app name, title and type. A window's name is
 * split at the first dash only, and stays whole if nothing follows the dash or an appName is
 * given. Names of screens aren't split.
 */
import { expect, test } from 'vitest';
import { normalizeCaptureSource } from './captureSource';

test.each([
  {
    source: { id: 'window:7:0', name: 'Mail — Inbox — 3 new' },
    shown: { sourceType: 'window', appName: 'Mail', name: 'Inbox — 3 new' },
  },
  {
    source: { id: 'window:7:0', name: 'Mail — ' },
    shown: { appName: 'Mail', name: 'Mail — ', windowTitle: 'Mail — ' },
  },
  {
    source: { id: 'window:7:0', name: 'Mail — Inbox', appName: 'Mail' },
    shown: { appName: 'Mail', name: 'Mail — Inbox' },
  },
  {
    source: { id: 'window:7:0', name: 'Notes', windowTitle: 'Ideas' },
    shown: { name: 'Ideas', windowTitle: 'Ideas' },
  },
  {
    source: { id: 'screen:1:0', name: 'Left — Main' },
    shown: { sourceType: 'screen', name: 'Left — Main', windowTitle: 'Left — Main' },
  },
])('the source $source is listed as $shown', ({ source, shown }) => {
  // Compares only the fields that a case lists; other fields in the result don't matter.
  expect(normalizeCaptureSource(source)).toMatchObject(shown);
});
