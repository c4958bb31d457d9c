/*
 * Loads the voices from the service, shapes the reply into a catalog and keeps it in memory for an
 * hour. A reply that isn't structured fails the whole load, while inside a structured one unusable
 * rows are left out and missing names or languages get a default. The kept catalog belongs to one
 * createVoices call, and callers share the same object until it is too old.
 */
import type { Voice, VoiceCatalog } from '../../../bridge/records/cloud';
import { say } from '../../texts/say';
import { isStructured, QuillaryApiError } from '../errors';
import { exchange, unreadableReply } from '../exchange';
import { member, optionalText, rowsOf, type ServiceConnection } from './connection';

const keptForMs = 60 * 60 * 1000;

function textsOf(value: unknown): Record<string, string> {
  const entries = isStructured(value) ? Object.entries(value) : [];
  return Object.fromEntries(
    entries.filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
  );
}

/**
 * Answers a list so that flatMap can drop a row: one without an id, or with isLegacy exactly true,
 * gives nothing.
 */
function readVoice(entry: unknown): Voice[] {
  const read = (name: string) => optionalText(member(entry, name));
  const id = read('id');
  if (id === null || member(entry, 'isLegacy') === true) return [];
  return [
    {
      id,
      name: read('name') ?? id,
      gender: read('gender'),
      accent: read('accent'),
      description: read('description'),
      language: read('language') ?? 'multi',
      languageLabel: read('languageLabel'),
      previewUrl: read('previewUrl'),
      isDefault: member(entry, 'isDefault') === true,
    },
  ];
}

export function normalizeVoiceCatalog(file: unknown): VoiceCatalog {
  return {
    defaultVoiceId: optionalText(member(file, 'defaultVoiceId')),
    languageNames: textsOf(member(file, 'languageNames')),
    languageDefaults: textsOf(member(file, 'languageDefaults')),
    voices: rowsOf(file, 'voices').flatMap(readVoice),
  };
}

export function createVoices({ endpoints, fetch }: ServiceConnection, now: () => number) {
  let latest: { at: number; catalog: VoiceCatalog } | null = null;
  return {
    /** Everybody's voices; a list of the last hour will do. */
    async voices(): Promise<VoiceCatalog> {
      // At an age of 3,599,999 ms the catalog is still used; at 3,600,000 ms it is loaded again.
      if (latest && now() - latest.at < keptForMs) return latest.catalog;
      const question = { url: endpoints.voicesUrl, cache: 'no-cache' } as const;
      const { status, isOk, body } = await exchange(fetch, question, 'Cannot load voices');
      if (!isOk) throw new QuillaryApiError(status, 'UPSTREAM_FAILURE', say('Cannot load voices.'));
      if (!isStructured(body)) throw unreadableReply();
      const catalog = normalizeVoiceCatalog(body);
      // Reached only after a readable reply, so a failed load isn't remembered.
      latest = { at: now(), catalog };
      return catalog;
    },
  };
}
