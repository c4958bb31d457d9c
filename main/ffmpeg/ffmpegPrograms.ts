/** Where the programs are that exports work with; both fail with a message for the user. */
export interface FfmpegPrograms {
  resolveFfmpegPath(): string | Promise<string>;
  resolveFfprobePath(): string | Promise<string>;
}
