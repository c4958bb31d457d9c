/*
 * Works out the bitrate of an export. The number of pixels gives a base from one of two tables,
 * which the frame rate raises and the encoding mode lowers or leaves. Every quality except
 * 'source' shares the reduced table.
 */
import { clamp } from '../project/clamp';
import type { ExportEncodingMode, ExportQuality } from '../project/exportOptions';
import type { Size } from './types';

const HD_PIXELS = 1280 * 720;
const FULL_HD_PIXELS = 1920 * 1080;
const ULTRA_HD_PIXELS = 3840 * 2160;
const LOWEST_BITRATE = 2_000_000;

interface BitrateTable {
  hd: number;
  fullHd: number;
  ultraHd: number;
}

const SOURCE_BITRATES: BitrateTable = { hd: 8e6, fullHd: 12e6, ultraHd: 45e6 };
const REDUCED_BITRATES: BitrateTable = { hd: 5e6, fullHd: 8e6, ultraHd: 35e6 };

const MODE_FACTORS: Readonly<Record<ExportEncodingMode, number>> = {
  fast: 0.5,
  balanced: 0.8,
  quality: 1,
};

/**
 * Flat up to HD, then a jump to `fullHd`, which holds up to Full HD; from there it rises in a
 * straight line to `ultraHd` and stays. For 2560 × 1440 at source quality the share is 0.259,
 * which gives 12e6 + 33e6 × 0.259, about 20.6 Mbit/s.
 */
function lookUpBitrate({ hd, fullHd, ultraHd }: BitrateTable, width: number, height: number) {
  const pixels = width * height;
  if (pixels <= HD_PIXELS) return hd;
  const beyondFullHd = (pixels - FULL_HD_PIXELS) / (ULTRA_HD_PIXELS - FULL_HD_PIXELS);
  return Math.round(fullHd + (ultraHd - fullHd) * clamp(beyondFullHd, 0, 1));
}

/** Bits per second, as everywhere here. */
export function sourceQualityBaseBitrate(width: number, height: number): number {
  return lookUpBitrate(SOURCE_BITRATES, width, height);
}

export function computeExportBitrate({
  width,
  height,
  frameRate,
  quality,
  encodingMode,
}: Size & {
  frameRate: number;
  quality: ExportQuality;
  encodingMode: ExportEncodingMode;
}): number {
  const table = quality === 'source' ? SOURCE_BITRATES : REDUCED_BITRATES;
  // Frames that follow each other faster differ less, so they don't need as many bits each.
  const rateFactor = Math.sqrt(Math.max(1, frameRate / 30));
  // Full HD at 60 frames, source quality and 'balanced': 12e6 × 1.414 × 0.8, about 13.6 Mbit/s.
  const bitrate = lookUpBitrate(table, width, height) * rateFactor * MODE_FACTORS[encodingMode];
  return Math.max(LOWEST_BITRATE, Math.round(bitrate));
}
