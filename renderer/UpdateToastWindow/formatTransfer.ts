import type { UpdateToastPayload } from '../../bridge/records/updates';

const MIB = 2 ** 20;

/** Nothing for a size that isn't known. */
export function formatTransferSize(bytes: number | undefined): string | null {
  if (bytes === undefined || !Number.isFinite(bytes) || bytes <= 0) return null;
  const megabytes = bytes / MIB;
  if (megabytes >= 1024) return `${(megabytes / 1024).toFixed(1)} GB`;
  return `${megabytes.toFixed(megabytes >= 100 ? 0 : 1)} MB`;
}

/** "1.5 MB of 20.0 MB · 5.0 MB/s", as far as it is known. */
export function formatTransfer({
  transferredBytes,
  totalBytes,
  bytesPerSecond,
}: Pick<UpdateToastPayload, 'transferredBytes' | 'totalBytes' | 'bytesPerSecond'>): string {
  const transferred = formatTransferSize(transferredBytes);
  const total = formatTransferSize(totalBytes);
  const speed = formatTransferSize(bytesPerSecond);
  return [transferred && total ? `${transferred} of ${total}` : transferred, speed && `${speed}/s`]
    .filter(Boolean)
    .join(' · ');
}
