/** The fields in which a record, or each record of a list, names a file or holds records that do. */
interface FileFields {
  readonly [field: string]: FileFields | 'file';
}

/** By each list on the timeline; one that is missing here doesn’t compile. */
export const REGION_FILES = {
  clipRegions: {},
  zoomRegions: {},
  speedRegions: {},
  /** Their pictures lie in the project itself. */
  annotationRegions: {},
  audioRegions: { audioPath: 'file' },
  autoCaptions: {},
} as const satisfies FileFields;

const EDIT_FILES: FileFields = {
  wallpaper: 'file',
  webcam: { sourcePath: 'file' },
  ...REGION_FILES,
  cutOffRegions: REGION_FILES,
  /** Only earlier versions wrote these. */
  audioTracks: { sourcePath: 'file' },
};

const PROJECT_FILES: FileFields = { videoPath: 'file', editor: EDIT_FILES };

type Rename = (name: string) => string;

function renameIn(value: unknown, fields: FileFields | 'file', rename: Rename): unknown {
  if (fields === 'file') return typeof value === 'string' ? rename(value) : value;
  if (Array.isArray(value)) return value.map((entry) => renameIn(entry, fields, rename));
  if (typeof value !== 'object' || value === null) return value;
  const renamed: Record<string, unknown> = { ...value };
  for (const field of Object.keys(fields).filter((field) => field in value))
    renamed[field] = renameIn(renamed[field], fields[field]!, rename);
  return renamed;
}

function listIn(value: unknown, fields: FileFields): string[] {
  const names: string[] = [];
  renameIn(value, fields, (name) => {
    names.push(name);
    return name;
  });
  return names;
}

/** The same project with other names for its recording and for all else that it shows or plays. */
export const renameProjectFiles = <T>(project: T, rename: Rename): T =>
  renameIn(project, PROJECT_FILES, rename) as T;

/** Everything that a project shows or plays, as it stands there: paths, web addresses, colours. */
export const listProjectFiles = (project: unknown) => listIn(project, PROJECT_FILES);

/** The same of an edit alone, which is a project without its recording. */
export const listEditFiles = (edit: object) => listIn(edit, EDIT_FILES);
