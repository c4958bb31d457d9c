// Installs what is missing before the program starts or is tested. It runs before any package is
// installed, so it uses Node.js alone; with nothing missing it only looks at a few files.
import { spawnSync } from 'node:child_process';
import { accessSync, constants, lstatSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import {
  continueWithFittingNode,
  isFittingNode,
  npmEnvironment,
  requireNetwork,
  SetupError,
} from './fittingNode.mjs';
import { adviseInstall, translateNames } from './installAdvice.mjs';
import { findRunningProgram } from './runningProgram.mjs';

export { SetupError } from './fittingNode.mjs';

export const projectRoot = fileURLToPath(new URL('..', import.meta.url));

/** What the program runs, by Debian package; any one of several programs will do. */
const packages = {
  chromium: [
    'chromium',
    'chromium-browser',
    'google-chrome-stable',
    'google-chrome',
    'brave-browser',
    'microsoft-edge-stable',
  ],
  ffmpeg: ['ffmpeg'],
  zenity: ['zenity'],
  'xdg-utils': ['xdg-open'],
  'x11-utils': ['xwininfo'],
  wmctrl: ['wmctrl'],
  'libsecret-tools': ['secret-tool'],
  'pulseaudio-utils': ['pactl'],
};

/** What a desktop without a screen consists of, and what its tests look at it with. */
const testPackages = {
  xvfb: ['Xvfb'],
  xauth: ['xauth'],
  'x11-xserver-utils': ['xrandr'],
  openbox: ['openbox'],
  pulseaudio: ['pulseaudio'],
  xdotool: ['xdotool'],
  procps: ['ps'],
};

/**
 * Without these, some languages in the menus and texts that users write are rows of boxes: by Debian
 * package, the languages that show whether one like it is there. The last one is fontconfig's name for emoji.
 */
const fonts = {
  'fonts-noto-cjk': ['zh-cn', 'ko'],
  'fonts-noto-core': ['hi', 'bn', 'ta', 'th', 'ar', 'he'],
  'fonts-noto-color-emoji': ['und-zsye'],
};

function isAllowed(path, access) {
  try {
    accessSync(path, access);
    return true;
  } catch {
    return false;
  }
}

function isOnPath(program) {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return folders.some((folder) => isAllowed(join(folder, program), constants.X_OK));
}

/** For programs that talk a lot: what they have said is shown only if they fail. */
function runQuietly(command, args, options = {}) {
  const spoken = { encoding: 'utf8', maxBuffer: 1 << 28, stdio: ['ignore', 'pipe', 'pipe'] };
  const { status, stdout, stderr, error } = spawnSync(command, args, {
    cwd: projectRoot,
    ...spoken,
    ...options,
  });
  if (status === 0) return;
  const said = error?.message ?? `${stdout}${stderr}`;
  throw new SetupError(`${said}\n"${command} ${args.join(' ')}" has failed.`);
}

/** False for a user who starts the program from somebody else's folder. */
export const isOwnCheckout = () => isAllowed(projectRoot, constants.W_OK);

/** To be called before something is installed or built there; `command` does the same for its owner. */
export function requireOwnCheckout(command = 'npm run build') {
  if (isOwnCheckout()) return;
  throw new SetupError(
    `Something has to be built in ${projectRoot}, where you may not write. Its owner can do it: ${command}`,
  );
}

/** To be called before anything is replaced that a running program still reads. */
export function requireUnusedCheckout() {
  requireOwnCheckout();
  const running = findRunningProgram(projectRoot);
  if (running === null) return;
  throw new SetupError(
    `Quillary is running (process ${running}) and can’t be updated meanwhile. Quit it first, then try again.`,
  );
}

function readIfThere(path) {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}

const readLock = () => readFileSync(join(projectRoot, 'package-lock.json'), 'utf8');
const installedLock = join(projectRoot, 'node_modules/.installed-lock');

function arePackagesInstalled() {
  // Packages that are linked from another checkout would be emptied there.
  const folder = lstatSync(join(projectRoot, 'node_modules'), { throwIfNoEntry: false });
  return folder?.isSymbolicLink() || readIfThere(installedLock) === readLock();
}

function installPackages() {
  requireUnusedCheckout();
  console.log('Fetching the npm packages it is built from: about a minute …');
  requireNetwork();
  // All of them bring their native parts along, so none needs a script of its own.
  runQuietly('npm', ['ci', '--ignore-scripts', '--no-audit', '--no-fund'], {
    env: npmEnvironment,
  });
  writeFileSync(installedLock, readLock());
}

/** Empty for a system that doesn't say what it is. */
const readOsRelease = () => readIfThere('/etc/os-release');

const hasFont = (language) =>
  spawnSync('fc-list', [`:lang=${language}`], { encoding: 'utf8' }).stdout?.trim();

function install(debianNames) {
  const names = translateNames(debianNames, readOsRelease());
  console.log(`Installing ${names.join(', ')}: up to some minutes …`);
  requireNetwork();
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  // Another installation may be running, as right after a machine's start.
  const patiently = ['-o', 'DPkg::Lock::Timeout=300'];
  runQuietly('apt-get', ['update', ...patiently], { env });
  const installing = ['install', '-y', '--no-install-recommends', ...patiently];
  runQuietly('apt-get', [...installing, ...names], { env });
}

/** Installs what is missing when it may, else says what to install: all at once. Fonts are only advised. */
export function installPrograms(wanted, wantedFonts = {}) {
  if (process.platform !== 'linux') return;
  const programs = Object.keys(wanted).filter((name) => !wanted[name].some(isOnPath));
  const missingFonts = Object.keys(wantedFonts).filter((name) => !wantedFonts[name].every(hasFont));
  const missing = [...programs, ...missingFonts];
  if (missing.length === 0) return;
  try {
    if (process.getuid?.() === 0 && isOnPath('apt-get')) return install(missing);
    const what = programs.length > 0 ? 'Some programs' : 'Fonts for some languages and emoji';
    const advice = adviseInstall(missing, readOsRelease(), isOnPath('sudo'));
    throw new SetupError(`${what} are missing: ${advice}`);
  } catch (error) {
    if (programs.length > 0) throw error;
    console.log(error.message);
  }
}

export function ensureInstalled({ forTests = false } = {}) {
  const areInstalled = arePackagesInstalled();
  const programs = forTests ? { ...packages, ...testPackages } : packages;
  // To look for fonts takes time, so it isn't done at every start.
  installPrograms(programs, forTests || areInstalled ? {} : fonts);
  if (!areInstalled) installPackages();
}

/** Runs a script's work; what its user has to do is told in plain lines, without a stack. */
export async function runScript(work, { tell = () => {} } = {}) {
  try {
    if (!isFittingNode(process.versions.node)) {
      await continueWithFittingNode(join(projectRoot, 'native/node'));
      throw new SetupError('Quillary needs Node.js 20.19, 22.13 or newer.');
    }
    await work();
  } catch (error) {
    console.error(error instanceof SetupError ? error.message : error);
    await tell(error.message);
    process.exit(1);
  }
}

export function modifiedAt(path) {
  try {
    return statSync(path).mtimeMs;
  } catch {
    return 0;
  }
}
