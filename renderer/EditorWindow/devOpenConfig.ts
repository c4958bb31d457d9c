/** A recording that is opened at the start, for development. */
interface DevOpenConfig {
  inputPath: string | null;
  webcamInputPath: string | null;
}

/** `search` is the query of the page's address. */
export function parseDevOpenConfig(search: string): DevOpenConfig {
  const query = new URLSearchParams(search);
  return { inputPath: query.get('devOpenInput'), webcamInputPath: query.get('devOpenWebcam') };
}
