import { readFileSync } from 'node:fs';

/** The page has left a report beside the video, which knows why there is none. */
function readFailure(outputPath: string): string {
  try {
    const { error } = JSON.parse(readFileSync(`${outputPath}.report.json`, 'utf8'));
    return String(error);
  } catch {
    return 'there is no report that says why.';
  }
}

/** The last line on the terminal of an export without a user. */
export function tellExportOutcome(outputPath: string, isSaved: boolean): void {
  if (isSaved) console.log(`Saved ${outputPath}`);
  else console.error(`No video was saved: ${readFailure(outputPath)}`);
}
