import { getBridge } from '../../../bridge/page';
import type { CloudResult, Playlist } from '../../../bridge/records/cloud';

/**
 * The answer may have been lost although the service has done what it was asked for. Then there is a
 * playlist that shows it, and nobody has to ask again.
 */
async function findOutcome(
  failure: CloudResult<never>,
  isIt: (playlist: Playlist) => boolean,
): Promise<CloudResult<Playlist>> {
  const reply = await getBridge().quillary.listPlaylists();
  const playlist = reply.ok ? reply.value.find(isIt) : undefined;
  return playlist ? { ok: true, value: playlist } : failure;
}

/** `known` are those that were there before. */
export async function createPlaylist(
  name: string,
  known: readonly Playlist[],
): Promise<CloudResult<Playlist>> {
  const reply = await getBridge().quillary.createPlaylist(name);
  if (reply.ok) return reply;
  return findOutcome(
    reply,
    (each) => each.name === name && !known.some(({ id }) => id === each.id),
  );
}

export async function addToPlaylist(
  sessionId: string,
  { id, recordingCount }: Playlist,
): Promise<CloudResult<unknown>> {
  const reply = await getBridge().quillary.addToPlaylist(id, sessionId);
  if (reply.ok) return reply;
  return findOutcome(reply, (each) => each.id === id && each.recordingCount > recordingCount);
}
