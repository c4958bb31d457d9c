import { type DesktopText, say, spokenLanguage } from '../../texts/say';

/** For a script; no text may end it. */
const quote = (text: DesktopText) => JSON.stringify(say(text)).replaceAll('<', '\\u003c');

/**
 * The browser lands here with the account in the part of the address that no server sees. The page
 * takes it out of the address and hands it over.
 */
export const writeCallbackPage = () => `<!doctype html>
<html lang="${spokenLanguage()}">
<head>
<meta charset="utf-8">
<meta name="referrer" content="no-referrer">
<meta name="viewport" content="width=device-width">
<meta name="color-scheme" content="light dark">
<title>Quillary</title>
<style>
  body {
    display: grid; place-content: center; min-height: 90vh; margin: 0 24px; text-align: center;
    font: 16px/1.5 system-ui, sans-serif; color: light-dark(#24252b, #f2f2f5);
    background: light-dark(#f2f2f5, #18191c);
  }
  h1 { margin: 0 0 8px; font-size: 24px; font-weight: 600; }
  p { margin: 0; opacity: 0.7; }
</style>
</head>
<body>
<main>
<h1 id="title">${say('Signing you in…')}</h1>
<p id="text" role="status">${say('One moment.')}</p>
</main>
<script>
  const given = Object.fromEntries(new URLSearchParams(location.hash.slice(1)));
  history.replaceState(null, '', location.pathname);
  const show = (title, text) => {
    document.getElementById('title').textContent = title;
    document.getElementById('text').textContent = text;
  };
  fetch('/callback', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(given),
  })
    .then(({ status }) => status, () => 0)
    .then((status) => {
      if (status === 204) {
        show(${quote("You're signed in")}, ${quote('Return to Quillary. You can close this tab.')});
        return;
      }
      const reason = status === 410 ? ${quote('This sign-in is over')} : ${quote('Sign-in failed')};
      show(reason, ${quote('Return to Quillary and try again.')});
    });
</script>
</body>
</html>
`;
