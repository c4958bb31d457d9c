/*
 * Works the launch bar with pointer and key events from xdotool and compares what its page says
 * with what the X server shows. `findOnScreen` joins the two by adding a place in the page to the
 * window's place on the desktop. As windows, menus and lists change some time after an event, the
 * tests poll with `eventually` before they go on. They share one running program, so a test that
 * opens a menu also closes it again for the next.
 */
import { execFileSync } from 'node:child_process';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { X11Connection } from '../shell/real/x11/connection';
import { openForFile } from './tools/openForFile';
import { desktopWindows, eventually, Program } from './tools/program';

let program: Program;

openForFile(
  async () => {
    // Without the desktop's message bus there is neither a tray nor a notification.
    program = await Program.start({ DBUS_SESSION_BUS_ADDRESS: 'unix:path=/dev/null' });
  },
  () => program.stop(),
);

const mouse = (...actions: (string | number)[]) => execFileSync('xdotool', actions.map(String));

const launchBar = () =>
  eventually('the launch bar', () => desktopWindows().find(({ title }) => title === 'Quillary'));

/** Where something of the launch bar's page is on the screen. */
async function findOnScreen(selector: string): Promise<[x: number, y: number]> {
  // A window at x 400 and a control that spans 10 to 30 in its page give 420. The selector ends up
  // between single quotes in the page's code, so its own quotes have to be double ones.
  const { x, y } = await launchBar();
  const place = await program.inPage<{ x: number; y: number }>(
    'hud-overlay',
    `(({ x, y, width, height }) => ({ x: x + width / 2, y: y + height / 2 }))(
      document.querySelector('${selector}').getBoundingClientRect())`,
  );
  return [Math.round(x + place.x), Math.round(y + place.y)];
}

const isMenuOpen = () =>
  program.inPage<boolean>('hud-overlay', `document.body.innerText.includes('No delay')`);

test('round the launch bar its window has the bar’s colour alone, as it is seen there while the bar changes', async () => {
  const bar = await program.openPage('hud-overlay');
  const place = (await bar.locator('[data-window-shape]').first().boundingBox())!;
  // A strip that ends 2 pixels before the bar's left edge. It has a single colour if the lowest
  // and the highest value of each channel are equal.
  const clip = { ...place, x: place.x - 60, y: place.y - 20, width: 58, height: 100 };
  const { channels } = await sharp(await bar.screenshot({ clip })).stats();
  expect(channels.map(({ min, max }) => max - min)).toEqual(channels.map(() => 0));
});

test('a menu of the launch bar opens above it, can be scrolled, and closes on a press anywhere else', async () => {
  // Until its page has said where its controls are, all of the window is seen.
  const closed = await eventually('the shape', async () => {
    const { seen, height } = await launchBar();
    return seen.height < height ? seen : null;
  });
  mouse('mousemove', ...(await findOnScreen('[aria-label^="Countdown delay"]')), 'click', 1);
  await eventually('the menu', isMenuOpen);
  const opened = await eventually('a taller shape', async () => {
    const { seen } = await launchBar();
    return seen.height > closed.height + 100 ? seen : null;
  });
  // Heights count downwards from y, so equal sums mean that the lower edge stayed where it was and
  // the menu was added on top.
  expect(opened.y + opened.height).toBe(closed.y + closed.height);

  // Button 5 turns the wheel down. The 0.4 seconds after it give a menu that closes by mistake the
  // time to do so before it is looked at.
  mouse('mousemove', opened.x + opened.width / 2, opened.y + 60, 'click', 5, 'sleep', 0.4);
  expect(await isMenuOpen()).toBe(true);
  mouse('mousemove', 300, 300, 'click', 1);
  await eventually('the end of the menu', async () => !(await isMenuOpen()));
  await eventually('the old shape', async () => (await launchBar()).seen.height === closed.height);

  // The empty background of some desktops takes presses, but not the focus.
  const x11 = await X11Connection.open(process.env.DISPLAY!);
  onTestFinished(() => x11.close());
  const background = x11.newId();
  // The window manager leaves an override-redirect window alone, so a press on it doesn't move the
  // focus. Mask 4 asks for button presses. The window covers 200 to 399 both ways, and so the
  // press at 300 lands on it.
  const takesPresses = { overrideRedirect: true, eventMask: 4 };
  x11.tell('CreateWindow', background, x11.root, 200, 200, 200, 200, 0, 0, 0, 0, takesPresses);
  x11.tell('MapWindow', background);
  mouse('mousemove', ...(await findOnScreen('[aria-label^="Countdown delay"]')), 'click', 1);
  await eventually('the menu', isMenuOpen);
  // With the focus settled beforehand, the menu has to close because of the press itself.
  await eventually('the focus', async () => (await launchBar()).isFocused);
  mouse('mousemove', 300, 300, 'click', 1);
  await eventually('the end of the menu', async () => !(await isMenuOpen()));
});

