/** What Debian recommends beside these packages are hundreds more, a printer's among them. */
const apt = 'apt-get install --no-install-recommends';

/** How to install something, and what other distributions call Debian's packages. */
const families = {
  // The browser's sandbox is a package of its own, which some kernels need.
  debian: { command: apt, names: { chromium: 'chromium chromium-sandbox' } },
  ubuntu: { command: apt, names: { chromium: 'chromium-browser' } },
  fedora: {
    command: 'dnf install',
    names: {
      ffmpeg: 'ffmpeg-free',
      'x11-utils': 'xwininfo',
      'libsecret-tools': 'libsecret',
      'fonts-noto-cjk': 'google-noto-sans-cjk-fonts',
      'fonts-noto-core': 'google-noto-fonts-all',
      'fonts-noto-color-emoji': 'google-noto-color-emoji-fonts',
      'g++': 'gcc-c++',
      xvfb: 'xorg-x11-server-Xvfb',
      xauth: 'xorg-x11-xauth',
      'x11-xserver-utils': 'xrandr',
      procps: 'procps-ng',
    },
  },
  arch: {
    command: 'pacman -S',
    names: {
      'x11-utils': 'xorg-xwininfo',
      'libsecret-tools': 'libsecret',
      'pulseaudio-utils': 'libpulse',
      'fonts-noto-cjk': 'noto-fonts-cjk',
      'fonts-noto-core': 'noto-fonts',
      'fonts-noto-color-emoji': 'noto-fonts-emoji',
      'g++': 'gcc',
      xvfb: 'xorg-server-xvfb',
      xauth: 'xorg-xauth',
      'x11-xserver-utils': 'xorg-xrandr',
      procps: 'procps-ng',
    },
  },
  suse: {
    command: 'zypper install',
    names: {
      'x11-utils': 'xwininfo',
      'fonts-noto-cjk': 'noto-sans-cjk-fonts',
      // There, each script has a package of its own.
      'fonts-noto-core': ['devanagari', 'bengali', 'tamil', 'thai', 'arabic', 'hebrew']
        .map((script) => `noto-sans-${script}-fonts`)
        .join(' '),
      'fonts-noto-color-emoji': 'noto-coloremoji-fonts',
      'g++': 'gcc-c++',
      xvfb: 'xorg-x11-server-Xvfb',
      'x11-xserver-utils': 'xrandr',
    },
  },
};

/** By the system's own name first, then by those that it says it is like. */
function findFamily(osRelease) {
  const field = (name) => osRelease.match(new RegExp(`^${name}="?([^"\n]*)`, 'm'))?.[1] ?? '';
  const names = `${field('ID')} ${field('ID_LIKE')}`.split(' ');
  return names.map((name) => families[name.replace(/^opensuse.*/, 'suse')]).find(Boolean);
}

/** What a system calls Debian's packages. `osRelease` is the text in which it says what it is. */
export function translateNames(packages, osRelease) {
  const { names = {} } = findFamily(osRelease) ?? {};
  return packages.flatMap((name) => (names[name] ?? name).split(' '));
}

/** What to type so that Debian's packages of these names, or their like, are installed. */
export function adviseInstall(packages, osRelease, hasSudo) {
  const family = findFamily(osRelease);
  if (!family) return `install ${packages.join(', ')}`;
  const command = `${family.command} ${translateNames(packages, osRelease).join(' ')}`;
  return hasSudo ? `sudo ${command}` : `ask whoever looks after this machine to run: ${command}`;
}
