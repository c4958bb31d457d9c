import { MissingProgramError, type Shell } from '../../../shell';
import { say } from '../../texts/say';
import type { Fetch } from '../networkLog';

/** Shows the website's sign-in page; a developer may take the browser's place. */
export async function openSignInUrl(
  { app, env, links }: Pick<Shell, 'app' | 'env' | 'links'>,
  fetch: Fetch,
  url: string,
): Promise<void> {
  if (!app.isPackaged && env.QUILLARY_DEV_PRINT_LOGIN_URL === '1') {
    console.info(`[quillary] sign-in URL: ${url}`);
  } else if (!app.isPackaged && env.QUILLARY_DEV_HEADLESS_LOGIN === '1') {
    await fetch(url).catch((error) => console.error('[quillary] headless login failed', error));
  } else {
    await links.openExternal(url).catch((error) => {
      // Its message has the address, and with it what this sign-in is known by.
      throw error instanceof MissingProgramError
        ? error
        : new Error(say('The browser could not be opened'));
    });
  }
}
