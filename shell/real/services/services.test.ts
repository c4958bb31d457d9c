/*
 * Tests the services against a message bus and programs of their own. Each test gets a fresh
 * folder, a broker and a connection, `desktop`, that plays the desktop's side by exporting objects
 * and owning names. The services reach all this only through `env`: its path finds the installed
 * scripts first, and its address leads to the broker.
 */
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createBroker, type DBusBroker, defineInterface, type MessageBus } from 'dbus-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLinks } from './links';
import { createPowerSaveBlocker } from './powerSave';
import { createSecrets } from './secrets';
import { openSessionBus } from './sessionBus';

let folder: string;
let broker: DBusBroker;
let desktop: MessageBus;
let env: Record<string, string>;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'services-'));
  broker = createBroker();
  const address = await new Promise<string>((resolve) => {
    broker.listen((_error, listening) => resolve(listening));
  });
  env = { PATH: `${folder}:${process.env.PATH}`, DBUS_SESSION_BUS_ADDRESS: address };
  desktop = (await openSessionBus(env))!;
});

afterEach(async () => {
  await desktop.close();
  await new Promise<void>((resolve) => broker.close(resolve));
  await rm(folder, { recursive: true, force: true });
});

/** A program of that name, first on the path; it notes what it was called with. */
async function install(name: string, script: string) {
  // Calls are appended, so they add up within a test, also when a program is installed again under
  // the same name.
  const program = join(folder, name);
  await writeFile(program, `#!/bin/sh\necho "$@" >> ${folder}/calls\n${script}\n`);
  await chmod(program, 0o755);
}

/**
 * Without a call there is no file, which reads as an empty text.
 */
const calls = () => readFile(join(folder, 'calls'), 'utf8').catch(() => '');

test('only web addresses are opened, and a refusal is reported', async () => {
  const links = createLinks(env);
  await install('xdg-open', 'exit 0');
  // "--help" is no address at all; the others parse but have another protocol than http or https.
  for (const url of ['file:///etc/passwd', 'javascript:alert(1)', '--help', 'smb://host/x']) {
    await expect(links.openExternal(url)).rejects.toThrow('Only web addresses');
  }
  expect(await calls()).toBe('');
  await links.openExternal('https://example.org/?a=1&b=2');
  expect(await calls()).toBe('https://example.org/?a=1&b=2\n');
  await install('xdg-open', 'exit 4');
  await expect(links.openExternal('https://example.org')).rejects.toThrow('No program could open');
});

test('a file is shown by the file manager, and by its folder when there is none', async () => {
  const links = createLinks(env);
  const file = join(folder, 'one & two #3.mp4');
  await writeFile(file, '');
  await install('xdg-open', 'exit 0');
  // Nobody owns the file manager's name yet, so the call on the bus fails and the folder is
  // opened.
  await links.showInFolder(file);
  expect(await calls()).toBe(`${folder}\n`);

  const shown = vi.fn();
  await desktop.export(
    '/org/freedesktop/FileManager1',
    defineInterface({
      name: 'org.freedesktop.FileManager1',
      methods: {
        ShowItems: { in: { uris: 'as', startupId: 's' }, handler: ({ uris }) => shown(uris) },
      },
    }),
  );
  // The name is taken after the object is exported, so whoever finds the name also finds the
  // method.
  await desktop.ownName('org.freedesktop.FileManager1');
  await links.showInFolder(file);
  // The space and "#" are encoded, since a bare "#" would cut the path short; "&" may stay.
  expect(shown).toHaveBeenCalledWith([`file://${folder}/one%20&%20two%20%233.mp4`]);
  await expect(links.showInFolder(join(folder, 'gone'))).rejects.toThrow('ENOENT');
});

test('a missing secret is told apart from a missing keyring', async () => {
  const secrets = createSecrets('Recorder', env);
  // `store` keeps its input in a file, and other commands print it. With its error output closed,
  // `cat` fails silently on a missing file, as a lookup without a result does.
  await install(
    'secret-tool',
    `case $1 in store) cat > ${folder}/kept;; *) cat ${folder}/kept 2>&-;; esac`,
  );
  // The silent failure counts as a working keyring without that secret: available, but null.
  expect([await secrets.isAvailable(), await secrets.read('token')]).toEqual([true, null]);
  await secrets.write('token', 'two\nlines ');
  // The inner newline and the last space must survive, so the output may not be trimmed.
  expect(await secrets.read('token')).toBe('two\nlines ');
  // The secret goes through standard input; arguments would show up in the process list.
  expect(await calls()).not.toContain('two');

  // A message on the error output is what marks the keyring itself as unusable.
  await install('secret-tool', 'echo "The name is not activatable" >&2; exit 1');
  expect(await secrets.isAvailable()).toBe(false);
  await expect(secrets.read('token')).rejects.toThrow('not activatable');
});

test('the display is kept awake for as long as it was asked for', async () => {
  const holders: string[] = [];
  await desktop.export(
    '/org/freedesktop/ScreenSaver',
    defineInterface({
      name: 'org.freedesktop.ScreenSaver',
      methods: {
        Inhibit: {
          in: { application: 's', reason: 's' },
          out: { cookie: 'u' },
          // Notes the connection that asked. `push` answers the new length, 1, which serves as the
          // cookie.
          handler: (_: unknown, { sender }: { sender?: string }) => holders.push(sender!),
        },
      },
    }),
  );
  await desktop.ownName('org.freedesktop.ScreenSaver');
  const release = createPowerSaveBlocker('Recorder', env)('Recording');
  // The blocker returns at once and asks in the background, so the call has to be waited for.
  await vi.waitFor(() => expect(holders).toHaveLength(1));
  expect(await desktop.listNames()).toContain(holders[0]);
  release();
  // Releasing closes the connection, and its name leaves the bus with it.
  await vi.waitFor(async () => expect(await desktop.listNames()).not.toContain(holders[0]));
});
