import { getBridge } from '../../../bridge/page';
import {
  type InstructionsDocument,
  voiceoverVersion,
} from '../../../bridge/records/cloudDocuments';
import { say } from '../../locales/say';
import { forgetUnsavedWork } from '../cloud/unsavedWork';
import { buildManualInstructions } from './buildManualInstructions';
import { changeVideoNarration, retimeScriptText, scriptText } from './scriptText';
import type { Place, VoiceoverDesk } from './voiceoverDesk';

/** Keeps what the user changes of the script. */
export function createScriptSaver(desk: VoiceoverDesk) {
  const { editor, account, notify, state, run, markPlace, show } = desk;
  const { takeScript, orderScript, storeLink } = desk;
  const { getState, setState } = state;

  /** Where nobody speaks, the service has no document that could be changed. */
  async function buildTypedScript(text: string): Promise<InstructionsDocument | null> {
    const { manualScript } = getState();
    const voices = await getBridge().quillary.getVoices();
    const catalog = voices.ok ? voices.value : null;
    const voiceId = catalog?.defaultVoiceId ?? catalog?.voices[0]?.id;
    if (!manualScript?.videoUrl || !voiceId) {
      notify.error(say('cloud.script.failures.prepare'));
      return null;
    }
    const video = editor.stores.parts.videoPlaybackRef.current?.video;
    return buildManualInstructions({
      sessionId: manualScript.sessionId,
      videoUrl: manualScript.videoUrl,
      durationSeconds: editor.editing.projection.timelineDuration,
      size: { width: video?.videoWidth || 1920, height: video?.videoHeight || 1080 },
      text,
      voiceId,
    });
  }

  async function save(place: Place): Promise<boolean> {
    const { link, instructions, manualScript, draft } = getState();
    if (!link) return true;
    const text = draft ?? scriptText(instructions);
    const document = manualScript
      ? await buildTypedScript(text)
      : instructions && retimeScriptText(instructions, text);
    if (!document) return false;
    const note = manualScript ? 'Script written' : 'Script edited';
    const reply = await getBridge().quillary.saveInstructions(
      manualScript?.sessionId ?? link.sessionId,
      document,
      `${note} in Quillary Desktop`,
    );
    if (!takeScript(place, reply, say('cloud.script.failures.save'))) return false;
    forgetUnsavedWork('script', { sessionId: link.sessionId, work: draft });
    show(place, { manualScript: null });
    // The user may have typed more while this was being saved.
    if (getState().draft === draft) show(place, { draft: null });
    return true;
  }

  return {
    setDraft(text: string | null) {
      const isScript = text?.trim() === scriptText(getState().instructions).trim();
      setState({ draft: isScript ? null : text });
    },
    /** True when nothing is left to be saved. */
    async saveScript(): Promise<boolean> {
      const { draft, manualScript } = getState();
      if (draft === null && !manualScript) return true;
      let isSaved = false;
      await run('saving', async (place) => {
        isSaved = await save(place);
      });
      return isSaved;
    },
    /** Saves what was typed when the user turns to something else; an empty field takes nothing. */
    keepDraft(place = markPlace()) {
      const { draft, instructions, manualScript, phase } = getState();
      if (!draft?.trim() || phase === 'saving') return;
      // To write a whole document, its video has to be open.
      const canSave = manualScript ? manualScript.videoUrl && place.isOpen() : instructions;
      if (canSave) void save(place);
    },
    async chooseVoice(voiceId: string) {
      const { link, instructions } = getState();
      if (!link || !instructions) return;
      await run('saving', async (place) => {
        const document = changeVideoNarration(instructions, (narration) => {
          narration.voiceId = voiceId;
        });
        const note = 'Voice changed in Quillary Desktop';
        const reply = await getBridge().quillary.saveInstructions(link.sessionId, document, note);
        takeScript(place, reply, say('cloud.script.failures.voice'));
      });
    },
    async translate(language: string) {
      const { link } = getState();
      if (!link) return;
      await run('translating', async (place) => {
        const document = await orderScript(
          place,
          (script) => getBridge().quillary.translateVideo(link.sessionId, language, script),
          say('cloud.script.failures.translate'),
        );
        const { link: latest } = getState();
        if (!document || !latest) return;
        // The voiceover that it may still name isn't one of the new text, and must not be offered.
        storeLink(markPlace(), { ...latest, voiceover: voiceoverVersion(document) });
        // Who has stopped waiting and asked again gets one answer to both.
        notify.success(say('cloud.script.translated'), { id: 'script-translated' });
      });
      void account.refreshWallet();
    },
  };
}
