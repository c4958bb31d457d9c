/*
 * Checks the program's windows on an X11 desktop, from outside with xdotool, wmctrl and X11
 * requests, and from inside by running code in its pages. The tests form one story: later ones
 * build on the windows that earlier ones left, from the launch bar through picker, home page and
 * editor to the end of every process. Their order therefore matters. Changes on the desktop take
 * time, so most states are waited for with `eventually` before they are compared.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { X11Connection } from '../shell/real/x11/connection';
import { type Dialogs, standInForDialogs } from './tools/dialogs';
import { openForFile } from './tools/openForFile';
import { type DesktopWindow, desktopWindows, eventually, Program } from './tools/program';

let program: Program;
let dialogs: Dialogs;

openForFile(
  async () => {
    dialogs = await standInForDialogs();
    program = await Program.start(dialogs.env);
  },
  async () => {
    await program.stop();
    await dialogs.remove();
  },
  { isStory: true },
);

/**
 * Gives a function, so that `eventually` can read the window list anew at each try. The launch bar
 * and the home page share the title "Quillary", so a search by title alone cannot tell them apart.
 */
const findWindow = (title: string) => () => desktopWindows().find((shown) => shown.title === title);

test('the launch bar floats at the bottom centre, above everything and without a frame, and takes the keys', async () => {
  const bar = await eventually('the launch bar', findWindow('Quillary'));
  expect(bar).toMatchObject({ hasFrame: false, isOnTop: true });
  await eventually('the keys', () => findWindow('Quillary')()?.isFocused);
  const { x, y, width, height } = bar.seen;
  // The middle of a screen 1920 wide; a precision of -1 allows less than 5 pixels of difference.
  expect(x + width / 2).toBeCloseTo(960, -1);
  expect(width).toBeLessThan(900);
  expect(height).toBeLessThan(100);
  expect(y + height).toBeGreaterThan(1000);
  const version = await program.inPage('hud-overlay', 'quillaryBridge.getAppVersion()');
  expect(version).toMatch(/^\d+\.\d+\.\d+$/);
});

test('where a compositor runs, the launch bar has a shadow round it that lets clicks through', async () => {
  const cut = (await eventually('the launch bar', findWindow('Quillary'))).seen;
  const underPointer = (y: number) => {
    execFileSync('xdotool', ['mousemove', String(cut.x + cut.width / 2), String(y)]);
    return execFileSync('xdotool', ['getmouselocation', '--shell'], { encoding: 'utf8' }).match(
      /WINDOW=(\d+)/,
    )![1];
  };
  const x11 = await X11Connection.open(process.env.DISPLAY!);
  // By convention, a compositor owns the selection _NET_WM_CM_S0 for screen 0. Owning it with a
  // tiny window that is never mapped is enough to make one appear to run.
  const owner = x11.newId();
  x11.tell('CreateWindow', owner, x11.root, 0, 0, 1, 1, 0, 0, 0, 0, {});
  x11.tell('SetSelectionOwner', owner, x11.atom('_NET_WM_CM_S0'), 0);
  await eventually('room for the shadow', () => findWindow('Quillary')()!.seen.height > cut.height);
  const desktop = underPointer(10);
  // Eight pixels below the bar's former edge lies the shadow, where the pointer must find the same
  // window as on the bare desktop. Eight pixels inside the bar it must not.
  await eventually(
    'the way through the shadow',
    () => underPointer(cut.y + cut.height + 8) === desktop,
  );
  expect(underPointer(cut.y + 8)).not.toBe(desktop);
  // The X server gives up the selection together with the connection that owned it, so the
  // compositor seems to have ended and the bar shrinks back.
  x11.close();
  await eventually('the bar alone', () => findWindow('Quillary')()!.seen.height === cut.height);
});

test('the source picker opens in the middle and lists the screen', async () => {
  await program.inPage('hud-overlay', 'quillaryBridge.openSourceSelector()');
  const picker = await eventually('the source picker', () =>
    desktopWindows().find(({ width }) => width === 620),
  );
  // The middle of 1920 by 1080: (1920 - 620) / 2 is 650, and (1080 - 420) / 2 is 330.
  expect(picker).toMatchObject({ x: 650, y: 330, height: 420, hasFrame: false });
  const text = await eventually('the list', async () => {
    const shown = await program.inPage<string>('source-selector', 'document.body.innerText');
    return shown.includes('Screen 1 (Primary)') && shown;
  });
  expect(text).not.toContain('Quillary');
  await program.inPage(
    'source-selector',
    `[...document.querySelectorAll('button')].find((b) => b.innerText.includes('Screen 1')).click()`,
  );
  // The border is recognised by its width, which is the whole screen's.
  await eventually('the border round the chosen screen', () =>
    desktopWindows().find(({ width }) => width === 1920),
  );
  await eventually('the end of picker and border', () => desktopWindows().length === 1);
  const source = await program.inPage('hud-overlay', 'quillaryBridge.getSelectedSource()');
  expect(source).toMatchObject({ name: 'Screen 1 (Primary)' });
});

