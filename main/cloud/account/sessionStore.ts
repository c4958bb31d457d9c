import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { open, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ShellSecrets } from '../../../shell';
import { deleteFile } from '../../ground/deleteFile';
import { fillInPlace } from '../../ground/replaceFile';
import { type AccountSession, isAccountSession } from './accountSession';

const keyName = 'account-session';
const algorithm = 'aes-256-gcm';
const nonceBytes = 12;
const tagBytes = 16;

function encrypt(text: string, key: Buffer): Buffer {
  const nonce = randomBytes(nonceBytes);
  const cipher = createCipheriv(algorithm, key, nonce);
  const data = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), data]);
}

function decrypt(bytes: Buffer, key: Buffer): string {
  const decipher = createDecipheriv(algorithm, key, bytes.subarray(0, nonceBytes), {
    authTagLength: tagBytes,
  });
  decipher.setAuthTag(bytes.subarray(nonceBytes, nonceBytes + tagBytes));
  const data = bytes.subarray(nonceBytes + tagBytes);
  return Buffer.concat([decipher.update(data), decipher.final()]).toString('utf8');
}

/**
 * The session on the disk, readable only with a key from the desktop's keyring. Without a keyring
 * nothing is written: the user then stays signed in until the program ends.
 */
export class EncryptedSessionStore {
  readonly filePath: string;
  readonly #secrets: ShellSecrets;
  /** One change after another, so that a sign-out isn't undone by a save that began before it. */
  #changes: Promise<unknown> = Promise.resolve();

  constructor(filePath: string, secrets: ShellSecrets) {
    this.filePath = filePath;
    this.#secrets = secrets;
  }

  static inDirectory(userDataFolder: string, secrets: ShellSecrets): EncryptedSessionStore {
    return new EncryptedSessionStore(join(userDataFolder, 'quillary-account.bin'), secrets);
  }

  /** Null when there is none, or none that can be read. */
  async load(): Promise<AccountSession | null> {
    // The file is looked for first: most users have none, and the keyring may ask for a password.
    const bytes = await readFile(this.filePath).catch(() => null);
    if (!bytes) return null;
    try {
      const key = await this.#secrets.read(keyName);
      if (key === null) return null;
      const session: unknown = JSON.parse(decrypt(bytes, Buffer.from(key, 'base64')));
      return isAccountSession(session) ? session : null;
    } catch {
      return null;
    }
  }

  /** False when there is no keyring. */
  save(session: AccountSession): Promise<boolean> {
    return this.#change(async () => {
      if (!(await this.#secrets.isAvailable())) return false;
      const bytes = encrypt(JSON.stringify(session), await this.#readOrMakeKey());
      await fillInPlace(this.filePath, async (partial) => {
        const file = await open(partial, 'w');
        try {
          await file.chmod(0o600);
          await file.writeFile(bytes);
        } finally {
          await file.close();
        }
      });
      return true;
    });
  }

  clear(): Promise<void> {
    return this.#change(() => deleteFile(this.filePath));
  }

  #change<Result>(change: () => Promise<Result>): Promise<Result> {
    const result = this.#changes.then(change);
    this.#changes = result.catch(() => undefined);
    return result;
  }

  async #readOrMakeKey(): Promise<Buffer> {
    const stored = await this.#secrets.read(keyName);
    if (stored !== null) return Buffer.from(stored, 'base64');
    const key = randomBytes(32);
    await this.#secrets.write(keyName, key.toString('base64'));
    return key;
  }
}
