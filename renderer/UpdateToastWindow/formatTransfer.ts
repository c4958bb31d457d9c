/*
 * Turns the byte counts of a download into short texts in the user's language. An unknown figure
 * becomes null and drops out of the line, so a payload without figures gives an empty string.
 */
import type { UpdateToastPayload } from '../../bridge/records/updates';
import { say, spokenLocale } from '../locales/say';

const MIB = 2 ** 20;

/** Nothing for a size that isn't known. */
export function formatTransferSize(bytes: number | undefined, isSpeed = false): string | null {
  if (bytes === undefined || !Number.isFinite(bytes) || bytes <= 0) return null;
  const megabytes = bytes / MIB;
  const isLarge = megabytes >= 1024;
  // One decimal below 100 MB, none from there on, and one again for gigabytes: 150 * MIB reads
  // "150 MB", while 2048 * MIB is divided by 1024 and reads "2.0 GB".
  const decimals = megabytes >= 100 && !isLarge ? 0 : 1;
  const unit = isLarge ? 'gigabyte' : 'megabyte';
  return (isLarge ? megabytes / 1024 : megabytes).toLocaleString(spokenLocale(), {
    style: 'unit',
    unit: isSpeed ? `${unit}-per-second` : unit,
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
  });
}

/** "1.5 MB of 20.0 MB · 5.0 MB/s", as far as it is known. */
export function formatTransfer({
  transferredBytes,
  totalBytes,
  bytesPerSecond,
}: Pick<UpdateToastPayload, 'transferredBytes' | 'totalBytes' | 'bytesPerSecond'>): string {
  const transferred = formatTransferSize(transferredBytes);
  const total = formatTransferSize(totalBytes);
  // A total is shown only beside a transferred size; alone it is left out.
  const share =
    transferred && total
      ? say('launch.updateToast.transferred', { transferred, total })
      : transferred;
  return [share, formatTransferSize(bytesPerSecond, true)].filter(Boolean).join(' · ');
}
