/*
 * Lets the user put one recording into a cloud playlist, either an existing one or one made on the
 * spot. The list is fetched when the choice appears, and again whenever its state returns to
 * 'loading'. Both ways end in `add`, which closes the dialog only after a success. While a request
 * runs, `busyWith` blocks the rows and the form, so that two requests can't overlap.
 */
import { type FormEvent, useEffect, useState } from 'react';
import { getBridge } from '../../../bridge/page';
import type { Playlist } from '../../../bridge/records/cloud';
import { useCloudAccount } from '../../account/CloudAccountProvider';
import { useI18n } from '../../locales/i18n';
import { isSingular } from '../../locales/say';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { ScrollArea } from '../../ui/ScrollArea';
import { TextField } from '../../ui/TextField';
import { toast } from '../../ui/toasts';
import { CloudPanelNotice } from '../cloud/CloudPanel';
import { addToPlaylist, createPlaylist } from './playlists';

/**
 * Stands in `busyWith` where a playlist's id would be, while a new playlist is being made.
 */
const NEW_PLAYLIST = 'new';

interface PlaylistChoiceProps {
  sessionId: string;
  onDone(): void;
}

function PlaylistChoice({ sessionId, onDone }: PlaylistChoiceProps) {
  const { t } = useI18n();
  const { unwrap } = useCloudAccount();
  // The two words mean that there is no list yet or that loading failed. Neither is empty text, so
  // a length of 0 further down can only mean a loaded list without entries.
  const [playlists, setPlaylists] = useState<Playlist[] | 'loading' | 'unknown'>('loading');
  const known = Array.isArray(playlists) ? playlists : [];
  const [name, setName] = useState('');
  /** The playlist that is being filled or made. */
  const [busyWith, setBusyWith] = useState<string | null>(null);

  useEffect(() => {
    // Setting the state to 'loading' is all that "try again" has to do: the effect then runs anew.
    // Its other values end here.
    if (playlists !== 'loading') return;
    let isShown = true;
    void getBridge()
      .quillary.listPlaylists()
      .then((reply) => {
        // A reply that comes after the cleanup is dropped. An empty list passes `??` and stays a
        // list; only null or undefined turns into 'unknown'.
        if (isShown) setPlaylists(unwrap(reply, t('cloud.playlists.loadFailed')) ?? 'unknown');
      });
    return () => {
      isShown = false;
    };
  }, [unwrap, t, playlists]);

  async function add(playlist: Playlist) {
    // This `name` is the playlist's and hides the one typed into the form.
    const { id, name } = playlist;
    setBusyWith(id);
    const reply = await addToPlaylist(sessionId, playlist);
    setBusyWith(null);
    if (!reply.ok) {
      // Called for handling the failure, not for a value. The dialog stays open, so another
      // attempt is possible.
      unwrap(reply, t('cloud.playlists.addFailed'));
      return;
    }
    toast.success(t('cloud.playlists.added', { name }));
    onDone();
  }

  async function create(event: FormEvent) {
    event.preventDefault();
    // Checked here as well as on the button, as a form can also be submitted from its text field.
    // A name of spaces alone is refused, and "  Demo " is sent as "Demo".
    if (name.trim() === '' || busyWith !== null) return;
    setBusyWith(NEW_PLAYLIST);
    const reply = await createPlaylist(name.trim(), known);
    // Released before `add` marks the playlist by its own id, which moves the busy sign from the
    // button to the new row.
    setBusyWith(null);
    const playlist = unwrap(reply, t('cloud.playlists.createFailed'));
    if (!playlist) return;
    setName('');
    // If the recording can't be added to it, nobody has to make it again.
    setPlaylists([playlist, ...known]);
    // Passed on directly, because `known` still holds the list from before the state change. If
    // adding fails, the new playlist remains as a row to press.
    await add(playlist);
  }

  const describe = ({ id, recordingCount: count }: Playlist) => {
    // Only the row being filled shows the progress text; the others keep their count.
    if (busyWith === id) return t('cloud.playlists.adding');
    return t(isSingular(count) ? 'cloud.playlists.oneVideo' : 'cloud.playlists.manyVideos', {
      count,
    });
  };
  return (
    <>
      <ScrollArea className="max-h-72">
        {playlists === 'loading' && (
          <p className="py-2 text-base text-muted">{t('cloud.playlists.loading')}</p>
        )}
        {playlists === 'unknown' && (
          <CloudPanelNotice kind="error" text={t('cloud.playlists.loadFailed')}>
            <Button size="sm" onClick={() => setPlaylists('loading')}>
              {t('cloud.script.tryAgain')}
            </Button>
          </CloudPanelNotice>
        )}
        {playlists.length === 0 && (
          <p className="py-2 text-base text-muted">{t('cloud.playlists.empty')}</p>
        )}
        {known.map((playlist) => (
          <button
            key={playlist.id}
            type="button"
            disabled={busyWith !== null}
            onClick={() => void add(playlist)}
            className="flex h-10 w-full items-center gap-3 rounded-control px-2.5 text-left text-base transition-colors hover:not-disabled:bg-control-hover disabled:opacity-60"
          >
            <span className="grow truncate">{playlist.name}</span>
            <span className="shrink-0 text-sm text-muted">{describe(playlist)}</span>
          </button>
        ))}
      </ScrollArea>
      <form onSubmit={(event) => void create(event)} className="mt-4 flex gap-2">
        <TextField
          aria-label={t('cloud.playlists.newName')}
          placeholder={t('cloud.playlists.newName')}
          maxLength={500}
          value={name}
          onChange={setName}
          readOnly={busyWith !== null}
          className="grow"
        />
        <Button
          type="submit"
          busy={busyWith === NEW_PLAYLIST}
          disabled={busyWith !== null || name.trim() === ''}
        >
          {t('cloud.playlists.create')}
        </Button>
      </form>
    </>
  );
}

/**
 * Whether it is open is up to the owner. A successful addition asks for closing through the same
 * callback as the dialog itself.
 */
export function AddToPlaylistDialog({
  open,
  onOpenChange,
  sessionId,
}: {
  open: boolean;
  onOpenChange(open: boolean): void;
  sessionId: string;
}) {
  const { t } = useI18n();
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={t('cloud.playlists.add')}
      description={t('cloud.playlists.description')}
      closeLabel={t('common.actions.close')}
    >
      <PlaylistChoice sessionId={sessionId} onDone={() => onOpenChange(false)} />
    </Dialog>
  );
}
