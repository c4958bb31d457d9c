/*
 * Stands in for the system's permissions, screen sources, links, notifications and keyring. Tests
 * set public fields to choose how the system answers, the code under test calls the shell methods,
 * and what it did can be read from lists and maps afterwards. Failures come as rejected promises,
 * because the methods that throw are asynchronous.
 */
import type {
  MediaAccessRequest,
  Rect,
  ScreenSource,
  ShellCapture,
  ShellLinks,
  ShellNotifications,
  ShellPermissions,
  ShellSecrets,
} from '../index';

type DisplayCaptureRule = Parameters<ShellPermissions['setDisplayCaptureRule']>[0];

export class FakePermissions implements ShellPermissions {
  readonly accessStatus: Record<'camera' | 'microphone' | 'screen', string> = {
    camera: 'granted',
    microphone: 'granted',
    screen: 'granted',
  };
  isTrusted = true;
  /**
   * Both rules refuse until the program sets its own: media requests get false, screen capture
   * gets null.
   */
  #mediaRule: (request: MediaAccessRequest) => boolean = () => false;
  #captureRule: DisplayCaptureRule = async () => null;

  setMediaAccessRule(rule: (request: MediaAccessRequest) => boolean) {
    this.#mediaRule = rule;
  }

  setDisplayCaptureRule(rule: DisplayCaptureRule) {
    this.#captureRule = rule;
  }

  getMediaAccessStatus(kind: 'camera' | 'microphone' | 'screen') {
    return this.accessStatus[kind];
  }

  async askForMicrophone() {
    // Only reads the status and never changes it: set `accessStatus.microphone` to something other
    // than 'granted' to play a refusal.
    return this.accessStatus.microphone === 'granted';
  }

  isTrustedAccessibilityClient() {
    return this.isTrusted;
  }

  /** A page asks for microphone, camera or the like. */
  requestMedia(request: MediaAccessRequest): boolean {
    return this.#mediaRule(request);
  }

  /** A page asks to capture the screen. */
  requestDisplayCapture(request: Parameters<DisplayCaptureRule>[0]) {
    return this.#captureRule(request);
  }
}

export class FakeCapture implements ShellCapture {
  sources: ScreenSource[] = [];
  /** Set to make listing fail. */
  error: Error | null = null;

  /**
   * The answers are plain fields holding functions, so a test can replace one by assigning
   * another.
   */
  canLeaveWindowsOut = async () => true;
  asksUser = false;
  mayShow = (_place: Rect) => true;
  findWindow = async (): Promise<Rect | null> => null;
  isPointerOn = async (_window: number) => true;

  async listSources({
    types,
    thumbnailSize,
    appIcons,
  }: Parameters<ShellCapture['listSources']>[0]) {
    if (this.error) throw this.error;
    // The id's prefix decides the type: 'screen:1:0' is listed when `types` contains 'screen'. The
    // colon keeps a type from matching a longer word that starts the same.
    return this.sources
      .filter(({ id }) => types.some((type) => id.startsWith(`${type}:`)))
      .map((source) => ({
        ...source,
        thumbnail: thumbnailSize ? source.thumbnail : null,
        appIcon: appIcons ? source.appIcon : null,
      }));
  }
}

export class FakeLinks implements ShellLinks {
  readonly openedUrls: string[] = [];
  readonly shownFiles: string[] = [];
  readonly openedFolders: string[] = [];
  /** Set to make the system refuse. */
  error: Error | null = null;

  openExternal = (url: string) => this.#open(this.openedUrls, url);
  showInFolder = (path: string) => this.#open(this.shownFiles, path);
  openFolder = (path: string) => this.#open(this.openedFolders, path);

  async #open(list: string[], target: string) {
    // Thrown before the push, so a refused target doesn't show up in the lists.
    if (this.error) throw this.error;
    list.push(target);
  }
}

export class FakeNotifications implements ShellNotifications {
  readonly shown: Parameters<ShellNotifications['show']>[0][] = [];
  /** False on a desktop that shows none. */
  available = true;

  async show(notification: Parameters<ShellNotifications['show']>[0]) {
    if (!this.available) return null;
    // The same object is kept, so a test can call its `onClick` or `onDismissed` to play the user.
    this.shown.push(notification);
    return () => {
      this.shown.splice(this.shown.indexOf(notification), 1);
    };
  }
}

export class FakeSecrets implements ShellSecrets {
  available = true;
  readonly stored = new Map<string, string>();

  isAvailable = async () => this.available;
  read = async (key: string) => this.stored.get(key) ?? null;

  async write(key: string, value: string) {
    // Only writing needs the keyring to be available. Reading and removing go on working with what
    // `stored` holds.
    if (!this.available) throw new Error('No keyring');
    this.stored.set(key, value);
  }

  async remove(key: string) {
    this.stored.delete(key);
  }
}
