/*
 * Lists the user's playlists and video projects, creates playlists and puts recordings into them,
 * all by GraphQL. Each call asks for the user's id, runs its query over the shared connection and
 * turns the rows into the program's own records. Adding a recording takes two queries, as the
 * project has to be looked up by its session first.
 */
import type { Playlist, StudioProject } from '../../../bridge/records/cloud';
import { say } from '../../texts/say';
import { QuillaryApiError } from '../errors';
import {
  count,
  member,
  optionalText,
  queryGraphql,
  rowsOf,
  type ServiceConnection,
} from './connection';

/**
 * Shared by the listing and the insertion, so `toPlaylist` can read the rows of both.
 */
const playlistFields = 'id name description visibility cover_image created_at updated_at';

const getPlaylists = `query GetPlaylists($owner_id: uuid!) {
  tessarine_playlists(where: { owner_id: { _eq: $owner_id } }, order_by: { created_at: desc }) {
    ${playlistFields}
    playlist_recordings_aggregate { aggregate { count } }
  }
}`;

const insertPlaylist = `mutation InsertPlaylist($playlist: tessarine_playlists_insert_input!) {
  insert_tessarine_playlists(objects: [$playlist]) {
    returning { ${playlistFields} owner_id }
  }
}`;

const getProjectBySessionId = `query GetProjectBySessionId($session_id: uuid!) {
  tessarine_Quillary_Projects(where: { session_id: { _eq: $session_id } }, limit: 1) {
    id project_name session_id
  }
}`;

const insertPlaylistRecording = `mutation InsertPlaylistRecording(
  $recording: tessarine_playlist_recordings_insert_input!
) {
  insert_tessarine_playlist_recordings(objects: [$recording]) {
    returning { id playlist_id session_id added_at added_by }
  }
}`;

const getQuillaryProjects = `query GetQuillaryProjects($client_id: uuid!) {
  tessarine_Quillary_Projects(
    where: { client_id: { _eq: $client_id } }
    order_by: { created_at: desc }
  ) {
    id project_name created_at updated_at client_id session_id folder_id
  }
}`;

/**
 * The message in `createPlaylist` spells this number out, so the two must change together.
 */
const longestPlaylistName = 500;

function toPlaylist(row: unknown): Playlist {
  // A playlist that was just inserted comes without this aggregate, and destructuring undefined
  // would throw; the empty object leads to a count of 0 instead.
  const { aggregate } = (member(row, 'playlist_recordings_aggregate') ?? {}) as {
    aggregate?: unknown;
  };
  return {
    id: String(member(row, 'id') ?? ''),
    name: String(member(row, 'name') ?? ''),
    description: optionalText(member(row, 'description')),
    visibility: optionalText(member(row, 'visibility')),
    coverImage: optionalText(member(row, 'cover_image')),
    recordingCount: count(member(aggregate, 'count')),
  };
}

/**
 * Gives a list of one or none, so that `flatMap` drops a row without an id. A missing name only
 * gets a substitute.
 */
function toStudioProject(row: unknown): StudioProject[] {
  const read = (name: string) => optionalText(member(row, name));
  const id = read('id');
  if (id === null) return [];
  return [
    {
      id,
      name: read('project_name') ?? say('Untitled video'),
      sessionId: read('session_id'),
      folderId: read('folder_id'),
      createdAt: read('created_at'),
      updatedAt: read('updated_at'),
    },
  ];
}

/** The user's playlists and videos on the website. */
export function createStudioCalls(connection: ServiceConnection, now: () => number) {
  const requireUserId = () => connection.api.requireUserId();
  const query = (document: string, variables: Record<string, unknown>) =>
    queryGraphql(connection, document, variables);

  return {
    async listPlaylists(): Promise<Playlist[]> {
      const data = await query(getPlaylists, { owner_id: await requireUserId() });
      return rowsOf(data, 'tessarine_playlists').map(toPlaylist);
    },
    async listStudioProjects(): Promise<StudioProject[]> {
      const data = await query(getQuillaryProjects, { client_id: await requireUserId() });
      return rowsOf(data, 'tessarine_Quillary_Projects').flatMap(toStudioProject);
    },
    async createPlaylist(name: string, description = ''): Promise<Playlist> {
      const trimmed = name.trim();
      // Measured after trimming: 500 letters with a blank on each side pass. `length` counts
      // UTF-16 units, so most emoji take up two or more. A bad name is turned down before the
      // user's id is asked for.
      if (trimmed === '' || trimmed.length > longestPlaylistName) {
        const message = 'Playlist name must be 1–500 characters.';
        throw new QuillaryApiError(400, 'VALIDATION', message);
      }
      const playlist = {
        name: trimmed,
        owner_id: await requireUserId(),
        visibility: 'private',
        description: description.trim() || null,
      };
      const data = await query(insertPlaylist, { playlist });
      // One playlist goes in, so at most the first returned row matters; an empty list means that
      // nothing was created.
      const [row] = rowsOf(member(data, 'insert_tessarine_playlists'), 'returning');
      if (!row) throw new QuillaryApiError(502, 'UPSTREAM_FAILURE', say('Playlist not created.'));
      return toPlaylist(row);
    },
    async addToPlaylist(playlistId: string, sessionId: string): Promise<void> {
      const userId = await requireUserId();
      // The caller knows only the session, but the new row needs the project's id as well. Without
      // a project the call ends in a 404, and nothing is inserted.
      const data = await query(getProjectBySessionId, { session_id: sessionId });
      const projectId = member(rowsOf(data, 'tessarine_Quillary_Projects')[0], 'id');
      if (!projectId) {
        const message = say('This recording is not on Quillary yet.');
        throw new QuillaryApiError(404, 'NOT_FOUND', message);
      }
      // The time comes from the `now` handed in, as ISO text in UTC: 0 gives
      // 1970-01-01T00:00:00.000Z.
      await query(insertPlaylistRecording, {
        recording: {
          playlist_id: playlistId,
          project_id: projectId,
          session_id: sessionId,
          added_by: userId,
          added_at: new Date(now()).toISOString(),
          comment: '',
          rating: 0,
        },
      });
    },
  };
}