test('the row under the pointer stays there when microphones come and go, whose long names can be read', async () => {
  // The page's question for devices stays open until the test calls `findDevices`, so rows come
  // and go at a chosen moment. The final 0 makes the code's value a number instead of a function.
  const inBar = <T>(code: string) => program.inPage<T>('hud-overlay', code);
  // As on a busy computer, to which many are connected.
  await inBar(`navigator.mediaDevices.enumerateDevices = async () => {
    const names = await new Promise((resolve) => { window.findDevices = resolve; });
    return names.map((name) => ({
      kind: 'audioinput', deviceId: name, label: 'Family 17h HD Audio Controller ' + name + ' Microphone',
    }));
  }; 0`);
  const row = '[data-radix-popper-content-wrapper] button';
  const countRows = () => inBar<number>(`document.querySelectorAll('${row}').length`);
  const isStill = () => inBar<boolean>('document.getAnimations().length === 0');
  mouse('mousemove', ...(await findOnScreen('[aria-label="Enable microphone"]')), 'click', 1);
  // The devices aren't known yet, which leaves one row. The five names then make six.
  await eventually('the menu', async () => (await countRows()) === 1 && isStill());
  const systemAudio = await findOnScreen(row);
  mouse('mousemove', ...systemAudio);
  await eventually('the pointer', () => inBar(`document.querySelector('${row}:hover') !== null`));
  await inBar(`findDevices(['Digital', 'Headset', 'Left', 'Right', 'Old'])`);
  await eventually('the microphones', async () => (await countRows()) === 6 && isStill());
  expect(await findOnScreen(row)).toEqual(systemAudio);

  mouse('mousemove', 300, 300);
  await eventually('all rows', async () => (await findOnScreen(row))[1] < systemAudio[1]);
  const right = await findOnScreen(`${row}:nth-last-child(2)`);
  mouse('mousemove', ...right);
  await eventually('the rest of the name', () =>
    inBar(`document.getAnimations().some((each) => each.animationName === 'marquee')`),
  );
  // The event comes first, because it makes the page ask again and so puts a new `findDevices` in
  // place; the old one has already answered.
  await inBar(`navigator.mediaDevices.dispatchEvent(new Event('devicechange')); 0`);
  await inBar(`findDevices(['Right'])`);
  await eventually('the end of the others', async () => (await countRows()) === 2);
  // `Right` was the last but one and is now the last. Its height on the screen must be the same as
  // before, since the pointer rests there.
  const isInPlace = async () => (await findOnScreen(`${row}:last-child`))[1] === right[1];
  await eventually('the row in its place', isInPlace);

  // Down to the bar, by way of where the last one was.
  mouse('mousemove', right[0], right[1] + 30);
  // The menu moves a moment after its rows have gone; until then, the pointer is beside it.
  const gap = '[data-radix-scroll-area-viewport]:hover:not(:has(button:hover))';
  await eventually('the way out', () => inBar(`document.querySelector('${gap}') !== null`));
  mouse('mousemove', ...(await findOnScreen('[data-window-drag]')));
  await eventually('the smaller menu', async () => !(await isInPlace()));

  // More than are seen at once, and the last of them goes.
  const many = [...'ABCDEFGHIJKLMN'];
  const find = async (names: readonly string[]) => {
    await inBar(`navigator.mediaDevices.dispatchEvent(new Event('devicechange')); 0`);
    await inBar(`findDevices(${JSON.stringify(names)})`);
    await eventually('the microphones', async () => (await countRows()) === names.length + 1);
  };
  await find(many);
  await inBar(`document.querySelector('${row}:last-child').scrollIntoView()`);
  // Of the 14 names, M is the last but one. When N goes, M becomes the last row and has to stay
  // where the pointer is, although the scrolled list got shorter.
  const lastButOne = await findOnScreen(`${row}:nth-last-child(2)`);
  mouse('mousemove', ...lastButOne);
  await eventually('the pointer', () =>
    inBar(`document.querySelector('${row}:nth-last-child(2):hover') !== null`),
  );
  await find(many.slice(0, -1));
  expect(await findOnScreen(`${row}:last-child`)).toEqual(lastButOne);
  mouse('mousemove', 300, 300, 'click', 1);
  await eventually('the end of the menu', async () => (await countRows()) === 0);
});

