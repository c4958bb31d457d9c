/*
 * Takes one signed-in user through the real program, from a generated one-second film to a script,
 * a voiceover and an article. The service runs for the test alone, and its environment is handed
 * to the program at the start, so what the page sends can be read back from the service's state.
 * Each step needs the result of the one before.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startCloudService } from './tools/cloudService';
import { Program } from './tools/program';

test('an edit becomes a script and the script a voiceover, with the service of a signed-in user', async () => {
  const service = await startCloudService();
  onTestFinished(service.stop);
  const film = join(import.meta.dirname, '../build/talk.mp4');
  const [picture, sound] = ['testsrc=s=320x180:d=1', "flite=text='Hello there'"];
  const inputs = [picture, sound].flatMap((source) => ['-f', 'lavfi', '-i', source]);
  // Each source gets its own input options, so ffmpeg reads a picture and a spoken sentence as two
  // inputs. The call blocks, so the film is there before the program starts with it.
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...inputs, '-pix_fmt', 'yuv420p', film]);
  const program = await Program.start({
    ...service.env,
    QUILLARY_DEV_HEADLESS_LOGIN: '1',
    QUILLARY_DEV_OPEN_RECORDING_INPUT: film,
  });
  onTestFinished(() => program.stop());

  const editor = await program.openPage('editor');
  editor.setDefaultTimeout(60_000);
  const press = (name: string) => editor.getByRole('button', { name }).click();
  await press('Sign in to Quillary');
  await press('Create script with AI');
  const script = editor.getByLabel('Voiceover script');
  // Filling replaces the whole script, so the sentence found in the session below must come from
  // this edit.
  await script.fill('A script of my own.');
  await press('Generate voiceover');
  await editor.getByText('Voiceover added to your timeline').waitFor();
  await editor.getByText('voiceover-v2').waitFor();
  const [session] = service.state.sessions.values();
  expect(session?.instructions?.narrations?.[0]).toMatchObject({
    scriptStatus: 'speech-generated',
    narrations: [{ text: 'A script of my own.' }],
  });

  await press('Article');
  await press('Generate article');
  await press('Open article');
  await editor.getByRole('heading', { name: 'What you will learn' }).waitFor();
  await editor.keyboard.press('Escape');
  await editor.locator('button:focus').getByText('Open article').waitFor();

  // What is said while recording goes from the page to the service by itself.
  const isHeard = await editor.evaluate(async () => {
    const reply = await globalThis.quillaryBridge!.quillary!.mintDeepgramToken!();
    if (!reply.ok) return false;
    // A browser can't set headers on a WebSocket, so the token travels in the list of
    // subprotocols.
    const socket = new WebSocket(reply.value.wsUrl, ['bearer', reply.value.token]);
    return new Promise((resolve) => {
      // A promise settles once: a refused connection closes without opening and gives false
      // instead of hanging.
      socket.onopen = () => resolve(true);
      socket.onclose = () => resolve(false);
    });
  });
  expect(isHeard).toBe(true);
});
