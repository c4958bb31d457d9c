/** The number with which the ids of a kind go on, after a project with ids of its own was opened. */
export function nextRegionIdNumber(prefix: string, ids: readonly string[]): number {
  const pattern = new RegExp(`^${prefix}-(\\d+)(?:/|$)`);
  return ids.reduce((next, id) => {
    const number = Number(pattern.exec(id)?.[1] ?? 0);
    return Math.max(next, number + 1);
  }, 1);
}

/**
 * A region that was parted gives each new part its own name and a number: "zoom-3" and "zoom-3/1". So they are
 * known to belong together, whatever becomes of them.
 */
export function originOf(id: string): string {
  const end = id.indexOf('/');
  return end < 0 ? id : id.slice(0, end);
}

/** Names a new part of a region, once for each call. */
export function createPartNames(
  taken: readonly { id: string }[],
): (region: { id: string }) => string {
  const names = new Set(taken.map(({ id }) => id));
  return ({ id }) => {
    let number = 1;
    while (names.has(`${originOf(id)}/${number}`)) number++;
    const name = `${originOf(id)}/${number}`;
    names.add(name);
    return name;
  };
}
