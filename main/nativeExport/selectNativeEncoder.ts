/*
 * Finds the first H.264 encoder that works on this machine for a given FFmpeg and encoding mode.
 * Candidates are tried in the platform's order: each must be listed by FFmpeg, on Linux have its
 * device, and, if it needs a card, encode one small picture. The result is remembered for the next
 * call with the same inputs.
 */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { EncodingMode } from '../../bridge/records/nativeExport';
import type { Platform } from '../../shell';
import { listFfmpegEncoders } from '../ffmpeg/listFfmpegEncoders';
import { startEncoder } from '../ffmpeg/startEncoder';
import { buildRawVideoEncodeArgs } from './encoderArgs';
import { deleteFileQuietly } from './managedExportTemps';

const timeLimitMs = 15_000;

/**
 * The order is the preference, since the first that passes is taken. libx264 ends each list
 * because it runs without a card.
 */
const nativeEncoderCandidates: Record<Platform, string[]> = {
  darwin: ['h264_videotoolbox', 'libx264'],
  win32: ['h264_nvenc', 'h264_qsv', 'h264_amf', 'h264_mf', 'libx264'],
  linux: ['h264_nvenc', 'h264_qsv', 'libx264'],
};

/** Without these devices there is no such card, and nothing to try. */
const devicesOfLinux: Record<string, string[]> = {
  h264_nvenc: ['/dev/nvidiactl', '/dev/dxg'],
  h264_qsv: ['/dev/dri'],
};

/** Chooses FFmpeg's encoder for raw frames. */
type SelectNativeEncoder = (ffmpegPath: string, encodingMode: EncodingMode) => Promise<string>;

export function createNativeEncoderSelection(
  platform: Platform,
  tempDirectory: string,
): SelectNativeEncoder {
  // Holds just the latest result. Another mode or path probes anew and replaces it, and a failed
  // search is not remembered.
  let chosen: { key: string; encoder: string } | null = null;

  /** FFmpeg lists what it was built with; only a try tells what this machine has. */
  async function probeNativeEncoder(
    ffmpegPath: string,
    encoder: string,
    encodingMode: EncodingMode,
  ): Promise<boolean> {
    // Graphics cards refuse very small pictures.
    const frame = { width: 256, height: 256, frameRate: 1, bitrate: 1_500_000, encodingMode };
    // The random name keeps probes that run at the same time from writing to one file.
    const output = join(tempDirectory, `quillary-export-probe-${randomUUID()}.mp4`);
    const args = buildRawVideoEncodeArgs(encoder, frame, output);
    try {
      const probe = await startEncoder(ffmpegPath, args);
      // An encoder that hangs would otherwise hold up the export for good.
      const timer = setTimeout(probe.kill, timeLimitMs);
      // One black or empty picture at four bytes per pixel: 256 × 256 × 4 = 262,144 bytes.
      await probe
        .write(new Uint8Array(frame.width * frame.height * 4))
        .then(probe.finish)
        .finally(() => clearTimeout(timer));
      return true;
    } catch (error) {
      console.warn(`[native-export] Encoder probe failed for ${encoder}:`, error);
      return false;
    } finally {
      await deleteFileQuietly(output);
    }
  }

  return async function selectNativeEncoder(ffmpegPath, encodingMode) {
    const key = `${encodingMode} ${ffmpegPath}`;
    if (chosen?.key === key) return chosen.encoder;
    const listed = await listFfmpegEncoders(ffmpegPath);
    for (const encoder of nativeEncoderCandidates[platform]) {
      if (!listed.has(encoder)) continue;
      const devices = platform === 'linux' ? devicesOfLinux[encoder] : undefined;
      // One existing device is enough. Encoders without an entry skip this test.
      if (devices && !devices.some(existsSync)) continue;
      const needsCard = encoder !== 'libx264';
      if (needsCard && !(await probeNativeEncoder(ffmpegPath, encoder, encodingMode))) continue;
      chosen = { key, encoder };
      return encoder;
    }
    throw new Error('No usable FFmpeg encoder was available for native export');
  };
}
