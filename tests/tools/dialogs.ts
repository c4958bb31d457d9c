import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/**
 * Notes what it is asked, and gives the answer that lies ready. Each serves once, or a button's name
 * would become that of a file; without one the question is dismissed. A chosen file is a success; the
 * button of a message is one only if it is the first, which has no name here.
 */
const dialogProgram = `#!/bin/sh
cd "$(dirname "$0")"
mv answer "given.$$" 2> /dev/null
printf '%s\\n' "$@" >> asked
cat "given.$$" 2> /dev/null || exit 1
case "$*" in
  *--file-selection*) [ -s "given.$$" ] ;;
  *) [ ! -s "given.$$" ] ;;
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