test('its grip moves the launch bar as far as there is room for its menus', async () => {
  const before = await launchBar();
  const [x, y] = await findOnScreen('[data-window-drag]');
  const moveTo = async (left: number, top: number) => {
    // Moves the pointer by as much as the bar should be away from `before`, so the grip stays
    // under it. Targets beyond the screen's left or upper edge end at 0: a top of -300 is expected
    // as 0.
    mouse('mousemove', x + left - before.x, y + top - before.y);
    return eventually('the move', async () => {
      const now = await launchBar();
      return now.x === Math.max(0, left) && now.y === Math.max(0, top);
    });
  };
  mouse('mousemove', x, y, 'mousedown', 1, 'mousemove', x - 60, y - 90);
  await moveTo(before.x - 100, before.y - 200);
  await moveTo(before.x, -300);
  // Until here the button is held down across several xdotool calls.
  mouse('mouseup', 1);
});

test('where neither tray nor notifications can bring it back, a launch bar that is sent away is found with Alt+Tab', async () => {
  const { id } = await launchBar();
  const isShown = () =>
    execFileSync('xwininfo', ['-id', id], { encoding: 'utf8' }).includes('IsViewable');
  const isMinimized = () =>
    execFileSync('xprop', ['-id', id, 'WM_STATE'], { encoding: 'utf8' }).includes('Iconic');
  await program.inPage('hud-overlay', 'quillaryBridge.setRecordingState(true, Date.now())');
  await program.inPage('hud-overlay', 'quillaryBridge.hudOverlayHide()');
  // Minimized and not just unmapped, since the window manager's Alt+Tab has to find it again.
  await eventually('the end of the launch bar', () => isMinimized() && !isShown());
  mouse('key', 'alt+Tab');
  await eventually('its return', isShown);
});

test('the launch bar stays in view when a window manager changes and hides the browser’s window', async () => {
  const { id, width, height } = await launchBar();
  const look = (...args: string[]) => execFileSync('xwininfo', args, { encoding: 'utf8' });
  // The ids in this listing include those of the root and the parent; the last one is taken, which
  // belongs to the window inside the bar's.
  const browserWindow = look('-tree', '-id', id)
    .match(/(?<= )0x\w+/g)!
    .at(-1)!;
  mouse('windowsize', browserWindow, 945, 1055, 'windowunmap', browserWindow);
  // The plus sign ends the height, so 100 doesn't match 1000.
  await eventually('its size', () => look('-id', browserWindow).includes(`${width}x${height}+`));
  await eventually('its return', () => look('-id', browserWindow).includes('IsViewable'));
});
