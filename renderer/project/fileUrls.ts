function decodePercent(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

function dropSlashBeforeDrive(path: string): string {
  return /^\/[a-z]:/i.test(path) ? path.slice(1) : path;
}

/** The local path that a `file://` URL names; a host makes it a network path. */
export function fileUrlToOsPath(fileUrl: string): string {
  let url: URL;
  try {
    url = new URL(fileUrl);
  } catch {
    return dropSlashBeforeDrive(decodePercent(fileUrl.replace(/^file:\/\//i, '')));
  }
  const path = decodePercent(url.pathname);
  if (url.host && url.host !== 'localhost') {
    return `//${url.host}${path.startsWith('/') ? '' : '/'}${path}`.replaceAll('/', '\\');
  }
  return dropSlashBeforeDrive(path);
}

/** Takes a `file://` URL or a local path, which stays as it is. */
export function fileUrlToPath(text: string): string {
  const trimmed = text.trim();
  return /^file:\/\//i.test(trimmed) ? fileUrlToOsPath(trimmed) : text;
}

const encodeSegments = (path: string) => path.split('/').map(encodeURIComponent).join('/');

export function pathToFileUrl(localPath: string): string {
  // Elsewhere than on Windows a backslash is part of a name.
  const path = localPath.startsWith('/') ? localPath : localPath.replaceAll('\\', '/');
  if (/^[a-z]:\//i.test(path)) return `file:///${path.slice(0, 2)}${encodeSegments(path.slice(2))}`;
  if (path.startsWith('//')) {
    const [host = '', ...rest] = path.replace(/^\/+/, '').split('/');
    return `file://${host}/${encodeSegments(rest.join('/'))}`;
  }
  return `file://${encodeSegments(path.startsWith('/') ? path : `/${path}`)}`;
}
