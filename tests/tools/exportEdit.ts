import { mkdtemp, readdir, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { EditorState } from '../../renderer/project/normalizeEditorState';
import { normalizeEditorState } from '../../renderer/project/normalizeEditorState';
import { createProjectFile } from '../../renderer/project/projectFile';
import { runUnattendedExport } from './unattendedExport';

/**
 * Exports an edit of a recording in this folder with the real program, whose temporary files go to a
 * folder of their own.
 */
export async function exportEdit(
  folder: string,
  name: string,
  edit: Partial<EditorState>,
  { recording = 'recording.mp4', ...more }: { recording?: string } & Record<string, string> = {},
) {
  const [project, OUTPUT] = [join(folder, `${name}.quillary`), join(folder, `${name}.mp4`)];
  // The browser opens a socket in there, whose path may only have 107 bytes.
  const temp = await mkdtemp(join(tmpdir(), 'temp-'));
  const plain = { padding: 0, borderRadius: 0, shadowIntensity: 0, showCursor: false };
  const state = normalizeEditorState({ ...plain, ...edit });
  await writeFile(project, JSON.stringify(createProjectFile(join(folder, recording), state)));
  const options = { PROJECT: project, OUTPUT, QUALITY: 'source', FPS: '30', ...more };
  const done = await runUnattendedExport(join(folder, 'home'), options, { TMPDIR: temp });
  const left = (await readdir(temp)).filter((file) => file.startsWith('quillary-export'));
  return { ...done, output: OUTPUT, left };
}
