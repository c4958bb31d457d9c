import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { MainContext } from '../context';
import { createJsonFile, isJsonObject } from '../ground/jsonFileStore';

/**
 * The programs that listen, and their models, that the user has chosen in a dialog. A page names one of
 * them when it asks for captions, and what it names is run. So they are kept where no page can write.
 */
export interface ChosenCaptionTools {
  remember(path: string): Promise<void>;
  isChosen(path: string): Promise<boolean>;
}

function pathsIn(value: unknown): string[] {
  if (!isJsonObject(value)) return [];
  const { whisperExecutablePath, whisperModelPath } = value;
  return [whisperExecutablePath, whisperModelPath].filter((path) => typeof path === 'string');
}

/** Earlier versions kept the choices only in the settings of the editor and in its presets. */
function readEarlierChoices({ readAppSetting }: MainContext['appSettings']): string[] {
  const presets = readAppSetting('quillary.editor.presets');
  return [
    readAppSetting('quillary.editor.preferences'),
    ...(Array.isArray(presets) ? presets.map((preset) => preset?.snapshot) : []),
  ].flatMap(pathsIn);
}

export function createChosenCaptionTools({
  directories,
  appSettings,
}: Pick<MainContext, 'directories' | 'appSettings'>): ChosenCaptionTools {
  const path = join(directories.userData, 'caption-tools.json');
  const file = createJsonFile(path, Array.isArray);
  const keyOf = (tool: string) => resolve(tool.trim());
  const add = (tools: string[]) =>
    file.change((known) => [...new Set([...((known as string[]) ?? []), ...tools.map(keyOf)])]);

  // Only once, and before there is a page: from then on, pages can write what they like into settings.
  if (!existsSync(path)) {
    add(readEarlierChoices(appSettings)).catch((error) =>
      console.error('The chosen caption programs could not be stored:', error),
    );
  }
  return {
    remember: (tool) => add([tool]),
    async isChosen(tool) {
      const known = (await file.read()) as string[] | undefined;
      return known?.includes(keyOf(tool)) === true;
    },
  };
}
