import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/**
 * Notes what it is asked and gives the answer of a file. A chosen file is a success; the button of a
 * message is one only if it is the first, which has no name here.
 */
const dialogProgram = `#!/bin/sh
cd "$(dirname "$0")"
printf '%s\\n' "$@" >> asked
cat answer
case "$*" in
  *--file-selection*) [ -s answer ] ;;
  *) [ ! -s answer ] ;;
esac
`;

/** Stands in for the program that shows the desktop's dialogs. */
export interface Dialogs {
  /** For the program under test. */
  env: { PATH: string };
  answerNext(answer: string): Promise<void>;
  /** Everything that was asked so far. */
  asked(): Promise<string>;
  remove(): Promise<void>;
}

export async function standInForDialogs(): Promise<Dialogs> {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-dialogs-'));
  await writeFile(join(folder, 'zenity'), dialogProgram);
  await chmod(join(folder, 'zenity'), 0o755);
  return {
    env: { PATH: `${folder}:${process.env.PATH}` },
    answerNext: (answer) => writeFile(join(folder, 'answer'), answer),
    asked: () => readFile(join(folder, 'asked'), 'utf8').catch(() => ''),
    remove: () => rm(folder, { recursive: true, force: true }),
  };
}