test('the home page opens once, with a frame, and is dark from the start', async () => {
  await program.inPage('hud-overlay', 'quillaryBridge.quillary.openHome()');
  const home = await eventually('the home page', () =>
    desktopWindows().find(({ title, hasFrame }) => title === 'Quillary' && hasFrame),
  );
  expect(home.isFocused).toBe(true);
  await program.inPage('hud-overlay', 'quillaryBridge.quillary.openHome()');
  // The launch bar and one home page; a second home page would make three.
  expect(desktopWindows()).toHaveLength(2);
  expect(await readGround(home)).toEqual([13, 14, 16]);
  // Closed by its id, since the launch bar has the same title.
  execFileSync('wmctrl', ['-i', '-c', home.id]);
  await eventually('the end of the home page', () => desktopWindows().length === 1);
});

/** The colour that a window has until it is painted, at its right edge, which the pages leave empty. */
async function readGround({ id, width, height }: DesktopWindow): Promise<number[]> {
  const x11 = await X11Connection.open(process.env.DISPLAY!);
  const wholePixels = 2;
  const corner = [width - 4, height - 4, 1, 1];
  // The server fills this one pixel with the window's background, so the colour read next does not
  // depend on what the page has painted there.
  x11.tell('ClearArea', Number(id), ...corner, 0);
  const image = ['GetImage', wholePixels, Number(id), ...corner, 0xffffff] as const;
  const [blue, green, red] = (await x11.ask<{ data: Buffer }>(...image)).data;
  x11.close();
  return [red!, green!, blue!];
}

test('the editor takes the launch bar’s place, light from the start, and a second start brings it forward', async () => {
  await program.inPage('hud-overlay', `localStorage.setItem('quillary.theme', 'light')`);
  await program.inPage('hud-overlay', 'quillaryBridge.switchToEditor()');
  const editor = await eventually('the editor', findWindow('Quillary Editor'));
  expect(editor.hasFrame).toBe(true);
  expect(await readGround(editor)).toEqual([239, 240, 242]);
  await eventually('the end of the launch bar', () => desktopWindows().length === 1);

  // Minimised first, so that getting the keys back can only come from the second start.
  execFileSync('xdotool', ['windowminimize', editor.id]);
  await eventually('the small editor', () => !findWindow('Quillary Editor')()?.isFocused);
  expect(await program.startAgain()).toBe(0);
  await eventually('the editor in front', () => findWindow('Quillary Editor')()?.isFocused);
});

test('unsaved changes are asked about before the editor closes', async () => {
  await program.inPage('editor', 'quillaryBridge.setHasUnsavedChanges(true)');
  const closeEditor = () => execFileSync('wmctrl', ['-c', 'Quillary Editor']);

  // The answer has to be ready before the window is asked to close, as the question follows at
  // once.
  await dialogs.answerNext('Cancel');
  closeEditor();
  // Without waiting for the question, the check that the editor is still there could pass before
  // the program had reacted at all.
  await eventually('the question', async () =>
    (await dialogs.asked()).includes('You have unsaved changes'),
  );
  expect(findWindow('Quillary Editor')()).toBeDefined();

  await dialogs.answerNext('Discard & Close');
  closeEditor();
  await eventually('the end of the editor', () => !findWindow('Quillary Editor')());
});

test('the recorder comes back; a start that meets its end takes its place, and leaves nothing', async () => {
  const closeRecorder = async () => {
    const bar = await eventually('the launch bar', findWindow('Quillary'));
    execFileSync('wmctrl', ['-i', '-c', bar.id]);
  };
  expect(await program.startAgain()).toBe(0);
  await closeRecorder();
  await eventually('the end of the launch bar', () => desktopWindows().length === 0);
  // Not awaited here: this start meets a program that is ending, and goes on as the recorder
  // itself. Its promise settles only after the first program has ended and the new launch bar is
  // closed as well.
  const next = program.startAgain();
  expect(await program.ended()).toBe(0);
  await closeRecorder();
  expect(await next).toBe(0);
  await eventually('the end of every process', () => program.processes().length === 0);
});
