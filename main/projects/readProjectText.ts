import { openPlainFile } from '../ground/plainFile';
import { say } from '../texts/say';

/**
 * A project holds pictures as text, and dozens of large ones fit in here. What is longer is no project,
 * and reading it could take all the memory there is.
 */
export const largestProjectBytes = 256 * 1024 * 1024;

export async function readProjectText(path: string): Promise<string> {
  const file = await openPlainFile(path);
  try {
    const { size } = await file.stat();
    // Some files of the system itself call themselves empty and never end.
    if (size === 0 || size > largestProjectBytes)
      throw new Error(say('Invalid project file format'));
    return await file.readFile('utf8');
  } finally {
    await file.close();
  }
}
