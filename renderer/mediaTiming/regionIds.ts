/** The number with which the ids of a kind go on, after a project with ids of its own was opened. */
export function nextRegionIdNumber(prefix: string, ids: readonly string[]): number {
  const pattern = new RegExp(`^${prefix}-(\\d+)$`);
  return ids.reduce((next, id) => {
    const number = Number(pattern.exec(id)?.[1] ?? 0);
    return Math.max(next, number + 1);
  }, 1);
}
