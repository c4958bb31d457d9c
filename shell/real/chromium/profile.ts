import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Environment } from '../../index';

type Settings = { [name: string]: unknown };

/** What a program's window has no use for: the browser's own frame, offers and bubbles. */
const ownSettings: Settings = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  browser: { custom_chrome_frame: false, has_seen_welcome_page: true },
  credentials_enable_leak_detection: false,
  credentials_enable_service: false,
  // Otherwise it offers to restore the windows of a run that was killed.
  profile: { exit_type: 'Normal', password_manager_enabled: false },
  translate: { enabled: false },
};

function isRecord(value: unknown): value is Settings {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

function merge(base: Settings, over: Settings): Settings {
  const merged = { ...base };
  for (const [name, value] of Object.entries(over)) {
    const current = merged[name];
    merged[name] = isRecord(value) && isRecord(current) ? merge(current, value) : value;
  }
  return merged;
}

/**
 * The languages that the user has chosen for the system, best first: "de_AT.UTF-8" is "de-AT", and "C" is
 * none.
 */
function readSystemLanguages(env: Environment): string[] {
  const chosen = env.LC_ALL || env.LC_MESSAGES || env.LANG || '';
  const names = `${env.LANGUAGE ?? ''}:${chosen}`.split(':');
  return names.flatMap((name) => /^[a-z]{2,3}(_[A-Z]{2})?/.exec(name)?.[0].replace('_', '-') ?? []);
}

/** Many systems have the browser in English only; pages would then take the user for English, too. */
function chooseLanguages(env: Environment): Settings {
  const languages = [...new Set(readSystemLanguages(env))].join(',');
  return languages ? { intl: { accept_languages: languages, selected_languages: languages } } : {};
}

/** Makes the browser's profile ready; what the browser itself keeps there stays. */
export async function prepareProfile(folder: string, env: Environment): Promise<void> {
  const file = join(folder, 'Default', 'Preferences');
  await mkdir(join(folder, 'Default'), { recursive: true });
  let current: unknown;
  try {
    current = JSON.parse(await readFile(file, 'utf8'));
  } catch {
    // A new profile, or a broken one that the browser would replace too.
  }
  const settings = merge(ownSettings, chooseLanguages(env));
  await writeFile(file, JSON.stringify(merge(isRecord(current) ? current : {}, settings)));
}

/**
 * KDE loads this into every GTK program. When the desktop's colours change it ends the browser, and
 * with it a recording.
 */
const harmfulGtkModule = 'libcolorreload-gtk-module.so';

/** An environment in which GTK finds an empty file in its place; it then goes on without it. */
export async function leaveOutGtkModule(
  profileFolder: string,
  { GTK_PATH }: Environment,
): Promise<Environment> {
  const folder = join(profileFolder, 'gtk');
  await mkdir(join(folder, 'modules'), { recursive: true });
  await writeFile(join(folder, 'modules', harmfulGtkModule), '');
  return { GTK_PATH: GTK_PATH ? `${folder}:${GTK_PATH}` : folder };
}
