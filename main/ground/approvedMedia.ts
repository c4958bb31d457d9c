import { resolve } from 'node:path';
import type { Directories } from './directories';
import { isPathInside, isWebAddress, normalizeLocalPath, realpathOrNull } from './localPaths';
import { isMediaFile } from './mediaContent';

/**
 * The files that pages may read. A page names files freely, so nothing is served or read
 * for it that isn't in here or in one of the program's own folders.
 */
export interface ApprovedMedia {
  approveMediaPath(path: string | null | undefined): void;
  /** Also approves what a link points to; never fails. */
  approveMediaPathWithRealpath(path: string | null | undefined): Promise<void>;
  /**
   * From now on exactly these files are approved, and addresses that the user let be asked; or they as
   * well as the earlier ones.
   */
  replaceApprovedMediaPaths(
    paths: readonly (string | null | undefined)[],
    webAddresses?: readonly string[],
    options?: { keepsEarlier?: boolean },
  ): Promise<void>;
  /** What the online service and the maker's news name; it stays approved whatever is opened. */
  trustWebAddresses(addresses: Iterable<unknown>): void;
  isApprovedMediaPath(path: string): boolean;
  isApprovedLocalPath(path: string): Promise<boolean>;
  /** The real path of a media file that pages may play, or its address in the web; else null. */
  resolveApprovedMediaFile(path: string): Promise<string | null>;
}

/** A project that comes from someone else can name a private file as its music. */
const isPlayable = (path: string): Promise<boolean> => isMediaFile(path).catch(() => false);

export function createApprovedMedia(directories: Directories): ApprovedMedia {
  const approved = new Set<string>();
  const trusted = new Set<string>();
  const roots = [
    directories.defaultRecordings,
    directories.userData,
    directories.assetRoot,
    directories.temp,
  ];

  const isApprovedMediaPath = (path: string) => approved.has(path) || trusted.has(path);

  const passes = async (path: string) =>
    roots.some((root) => isPathInside(path, root)) ||
    (approved.has(path) && (await isPlayable(path)));

  async function pathsToApprove(path: string | null | undefined): Promise<string[]> {
    const normalized = normalizeLocalPath(path);
    if (normalized === null) return [];
    const resolved = resolve(normalized);
    const real = await realpathOrNull(resolved);
    return real !== null && real !== resolved ? [resolved, real] : [resolved];
  }

  async function approveMediaPathWithRealpath(path: string | null | undefined) {
    for (const entry of await pathsToApprove(path)) approved.add(entry);
  }

  async function isApprovedLocalPath(path: string) {
    const absolute = resolve(path);
    const real = (await realpathOrNull(absolute)) ?? absolute;
    return (await passes(absolute)) && (real === absolute || (await passes(real)));
  }

  return {
    approveMediaPath(path) {
      if (path) approved.add(resolve(path));
    },
    approveMediaPathWithRealpath,
    async replaceApprovedMediaPaths(paths, webAddresses = [], { keepsEarlier = false } = {}) {
      const next = (await Promise.all(paths.map(pathsToApprove))).flat();
      if (!keepsEarlier) approved.clear();
      for (const entry of [...next, ...webAddresses]) approved.add(entry);
    },
    trustWebAddresses(addresses) {
      for (const address of addresses) {
        if (typeof address === 'string' && isWebAddress(address)) trusted.add(address);
      }
    },
    isApprovedMediaPath,
    isApprovedLocalPath,
    async resolveApprovedMediaFile(path) {
      if (isWebAddress(path)) return isApprovedMediaPath(path) ? path : null;
      const real = await realpathOrNull(path);
      if (real === null || !(await isPlayable(real)) || !(await isApprovedLocalPath(path)))
        return null;
      await approveMediaPathWithRealpath(path);
      return real;
    },
  };
}
