import { createHash } from 'node:crypto';
import { extname } from 'node:path';
import { hasErrorCode } from '../ground/hasErrorCode';
import { copyToFreeName } from '../ground/replaceFile';
import { say } from '../texts/say';
import { readProjectText } from './readProjectText';

/**
 * Knows what each project file held when the editor last read or wrote it. Anything else has come
 * from elsewhere, such as a synced folder or a restored backup, and must not be lost by a save.
 */
export interface ProjectVersions {
  /** Reads the present version; the editor has it as soon as the returned function is called. */
  readVersion(path: string): Promise<() => void>;
  noteWritten(path: string, text: string): void;
  isFromElsewhere(path: string): Promise<boolean>;
}

const digest = (content: string) => createHash('sha256').update(content).digest('hex');

/** Null when there is nothing that could be read. */
const readDigest = (path: string) => readProjectText(path).then(digest, () => null);

export function createProjectVersions(keyOf: (path: string) => string): ProjectVersions {
  const known = new Map<string, string>();
  return {
    async readVersion(path) {
      const version = await readDigest(path);
      return () => {
        if (version !== null) known.set(keyOf(path), version);
      };
    },
    noteWritten: (path, text) => void known.set(keyOf(path), digest(text)),
    async isFromElsewhere(path) {
      const own = known.get(keyOf(path));
      if (own === undefined) return false;
      const present = await readDigest(path);
      return present !== null && present !== own;
    },
  };
}

/** Copies a project beside itself, under a name that is free, and answers the copy's path. */
export async function keepOtherVersion(path: string): Promise<string> {
  const extension = extname(path);
  const start = `${path.slice(0, path.length - extension.length)} (${say('other version')}`;
  for (let number = 1; ; number++) {
    const copy = `${start}${number === 1 ? '' : ` ${number}`})${extension}`;
    try {
      await copyToFreeName(path, copy);
      return copy;
    } catch (error) {
      if (!hasErrorCode(error, 'EEXIST')) throw error;
    }
  }
}
