/*
 * Returns the names in FFmpeg's encoder table, such as `libx264` from ` V....D libx264`; legend
 * lines drop out, as `=` follows their flags.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

export async function listFfmpegEncoders(ffmpegPath: string): Promise<Set<string>> {
  const limits = { timeout: 15_000, maxBuffer: 20 * 2 ** 20 };
  const { stdout } = await run(ffmpegPath, ['-hide_banner', '-encoders'], limits);
  return new Set([...stdout.matchAll(/^\s*[A-Z.]{6}\s+(\w+)/gim)].map(([, name]) => name!));
}
