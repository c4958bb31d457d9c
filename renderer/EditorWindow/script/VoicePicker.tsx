/*
 * Lets the user choose the voice of the voiceover and hear an example of it. VoicePicker asks for
 * the catalog when it is mounted, shows a hint until the answer comes and a message if it is a
 * failure, and draws VoiceChoice only with a catalog. There the language narrows the list, while
 * the chosen voice belongs to the parent and changes through onChange. The preview keeps its own
 * state, which decides between the play and the stop icon.
 */
import { PlayIcon, StopIcon } from '@phosphor-icons/react';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { getBridge } from '../../../bridge/page';
import type { CloudResult, Voice, VoiceCatalog } from '../../../bridge/records/cloud';
import { describeCloudError } from '../../account/describeCloudError';
import { useI18n } from '../../locales/i18n';
import { byLabel, nameLanguages } from '../../locales/nameLanguages';
import { resolveWebMediaUrl } from '../../scene/media/mediaUrls';
import { IconButton } from '../../ui/IconButton';
import { Select } from '../../ui/Select';
import { CloudPanelHint } from '../cloud/CloudPanel';

/**
 * Stands among the language codes as a value of the select, so it must differ from the codes in
 * the catalog.
 */
const ALL_LANGUAGES = 'all';

/**
 * Null until the answer is there. A failure is an answer too, and isn't asked for again until the
 * next mount.
 */
function useVoices(): CloudResult<VoiceCatalog> | null {
  const [reply, setReply] = useState<CloudResult<VoiceCatalog> | null>(null);
  useEffect(() => {
    // Lets an answer that arrives after the unmount be dropped.
    let isShown = true;
    void getBridge()
      .quillary.getVoices()
      .then((answer) => {
        if (isShown) setReply(answer);
      });
    return () => {
      isShown = false;
    };
  }, []);
  return reply;
}

/**
 * Clearing the ref matters as much as the pause: callbacks of the old player compare it with their
 * own player and then do nothing.
 */
function stop(audio: RefObject<HTMLAudioElement | null>) {
  audio.current?.pause();
  audio.current = null;
}

/** Plays one voice's example at a time. */
function useVoicePreview() {
  const [playingId, setPlayingId] = useState<string | null>(null);
  const audio = useRef<HTMLAudioElement | null>(null);
  // An audio element plays on without being in the page, so it has to be stopped when the picker
  // goes.
  useEffect(() => () => stop(audio), []);
  const toggle = ({ id, previewUrl }: Voice) => {
    stop(audio);
    // Still the id from the last render, although the sound has just been stopped. With A playing,
    // a press on A ends in silence and a press on B changes over to B.
    const isStop = playingId === id;
    setPlayingId(isStop ? null : id);
    if (isStop || !previewUrl) return;
    const player = new Audio();
    audio.current = player;
    // Serves the natural end and a failure alike. Pausing a player can reject its pending play,
    // and without the comparison that late rejection would reset the button of the voice started
    // since.
    const end = () => {
      if (audio.current === player) setPlayingId(null);
    };
    player.onended = end;
    const play = (url: string) => {
      // While the url was being resolved, the user may have stopped or started another voice; the
      // old example must not sound then.
      if (audio.current !== player) return undefined;
      player.src = url;
      return player.play();
    };
    // play returns the promise of the player, so a refusal to play ends in the same catch as a url
    // that can't be resolved.
    resolveWebMediaUrl(previewUrl).then(play).catch(end);
  };
  return { playingId, toggle };
}

function listLanguages({ voices, languageNames }: VoiceCatalog, locale: string) {
  // One entry for each language: en, en, de becomes en, de.
  const codes = [...new Set(voices.map(({ language }) => language))];
  return nameLanguages(codes, locale, languageNames).sort(byLabel(locale));
}

/**
 * Empty parts vanish together with their separator: Nova without an accent becomes "Nova ·
 * female".
 */
const describeVoice = ({ name, accent, gender }: Voice) =>
  [name, accent, gender].filter(Boolean).join(' · ');

interface VoicePickerProps {
  /** Null when none is chosen. */
  voiceId: string | null;
  disabled: boolean;
  onChange(voiceId: string): void;
}

function VoiceChoice({
  catalog,
  voiceId,
  disabled,
  onChange,
}: VoicePickerProps & { catalog: VoiceCatalog }) {
  const { t, locale } = useI18n();
  const [language, setLanguage] = useState(ALL_LANGUAGES);
  const { playingId, toggle } = useVoicePreview();
  const { voices } = catalog;
  // Searched in the whole catalog, not in the filtered list, so name, description and preview
  // remain when another language is selected.
  const chosen = voices.find(({ id }) => id === voiceId);
  const isPlaying = chosen !== undefined && playingId === chosen.id;
  return (
    <>
      <Select
        label={t('cloud.voices.language')}
        value={language}
        options={[
          { value: ALL_LANGUAGES, label: t('cloud.voices.allLanguages') },
          ...listLanguages(catalog, locale),
        ]}
        onChange={setLanguage}
        disabled={disabled}
      />
      <div className="flex gap-2">
        <Select
          label={t('cloud.voices.title')}
          value={voiceId ?? undefined}
          // The list may not hold the voice that is chosen.
          shown={chosen?.name}
          placeholder={t('cloud.voices.choose')}
          options={voices
            .filter((voice) => language === ALL_LANGUAGES || voice.language === language)
            .map((voice) => ({ value: voice.id, label: describeVoice(voice) }))}
          onChange={onChange}
          disabled={disabled}
          className="grow"
        />
        <IconButton
          label={t(isPlaying ? 'cloud.voices.stopPreview' : 'cloud.voices.preview')}
          icon={
            isPlaying ? <StopIcon size={16} weight="fill" /> : <PlayIcon size={16} weight="fill" />
          }
          disabled={!chosen?.previewUrl}
          onClick={() => chosen && toggle(chosen)}
          className="bg-control"
        />
      </div>
      {chosen?.description && <CloudPanelHint>{chosen.description}</CloudPanelHint>}
    </>
  );
}

export function VoicePicker(props: VoicePickerProps) {
  const { t } = useI18n();
  const reply = useVoices();
  if (!reply) return <CloudPanelHint>{t('cloud.voices.loading')}</CloudPanelHint>;
  if (reply.ok) return <VoiceChoice catalog={reply.value} {...props} />;
  const message = describeCloudError(reply.error);
  return <p className="text-sm text-danger">{t('cloud.voices.unavailable', { message })}</p>;
}
