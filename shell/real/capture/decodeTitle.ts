/** By the end of the escape sequence that chooses them. */
const encodings: Readonly<Record<string, string>> = {
  '-A': 'iso-8859-1',
  '-B': 'iso-8859-2',
  '-C': 'iso-8859-3',
  '-D': 'iso-8859-4',
  '-F': 'iso-8859-7',
  '-G': 'iso-8859-6',
  '-H': 'iso-8859-8',
  '-L': 'iso-8859-5',
  '-M': 'windows-1254',
  '-T': 'windows-874',
  '-V': 'iso-8859-10',
  '-Y': 'iso-8859-13',
  '-_': 'iso-8859-14',
  '-b': 'iso-8859-15',
  '-f': 'iso-8859-16',
  ')I': 'shift_jis',
  $A: 'gbk',
  $B: 'euc-jp',
  $C: 'euc-kr',
};

const decodeUpper = (bytes: string, encoding: string) =>
  new TextDecoder(encoding).decode(Buffer.from(bytes, 'latin1').map((byte) => byte | 0x80));

/**
 * X11's compound text: escape sequences choose a character set for the lower half of the bytes, one for
 * the upper half, or UTF-8 for both.
 */
function decodeCompoundText(text: string): string {
  let lower: string | undefined;
  let upper = 'iso-8859-1';
  const decodeRun = (run: string) =>
    run
      .replace(/[!-~]+/g, (bytes) => (lower ? decodeUpper(bytes, lower) : bytes))
      .replace(/[\u0080-\u00ff]+/g, (bytes) => decodeUpper(bytes, upper));
  const [start = '', ...parts] = text.split('\u001b');
  let decoded = decodeRun(start);
  for (const part of parts) {
    const [sequence = '', isWide = '', half = '', set = ''] = /^(\$?)([()%-])(.)/s.exec(part) ?? [];
    const run = part.slice(sequence.length);
    const encoding = encodings[(isWide || half) + set];
    if (half === '(') lower = encoding;
    else if (encoding) upper = encoding;
    decoded += sequence === '%G' ? Buffer.from(run, 'latin1').toString() : decodeRun(run);
  }
  return decoded;
}

/**
 * The old property of a window's title holds Latin-1 or compound text. Many programs write UTF-8 there,
 * which hardly any text in Latin-1 looks like.
 */
export function decodeTitle(bytes: Buffer): string {
  if (bytes.includes('\u001b')) return decodeCompoundText(bytes.toString('latin1'));
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return bytes.toString('latin1');
  }
}
