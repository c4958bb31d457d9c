/*
 * Gets cursor pictures from a macOS helper program that prints them as JSON, and keeps the last
 * result for as long as the program's file stays the same. Other platforms get an empty record
 * without running anything; a failure to find, run or understand the program rejects the promise.
 */
import { stat } from 'node:fs/promises';
import type { SystemCursorAsset } from '../../../../bridge/records/cursorAssets';
import type { Shell } from '../../../../shell';
import { isJsonObject } from '../../../ground/jsonFileStore';
import { type RunProgram, runProgram } from '../../../ground/runProgram';
import { ensureMacProgram } from '../helperPrograms';

type Assets = Record<string, SystemCursorAsset>;

function isAsset(value: unknown): value is SystemCursorAsset {
  if (!isJsonObject(value) || typeof value.dataUrl !== 'string') return false;
  const { hotspotX, hotspotY, width, height } = value;
  return [hotspotX, hotspotY, width, height].every((each) => typeof each === 'number');
}

/**
 * Reads the pictures of the system's own cursors, which only macOS gives away. They are read again
 * when there is another program for it.
 */
export function createSystemCursors(
  shell: Pick<Shell, 'app' | 'platform'>,
  run: RunProgram = runProgram,
): () => Promise<Assets> {
  let last: { madeAt: number; assets: Assets } | null = null;
  return async () => {
    if (shell.platform !== 'darwin') return {};
    const program = await ensureMacProgram(shell, 'quillary-system-cursors', run);
    const { mtimeMs: madeAt } = await stat(program);
    // The file's modification time is the key of this cache. It is stored only after a successful
    // read, so a failed one is tried again at the next call.
    if (last?.madeAt === madeAt) return last.assets;
    const printed: unknown = JSON.parse(await run(program, [], { timeoutMs: 15_000 }));
    if (!isJsonObject(printed)) throw new Error('The cursors were not understood');
    // One malformed entry is dropped and the rest are kept.
    const assets = Object.fromEntries(
      Object.entries(printed).filter((entry): entry is [string, SystemCursorAsset] =>
        isAsset(entry[1]),
      ),
    );
    last = { madeAt, assets };
    return assets;
  };
}
