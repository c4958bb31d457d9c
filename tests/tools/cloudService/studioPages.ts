/**
 * Builds the studio's HTML pages: two exported functions fill one shared frame. `page` inserts
 * title and content as they come, so its callers must escape or strip what they take from outside.
 */
function page(title: string, content: string): string {
  return `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${title}</title>
<style>
  body { display: grid; place-content: center; gap: 20px; min-height: 90vh; text-align: center;
    font: 16px system-ui, sans-serif; color: #222; background: #f4f4f8; }
  a { padding: 12px 24px; border-radius: 10px; color: white; background: #5b4fd6; text-decoration: none; }
</style></head><body><h1>${title}</h1>${content}</body></html>`;
}

/** Sends the browser back to the program with the account in the part that no server sees. */
export function signInPage(callback: string): string {
  // In an HTML attribute `&` begins a character reference, so the separators in the address are
  // escaped.
  const link = callback.replaceAll('&', '&amp;');
  return page(
    'Quillary Studio',
    `<a id="continue" href="${link}">Continue with the demo account</a>`,
  );
}

export function studioPage(path: string): string {
  return page('Quillary Studio', `<p>This is <code>${path.replace(/[<&]/g, '')}</code></p>`);
}
