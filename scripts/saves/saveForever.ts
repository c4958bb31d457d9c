/** Saves one project over and over, a little larger each time, until something stops it. */
import { argv, exit, stdout } from 'node:process';
import { createProjectFileWriter } from '../../main/projects/projectFileWriter';

const path = argv[2]!;
const firstSave = Number(argv[3]);
const { writeProjectFileAtomically } = createProjectFileWriter('linux');

for (let save = firstSave; ; save++) {
  const project = {
    version: 2,
    projectId: 'p',
    videoPath: '/film.webm',
    editor: { save, words: Array.from({ length: 2000 + save * 20 }, () => `word-${save}`) },
  };
  try {
    await writeProjectFileAtomically(path, async () => JSON.stringify(project, null, 2));
    stdout.write(`${save}\n`);
  } catch (error) {
    stdout.write(`${(error as NodeJS.ErrnoException).code}\n`);
    exit(1);
  }
}
