import { matroskaIds, readMatroskaElement } from '../../../bridge/matroska';

/** The two headers that a Matroska file begins with are never longer. */
const HEADER_BYTES = 200;

/**
 * Whether the end of a Matroska file is missing, for example because it was copied only in part. Once such
 * a file is complete, it says at its start how long it is.
 */
export async function breaksOff(url: string): Promise<boolean> {
  const range = `bytes=0-${HEADER_BYTES - 1}`;
  const response = await fetch(url, { headers: { Range: range }, cache: 'no-store' });
  const size = Number(response.headers.get('Content-Range')?.split('/')[1]);
  const bytes = new Uint8Array(await response.arrayBuffer());
  const header = readMatroskaElement(bytes, 0);
  const segment = header && readMatroskaElement(bytes, header.end);
  return segment?.id === matroskaIds.segment && Number.isFinite(segment.end) && segment.end > size;
}
