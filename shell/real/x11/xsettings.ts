import { eventMask, type X11Connection } from './connection';

/** What the desktop tells all programs of its look: numbers and texts by name. */
export type DesktopSettings = ReadonlyMap<string, number | string>;

const padded = (length: number) => (length + 3) & ~3;

const kinds = { number: 0, text: 1, color: 2 };

/** The property in which the desktop's settings program publishes them. */
export function parseDesktopSettings(data: Buffer): DesktopSettings {
  const settings = new Map<string, number | string>();
  if (data.length < 12) return settings;
  const isLittle = data[0] === 0;
  const readShort = (at: number) => (isLittle ? data.readUInt16LE(at) : data.readUInt16BE(at));
  const readNumber = (at: number) => (isLittle ? data.readInt32LE(at) : data.readInt32BE(at));
  let at = 12;
  for (let left = readNumber(8); left > 0; left -= 1) {
    const kind = data[at];
    const nameLength = readShort(at + 2);
    const name = data.toString('latin1', at + 4, at + 4 + nameLength);
    // A number that counts the changes follows the name.
    at += 4 + padded(nameLength) + 4;
    if (kind === kinds.number) settings.set(name, readNumber(at));
    if (kind === kinds.text) {
      const length = readNumber(at);
      settings.set(name, data.toString('utf8', at + 4, at + 4 + length));
      at += padded(length);
    }
    at += kind === kinds.color ? 8 : 4;
  }
  return settings;
}

/** The window of the program that publishes them; 0 where none runs. */
const findOwner = (x11: X11Connection) =>
  x11.ask<number>('GetSelectionOwner', x11.atom('_XSETTINGS_S0'));

export async function readDesktopSettings(x11: X11Connection): Promise<DesktopSettings> {
  const owner = await findOwner(x11);
  if (!owner) return new Map();
  return parseDesktopSettings(await x11.getProperty(owner, '_XSETTINGS_SETTINGS'));
}

/** Whether the desktop's look is a dark one. Not every desktop says so in a way browsers know. */
export function hasDarkTheme(settings: DesktopSettings): boolean {
  return /\bdark\b/i.test(String(settings.get('Net/ThemeName')));
}

/** Calls the listener now and whenever the desktop's look changes. */
export async function followDesktopSettings(
  x11: X11Connection,
  listener: (settings: DesktopSettings) => void,
): Promise<void> {
  const owner = await findOwner(x11);
  if (!owner) return;
  const tell = async () => listener(await readDesktopSettings(x11));
  x11.selectEvents(owner, eventMask.propertyChange);
  x11.onWindowEvent(owner, ({ name }) => {
    if (name === 'PropertyNotify') tell().catch(() => {});
  });
  await tell();
}
