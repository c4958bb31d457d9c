/**
 * Decides whether a page may use microphone, camera or screen capture, by pure functions over the
 * addresses and flags that a caller has gathered. Both request checks demand the trusted window,
 * its main frame, a document address that matches a trusted base, and a security origin that
 * belongs to that document. The conditions are joined by `&&`, and text that isn't an address
 * leads to a refusal instead of an exception.
 */
interface MediaPermissionRequest {
  permission: string;
  isTrustedCaptureWindow: boolean;
  isMainFrame: boolean;
  currentDocumentUrl: string;
  requestingUrl: string;
  securityOrigins: string[];
}

interface DisplayMediaRequestInfo {
  isTrustedCaptureWindow: boolean;
  isMainFrame: boolean;
  currentDocumentUrl: string;
  securityOrigin: string;
  videoRequested: boolean;
}

const pageProtocols = ['http:', 'https:', 'file:'];

/** An address that one of our pages could have; null for any other text. */
function parsePageUrl(text: string): URL | null {
  if (!URL.canParse(text)) return null;
  const url = new URL(text);
  const isPlain = url.username === '' && url.password === '';
  return isPlain && pageProtocols.includes(url.protocol) ? url : null;
}

export function isApprovedHudUrl(text: string, trustedBases: readonly string[]): boolean {
  const url = parsePageUrl(text);
  if (!url) return false;
  // Exactly one parameter may be there: `?windowType=hud-overlay` gives one pair and passes,
  // `?windowType=hud-overlay&x=1` gives two and fails.
  const query = [...url.searchParams];
  if (query.length !== 1 || query[0]!.join('=') !== 'windowType=hud-overlay') return false;
  return trustedBases.some((trusted) => {
    const base = parsePageUrl(trusted);
    return (
      base !== null &&
      base.search === '' &&
      base.hash === '' &&
      base.protocol === url.protocol &&
      base.host === url.host &&
      base.pathname === url.pathname
    );
  });
}

function isSameDocumentUrl(a: string, b: string): boolean {
  if (!URL.canParse(a) || !URL.canParse(b)) return false;
  const [first, second] = [new URL(a), new URL(b)];
  // Fragments are dropped, because a jump within a page changes nothing else: `/a?x=1#top` and
  // `/a?x=1#end` are one document, `/a?x=2` is another.
  first.hash = '';
  second.hash = '';
  return first.href === second.href;
}

export function matchesDocumentOrigin(origin: string, documentUrl: string): boolean {
  if (!URL.canParse(documentUrl)) return false;
  const page = new URL(documentUrl);
  // A file page has an opaque origin, which `URL.origin` gives as the text `null`, so its origin
  // is looked up among these spellings.
  if (page.protocol === 'file:') return ['null', 'file://', 'file:///'].includes(origin);
  // The origin has to be bare. Without a path it passes, since parsing gives it the path `/`; with
  // a path such as `/a` it fails.
  const url = parsePageUrl(origin);
  return (
    url !== null &&
    url.protocol !== 'file:' &&
    url.origin === page.origin &&
    url.pathname === '/' &&
    url.search === '' &&
    url.hash === ''
  );
}

/** Microphone and camera are for the launch bar alone; nothing else is granted to anybody. */
export function isMediaPermissionAllowed(
  request: MediaPermissionRequest,
  trustedBases: readonly string[],
): boolean {
  const { currentDocumentUrl, requestingUrl, securityOrigins } = request;
  // `every` is true for an empty list, so the length check is what refuses a request that names no
  // origin.
  return (
    request.permission === 'media' &&
    request.isTrustedCaptureWindow &&
    request.isMainFrame &&
    isApprovedHudUrl(currentDocumentUrl, trustedBases) &&
    isApprovedHudUrl(requestingUrl, trustedBases) &&
    isSameDocumentUrl(currentDocumentUrl, requestingUrl) &&
    securityOrigins.length > 0 &&
    securityOrigins.every((origin) => matchesDocumentOrigin(origin, currentDocumentUrl))
  );
}

export function isDisplayMediaRequestAllowed(
  info: DisplayMediaRequestInfo,
  trustedBases: readonly string[],
): boolean {
  return (
    info.isTrustedCaptureWindow &&
    info.isMainFrame &&
    info.videoRequested &&
    isApprovedHudUrl(info.currentDocumentUrl, trustedBases) &&
    matchesDocumentOrigin(info.securityOrigin, info.currentDocumentUrl)
  );
}
