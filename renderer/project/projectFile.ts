import { projectFileVersion } from '../../bridge/records/projects';
import type { PersistedEditorState } from './editFields';
import { fileUrlToPath } from './fileUrls';
import { borderRadiusPxToPercent, getDefaultBorderRadius } from './frameDefaults';
import { trimToLimits } from './limits';
import type { EditorState } from './normalizeEditorState';
import { normalizeEditorState } from './normalizeEditorState';
import { isRecord, readRecord } from './readValue';
import { createPartNames, originOf } from './regionIds';
import type { AnnotationRegion, Region } from './types';

/** The contents of a `.quillary` file. */
export interface ProjectFile {
  version: number;
  /** Stays the same when the project is renamed. */
  projectId?: string;
  /** A local path; older files may hold a `file://` URL. */
  videoPath: string;
  /** Without `cutOffRegions` nothing was cut off, or an earlier version of the program has written it. */
  editor: Omit<PersistedEditorState, 'cutOffRegions'> &
    Partial<Pick<PersistedEditorState, 'cutOffRegions'>>;
}

export function createProjectFile(
  videoPath: string,
  editor: ProjectFile['editor'],
  projectId?: string | null,
): ProjectFile {
  return {
    version: projectFileVersion,
    ...(projectId?.trim() ? { projectId } : {}),
    videoPath,
    editor,
  };
}

/** The shape only: the editor state is made valid by `normalizeEditorState`. */
export function isValidProjectFile(value: unknown): value is ProjectFile {
  return (
    isRecord(value) &&
    typeof value.version === 'number' &&
    (value.projectId === undefined || typeof value.projectId === 'string') &&
    typeof value.videoPath === 'string' &&
    value.videoPath.trim() !== '' &&
    isRecord(value.editor)
  );
}

/** The tuning is only for trials, so project files don't contain it. */
function stripZoomMotionBlurTuning<State extends object>(
  editor: State,
): Omit<State, 'zoomMotionBlurTuning'> {
  const { zoomMotionBlurTuning: _, ...rest } = editor as State & { zoomMotionBlurTuning?: unknown };
  return rest;
}

/** Upgrades the edit of an older file to what today's program stores. */
function upgradeEditor(version: number, editor: Record<string, unknown>): Record<string, unknown> {
  if (version >= 2 || typeof editor.borderRadius !== 'number') return editor;
  return {
    ...editor,
    borderRadius:
      editor.borderRadius === 0
        ? getDefaultBorderRadius()
        : borderRadiusPxToPercent(editor.borderRadius),
  };
}

/**
 * Earlier versions named each part of a parted annotation like a region of its own. Parts are told by their
 * layer, which they share with nothing else.
 */
function nameParts(edit: EditorState): EditorState {
  const { annotationRegions, cutOffRegions } = edit;
  const parts = [...annotationRegions, ...cutOffRegions.annotationRegions];
  const namePart = createPartNames(parts);
  const firstByLook = new Map<string, Region>();
  const names = new Map<string, string>();
  for (const part of parts) {
    const look = JSON.stringify({ ...part, id: '', startMs: 0, endMs: 0 });
    const first = firstByLook.get(look);
    if (!first) firstByLook.set(look, part);
    else if (!names.has(part.id) && originOf(first.id) !== originOf(part.id)) {
      names.set(part.id, namePart(first));
    }
  }
  if (names.size === 0) return edit;
  const rename = (part: AnnotationRegion) => ({ ...part, id: names.get(part.id) ?? part.id });
  return {
    ...edit,
    annotationRegions: annotationRegions.map(rename),
    cutOffRegions: {
      ...cutOffRegions,
      annotationRegions: cutOffRegions.annotationRegions.map(rename),
    },
  };
}

/** What the editor opens, taken out of a file that passed `isValidProjectFile`. */
export function readProjectFile(project: ProjectFile): {
  videoPath: string;
  editor: EditorState;
  /** Some of the edit is beyond what the editor can show, and left out. */
  isTrimmed: boolean;
} {
  const stored = stripZoomMotionBlurTuning(readRecord(project.editor));
  const editor = trimToLimits(stored);
  return {
    videoPath: fileUrlToPath(project.videoPath),
    editor: nameParts(normalizeEditorState(upgradeEditor(project.version, editor))),
    isTrimmed: editor !== stored,
  };
}
