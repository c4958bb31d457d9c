/**
 * Shows that no interruption costs a saved project: `npx tsx scripts/saves/proveSaves.ts [rounds]` kills
 * the program in the middle of its saves, then saves to a disk until it is full.
 */
import { argv } from 'node:process';
import { prepareInterruptedSaves } from './interruptedSaves';

const rounds = Number(argv[2] ?? 200);
const saves = await prepareInterruptedSaves();
try {
  const { newest } = await saves.killSaves(rounds);
  console.log(`${rounds} kills during ${newest} saves: each left a whole project and its backup.`);

  // A small disk that only this command sees; what it holds is read before it goes away.
  const disk = `${saves.folder}/disk`;
  const { error, kept } = await saves.fillDisk(
    `${saves.folder}/kept.quillary`,
    `exec unshare --map-root-user --mount sh -c '
      mkdir "$3" && mount -t tmpfs -o size=1m none "$3" || exit
      "$0" "$1" "$3/film.quillary" 1
      cp "$3/film.quillary" "$2"' "$0" "$1" "$2" "${disk}"`,
  );
  console.log(`A full disk (${error}) left save ${kept} whole.`);
} finally {
  await saves.clean();
}
