/*
 * Answers GraphQL operations from the state in memory. The caller picks an entry by the name of
 * the operation and passes the state with the variables; what the entry returns becomes `data`.
 * Nothing parses the query here, so an entry returns its fixed set of fields whatever was
 * selected.
 */
import { randomUUID } from 'node:crypto';
import type { CloudServiceState } from './state';

type Row = Record<string, unknown>;
/** Texts, but for the rows of an insert. */
type Variables = Record<string, string> & { playlist?: Row; recording?: Row };

/** By the name of the operation. */
export const graphqlAnswers: Record<string, (state: CloudServiceState, given: Variables) => Row> = {
  // A refused refresh is no GraphQL error: the answer then holds just a `status` that says so.
  RefreshTokenV5: (state, { refresh_token, user_id }) => ({
    refreshToken_v5: state.refresh(refresh_token!, user_id!),
  }),
  GetPlaylists: ({ playlists, entries }, { owner_id }) => ({
    tessarine_playlists: playlists
      .filter((playlist) => playlist.owner_id === owner_id)
      .map((playlist) => ({
        ...playlist,
        playlist_recordings_aggregate: {
          aggregate: { count: entries.filter((entry) => entry.playlist_id === playlist.id).length },
        },
      })),
  }),
  InsertPlaylist({ playlists }, { playlist }) {
    // Fields from the program come last, so an `id` that it sends replaces the random one.
    const row = { id: randomUUID(), created_at: new Date().toISOString(), ...playlist };
    playlists.unshift(row);
    return { insert_tessarine_playlists: { returning: [row] } };
  },
  GetProjectBySessionId: ({ sessions }, { session_id }) => {
    const session = sessions.get(session_id!);
    return {
      tessarine_Quillary_Projects: session
        ? [{ id: `project-${session.id}`, project_name: session.name, session_id }]
        : [],
    };
  },
  InsertPlaylistRecording({ entries }, { recording }) {
    entries.push({ ...recording });
    return { insert_tessarine_playlist_recordings: { returning: [{ id: randomUUID() }] } };
  },
  // A session without an owner takes on the `client_id` that asks, so it is listed for everybody.
  // The map keeps the order of insertion, and reversing it puts the newest first.
  GetQuillaryProjects: ({ sessions }, { client_id }) => ({
    tessarine_Quillary_Projects: [...sessions.values()]
      .filter(({ ownerId = client_id }) => ownerId === client_id)
      .reverse()
      .map((session) => ({
        id: `project-${session.id}`,
        project_name: session.name,
        session_id: session.id,
        created_at: session.createdAt,
        updated_at: session.createdAt,
      })),
  }),
  CheckCompany: () => ({ tessarine_client: [{ company_name: 'Quillary Demo' }] }),
};
