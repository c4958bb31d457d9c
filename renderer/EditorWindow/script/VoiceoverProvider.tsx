/*
 * Creates the voiceover controller of an editor, connects it while the provider is mounted, and
 * hands it down by context. Components take methods from useVoiceover and values from
 * useVoiceoverState; both throw outside the provider.
 */
import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { useCloudAccount } from '../../account/CloudAccountProvider';
import { toast } from '../../ui/toasts';
import type { Editor } from '../editor/createEditor';
import { type AiVoiceoverController, createAiVoiceover } from './createAiVoiceover';
import type { AiVoiceoverState } from './voiceoverDesk';

const VoiceoverContext = createContext<AiVoiceoverController | null>(null);

/** Keeps the script of the open video, also while its panel isn't shown. */
export function VoiceoverProvider({ editor, children }: { editor: Editor; children: ReactNode }) {
  const account = useCloudAccount();
  // The initializer runs on the first render only, so the controller and its draft survive
  // redraws.
  const [voiceover] = useState(() => createAiVoiceover({ editor, account, notify: toast }));
  // connect returns the way to stop, which React calls as the cleanup. Without the service the
  // controller exists but follows nothing.
  useEffect(() => (account.hasService ? voiceover.connect() : undefined), [account, voiceover]);
  return <VoiceoverContext value={voiceover}>{children}</VoiceoverContext>;
}

export function useVoiceover(): AiVoiceoverController {
  const voiceover = useContext(VoiceoverContext);
  if (!voiceover) throw new Error('The voiceover is used outside <VoiceoverProvider>');
  return voiceover;
}

/** Redraws the component when what it selects has changed. */
export function useVoiceoverState<Value>(select: (state: AiVoiceoverState) => Value): Value {
  // Select a stored value or a primitive: an object built on each call never compares equal.
  return useStore(useVoiceover().state, select);
}
