/*
 * Draws the voiceover panel of a video that is linked to a session on the service: notices first,
 * then the script editor, the voice and voiceover controls, the translation, and a button for
 * playlists. The link comes down as a prop, the script, draft and phase are read from the
 * voiceover state, and clips and audio regions from the timeline. Clicks go to the voiceover
 * controller, and its state changes redraw the parts. The sections that edit, generate or
 * translate appear only once instructions are there.
 */
import { MicrophoneStageIcon, PlaylistIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import type { ProjectLink } from '../../../bridge/records/cloud';
import { videoNarration } from '../../../bridge/records/cloudDocuments';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { SwitchField } from '../../ui/Switch';
import {
  CloudPanelHint,
  CloudPanelNotice,
  CloudPanelSection,
  CloudPanelWaiting,
} from '../cloud/CloudPanel';
import { TranslationPicker } from '../cloud/TranslationPicker';
import { useEditorUiState, useTimelineState } from '../document/EditorStoresProvider';
import { AddToPlaylistDialog } from './AddToPlaylistDialog';
import { findVoiceoverMutedClips, hasVoiceover, isVoiceoverNew } from './narrationRegions';
import { ScriptField } from './ScriptField';
import { isScriptStale } from './scriptLayout';
import { scriptText } from './scriptText';
import { useVoiceover, useVoiceoverState } from './VoiceoverProvider';
import { VoicePicker } from './VoicePicker';

/**
 * A phase other than idle means that some step is under way. A running translation, for example,
 * disables saving and the choice of a voice as well.
 */
const useIsBusy = () => useVoiceoverState((state) => state.phase !== 'idle');

/**
 * The field writes what is typed into the shared draft, so the buttons here need no access to the
 * field: saving and undoing both work on that draft.
 */
function ScriptEditor() {
  const { t } = useI18n();
  const { saveScript, setDraft } = useVoiceover();
  const isBusy = useIsBusy();
  // Null means that nothing was typed, while an empty string is the draft of somebody who deleted
  // everything. With a blank draft the save button is shown but disabled, and undo can still bring
  // the saved script back.
  const draft = useVoiceoverState((state) => state.draft);
  return (
    <CloudPanelSection label={t('settings.sections.voiceover')}>
      <ScriptField disabled={isBusy} />
      {draft !== null && (
        <div className="flex gap-2">
          <Button disabled={isBusy || draft.trim() === ''} onClick={() => void saveScript()}>
            {t('cloud.script.save')}
          </Button>
          <Button variant="ghost" onClick={() => setDraft(null)}>
            {t('cloud.script.undoChanges')}
          </Button>
        </div>
      )}
    </CloudPanelSection>
  );
}

/** What is on the timeline already. */
function PlacedVoiceover({ link }: { link: ProjectLink }) {
  const { t } = useI18n();
  const { removeVoiceover, setOriginalVoiceMuted } = useVoiceover();
  const isBusy = useIsBusy();
  // The switch keeps no state of its own: it is on while at least one clip counts as muted for
  // this voiceover. The selector boils the list down to a boolean, which stays equal even if the
  // list is a new array.
  const isMuted = useTimelineState((tracks) => findVoiceoverMutedClips(link, tracks).length > 0);
  return (
    <>
      <SwitchField
        label={t('cloud.script.muteOriginal')}
        checked={isMuted}
        onChange={setOriginalVoiceMuted}
        disabled={isBusy}
      />
      <Button variant="ghost" disabled={isBusy} onClick={removeVoiceover}>
        {t('cloud.script.removeVoiceover')}
      </Button>
    </>
  );
}

/**
 * A draft needs no separate save before generating: the controller saves it first and goes on only
 * if that succeeds.
 */
function Voiceover({ link }: { link: ProjectLink }) {
  const { t } = useI18n();
  const { chooseVoice, generateVoiceover, stopWaiting } = useVoiceover();
  // Lives in this component only, so it is true again after each mount. It tells the next
  // generation what to do; the original voice under a placed voiceover is switched in
  // PlacedVoiceover.
  const [replaceOriginalVoice, setReplaceOriginalVoice] = useState(true);
  const isBusy = useIsBusy();
  // Needed by name, since only saving, generating and translating show a waiting line. The name is
  // also part of the key of its text, so a phase added to that condition needs a text under
  // cloud.script.phases.
  const phase = useVoiceoverState((state) => state.phase);
  // Read from the instructions, so a new choice shows once chooseVoice has changed them. Null when
  // there is no video narration or it names no voice.
  const voiceId = useVoiceoverState(
    ({ instructions }) => videoNarration(instructions)?.voiceId ?? null,
  );
  // Judges the text as the field shows it. An emptied draft over a saved "Hello" is blank, because
  // only null falls back to the saved text.
  const isBlank = useVoiceoverState(
    ({ draft, instructions }) => (draft ?? scriptText(instructions)).trim() === '',
  );
  // Read from the timeline rather than remembered. It chooses between generate and regenerate,
  // holds back the notice below, and brings in the controls of the placed voiceover.
  const isPlaced = useTimelineState(({ audioRegions }) => hasVoiceover(link, audioRegions));
  const isNew = useVoiceoverState(({ instructions }) => isVoiceoverNew(link, instructions));
  // Shared by the main button and the notice, so that both follow the switch for the original
  // voice.
  const generate = () => void generateVoiceover({ replaceOriginalVoice });
  return (
    <>
      <CloudPanelSection label={t('cloud.voices.title')}>
        <VoicePicker voiceId={voiceId} disabled={isBusy} onChange={(id) => void chooseVoice(id)} />
      </CloudPanelSection>
      <div className="flex flex-col gap-2">
        <SwitchField
          label={t('cloud.script.replaceVoice')}
          checked={replaceOriginalVoice}
          onChange={setReplaceOriginalVoice}
          disabled={isBusy}
        />
        <Button
          variant="primary"
          icon={<MicrophoneStageIcon size={16} weight="fill" />}
          disabled={isBusy || isBlank}
          onClick={generate}
        >
          {isPlaced ? t('cloud.script.regenerate') : t('cloud.script.generate')}
        </Button>
        {(phase === 'saving' || phase === 'generating' || phase === 'translating') && (
          <CloudPanelWaiting text={t(`cloud.script.phases.${phase}`)} onCancel={stopWaiting} />
        )}
        {isNew && !isPlaced && !isBusy && (
          <CloudPanelNotice kind="warning" text={t('cloud.script.voiceoverReady')}>
            <Button size="sm" onClick={generate}>
              {t('cloud.script.addVoiceover')}
            </Button>
          </CloudPanelNotice>
        )}
        {isPlaced && <PlacedVoiceover link={link} />}
      </div>
    </>
  );
}

/**
 * The controller saves a draft before it translates, so the translation starts from what the field
 * shows. If saving fails, nothing is translated.
 */
function Translation() {
  const { t } = useI18n();
  const { translate } = useVoiceover();
  // The picker tells two cases apart: in the phase saving it is busy without translating, in the
  // phase translating it is both.
  const phase = useVoiceoverState((state) => state.phase);
  return (
    <CloudPanelSection label={t('cloud.translation.title')}>
      <TranslationPicker
        label={t('cloud.translation.targetLanguage')}
        isBusy={phase !== 'idle'}
        isTranslating={phase === 'translating'}
        onTranslate={(language) => void translate(language)}
      />
      <CloudPanelHint>{t('cloud.script.translateHint')}</CloudPanelHint>
    </CloudPanelSection>
  );
}

/** What stands in the way of a good voiceover. */
function Notices({ link }: { link: ProjectLink }) {
  const { t } = useI18n();
  const { createScript, reload } = useVoiceover();
  const isBusy = useIsBusy();
  const loadError = useVoiceoverState((state) => state.loadError);
  // The duration is in seconds and the check takes milliseconds: 12.5 becomes 12500.
  const sourceMs = useEditorUiState((state) => 1000 * state.duration);
  // Compares the link with the clips as they are now, so the warning can come and go while the
  // user edits, without a reload.
  const isStale = useTimelineState(({ clipRegions }) => isScriptStale(link, clipRegions, sourceMs));
  // Both notices offer the same step in different words. It sends the present edit, and a new
  // script then takes the place of the old one and of the draft.
  const recreate = (label: string) => (
    <Button size="sm" disabled={isBusy} onClick={() => void createScript()}>
      {label}
    </Button>
  );
  return (
    <>
      {isStale && (
        <CloudPanelNotice kind="warning" text={t('cloud.script.stale')}>
          {recreate(t('cloud.script.recreateStale'))}
        </CloudPanelNotice>
      )}
      {loadError !== null && (
        <CloudPanelNotice kind="error" text={loadError}>
          <Button size="sm" disabled={isBusy} onClick={() => void reload()}>
            {t('cloud.script.tryAgain')}
          </Button>
          {recreate(t('cloud.script.recreate'))}
        </CloudPanelNotice>
      )}
    </>
  );
}

/** A video that has a script on the service. */
export function LinkedScript({ link }: { link: ProjectLink }) {
  const { t } = useI18n();
  // A loaded script without any words still counts as a script, so its editor appears and can be
  // filled.
  const hasScript = useVoiceoverState((state) => state.instructions !== null);
  // Without instructions, no error means that the answer is still to come. Once there is an error
  // the hint goes, and Notices offers to reload or to recreate.
  const isLoading = useVoiceoverState((state) => state.loadError === null);
  // The dialog needs nothing but the session, so the playlist button is there even while the
  // script is loading or has failed to load.
  const [isChoosingPlaylist, setChoosingPlaylist] = useState(false);
  return (
    <>
      <Notices link={link} />
      {hasScript && (
        <>
          <ScriptEditor />
          <Voiceover link={link} />
          <Translation />
        </>
      )}
      {!hasScript && isLoading && <CloudPanelHint>{t('cloud.script.loading')}</CloudPanelHint>}
      <Button icon={<PlaylistIcon size={16} />} onClick={() => setChoosingPlaylist(true)}>
        {t('cloud.playlists.add')}
      </Button>
      <AddToPlaylistDialog
        open={isChoosingPlaylist}
        onOpenChange={setChoosingPlaylist}
        sessionId={link.sessionId}
      />
    </>
  );
}
