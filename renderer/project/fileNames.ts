/** The last part of a path of any system. */
export function getFileName(path: string): string {
  return path.split(/[\\/]/).at(-1)!;
}

/** The file name without its last extension. */
export function getBaseName(path: string): string {
  return getFileName(path).replace(/\.[^.]*$/, '');
}
