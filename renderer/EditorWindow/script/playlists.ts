import { getBridge } from '../../../bridge/page';
import type { CloudResult, Playlist } from '../../../bridge/records/cloud';
import { forgetAskedFor, orderOnce } from '../cloud/askedFor';

/** What a lost answer would have told: the playlist that looks like it, if there is one. */
async function findPlaylist(
  isIt: (playlist: Playlist) => boolean,
): Promise<CloudResult<Playlist | null>> {
  const reply = await getBridge().quillary.listPlaylists();
  return reply.ok ? { ok: true, value: reply.value.find(isIt) ?? null } : reply;
}

/** Makes a playlist for a recording; `known` are those that were there before. */
export async function createPlaylist(
  sessionId: string,
  name: string,
  known: readonly Playlist[],
): Promise<CloudResult<Playlist>> {
  const reply = await orderOnce('playlist', sessionId, name, {
    find: () =>
      findPlaylist((each) => each.name === name && !known.some(({ id }) => id === each.id)),
    order: () => getBridge().quillary.createPlaylist(name),
  });
  if (reply.ok) forgetAskedFor('playlist', sessionId);
  return reply;
}

export async function addToPlaylist(
  sessionId: string,
  { id, recordingCount }: Playlist,
): Promise<CloudResult<unknown>> {
  const reply = await orderOnce<unknown>('playlistEntry', sessionId, id, {
    find: () => findPlaylist((each) => each.id === id && each.recordingCount > recordingCount),
    order: () => getBridge().quillary.addToPlaylist(id, sessionId),
  });
  if (reply.ok) forgetAskedFor('playlistEntry', sessionId);
  return reply;
}
