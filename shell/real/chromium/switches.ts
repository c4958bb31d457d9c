import { pageOrigin } from '../../index';

export interface BrowserSettings {
  profileFolder: string;
  /** Where `pageOrigin` is served. */
  pagePort: number;
  scaleFactor: number;
  isHeadless: boolean;
  isRoot: boolean;
  /** The folder for shared memory is too small for the pictures that windows exchange there. */
  hasLittleSharedMemory: boolean;
  hasGraphicsCard: boolean;
  /** What recording the screen needs. */
  captureSwitches: readonly string[];
  /** What the program asks for, by name; the value is empty for a plain switch. */
  requested: ReadonlyMap<string, string>;
}

const disabledFeatures = [
  'AutofillServerCommunication',
  // It slows down windows that others cover, also while they record or export.
  'CalculateNativeWinOcclusion',
  // Each link to elsewhere would be asked about twice.
  'HttpsUpgrades',
  'HttpsFirstBalancedModeAutoEnable',
  'InterestFeedContentSuggestions',
  'MediaRouter',
  'OptimizationHints',
  'Translate',
  // Each has the page of its suggestions ready, in a process of 60 MB; no window has an address bar.
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxPopup',
];

/**
 * Without a display nobody listens or opens another window: each has a process of its own ready for that,
 * together 40 MB.
 */
const headlessDisabledFeatures = ['AudioServiceOutOfProcess', 'SpareRendererForSitePerProcess'];

/** A process of its own for the network takes 25 MB, and a twentieth of a second at each start. */
const networkInProcess = '--enable-features=NetworkServiceInProcess2';

/**
 * Whatever is switched off, the browser asks its maker for news at each start. Nothing that the user
 * chooses comes from these hosts, web fonts neither.
 */
const unreachableHosts = ['*.google.com', 'update.googleapis.com'];

function hostRules({ pagePort }: BrowserSettings): string[] {
  return [
    `MAP ${new URL(pageOrigin).host}:80 127.0.0.1:${pagePort}`,
    ...unreachableHosts.map((host) => `MAP ${host} ~NOTFOUND`),
  ];
}

/** Under X11 this one ends the browser's graphics process. */
const harmful = new Set(['use-gl=egl']);

/** The browser would load an imitated card at each start, only to paint without it. */
const withoutGraphicsCard = '--disable-gpu';

function toArgument([name, value]: [string, string]): string {
  return value === '' ? `--${name}` : `--${name}=${value}`;
}

/**
 * Switches that a second call needs too. Without the first of them every window begins with a strip
 * that warns about the others.
 */
export function commonArguments({ isRoot }: Pick<BrowserSettings, 'isRoot'>): string[] {
  return ['--test-type', ...(isRoot ? ['--no-sandbox'] : [])];
}

export function browserArguments(settings: BrowserSettings): string[] {
  const requested = new Map(settings.requested);
  const disabled = [
    ...disabledFeatures,
    ...(settings.isHeadless ? headlessDisabledFeatures : []),
    ...(requested.get('disable-features')?.split(',') ?? []),
  ];
  requested.delete('disable-features');
  return [
    '--remote-debugging-pipe',
    '--no-startup-window',
    `--user-data-dir=${settings.profileFolder}`,
    `--host-resolver-rules=${hostRules(settings).join(',')}`,
    `--disable-features=${disabled.join(',')}`,
    networkInProcess,
    '--ozone-platform=x11',
    '--overscroll-history-navigation=0',
    '--no-first-run',
    '--no-default-browser-check',
    '--no-service-autorun',
    '--password-store=basic',
    '--disable-background-media-suspend',
    '--disable-background-networking',
    '--disable-breakpad',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-domain-reliability',
    '--disable-extensions',
    '--disable-pinch',
    '--disable-sync',
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    '--autoplay-policy=no-user-gesture-required',
    `--force-device-scale-factor=${settings.scaleFactor}`,
    ...(settings.isHeadless ? ['--headless'] : []),
    ...(settings.hasLittleSharedMemory ? ['--disable-dev-shm-usage'] : []),
    ...commonArguments(settings),
    ...settings.captureSwitches,
    ...[...requested].map(toArgument).filter((argument) => !harmful.has(argument.slice(2))),
    ...(settings.hasGraphicsCard ? [] : [withoutGraphicsCard]),
  ];
}
