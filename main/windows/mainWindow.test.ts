/*
 * Drives the window rules against a fake shell and checks what is left on screen. Each test builds
 * its own context, opens a launch bar or an editor, and then acts through window methods, menu
 * choices or messages sent as a page would send them. Dialog answers are queued before the step
 * that raises the dialog and are used up in order. Time is faked, so loads, questions and quits
 * move on when a test settles; an expectation placed before settling demands that the effect is
 * immediate.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { Rect } from '../../shell';
import type { FakeShellOptions, FakeWindow } from '../../shell/fake';
import { buildApplicationMenu } from '../app/applicationMenu';
import { registerLaunchBarHiding } from '../app/hideLaunchBar';
import { createRecordingStateHandler } from '../app/recordingState';
import { createTrayKeeper } from '../app/tray';
import { createTestContext } from '../testContext';
import { registerHudIpc } from './hud/registerHudIpc';
import { registerWindowIpc } from './registerWindowIpc';

// The clock is faked before a test builds its context, so that timers started there obey it too.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Registers the window messages for every caller; the launch bar's messages, the menu and the tray
 * are added by the tests that need them.
 */
function start(options: FakeShellOptions = {}) {
  const context = createTestContext(options);
  const { shell, windows } = context;
  registerWindowIpc(context);
  // The async form also lets pending promises run between timers, which awaited steps such as
  // dialog answers depend on.
  const settle = () => vi.advanceTimersByTimeAsync(1000);
  return {
    ...context,
    settle,
    /** The launch bar, shown. */
    async openBar() {
      windows.ensureHudWindow();
      await settle();
      return windows.getHudWindow() as FakeWindow;
    },
    /** An editor whose page has loaded and reports its unsaved state. */
    async openEditor({ hasUnsavedChanges = false } = {}) {
      const editor = windows.openEditorWindow() as FakeWindow;
      await settle();
      // Sent even when the value is false, because the page's first report also releases menu
      // commands that wait for a listening page.
      context.page(editor).tell('set-has-unsaved-changes', hasUnsavedChanges);
      return { editor, editorPage: context.page(editor) };
    },
    // Tells windows apart by the windowType in their page address, so it counts what was really
    // loaded.
    liveKinds: () =>
      shell.windows.all().map(({ page }) => new URL(page.getUrl()).searchParams.get('windowType')),
  };
}

describe('bringing the program forward', () => {
  test('an idle launch bar on Linux comes back at its home position', async () => {
    const { shell, windows, openBar, settle } = start();
    const bar = await openBar();
    // It takes the keys from the bar.
    windows.openHomeWindow();
    await settle();
    // Moves the bar away from its home, so that the position checked below can't be a leftover.
    bar.setBounds({ x: 0, y: 0, width: 860, height: 160 });
    windows.showMainWindow();
    await settle();

    const next = windows.getHudWindow()!;
    expect(bar.isDestroyed()).toBe(true);
    expect(next.isVisible()).toBe(true);
    // The old bar stood at x 0; 530 shows that the replacement was placed afresh.
    expect(next.getBounds().x).toBe(530);
    expect(windows.getMainWindow()).toBe(next);
    // The old bar is destroyed before its successor exists, and that gap must not start a quit.
    expect(shell.app.isQuitting).toBe(false);
  });

  test('a launch bar that records, or still saves what it recorded, is shown in place', async () => {
    const { windows, openBar } = start();
    const bar = await openBar();
    // A bar in this layout must not take the Linux path that destroys and recreates it, as the
    // recording would end with its page.
    windows.setHudRecordingLayout(true);
    bar.minimize();
    windows.showMainWindow();
    expect([bar.isDestroyed(), bar.isMinimized(), bar.isVisible()]).toEqual([false, false, true]);

    windows.setHudRecordingLayout(false);
    windows.showMainWindow();
    expect(bar.isDestroyed()).toBe(false);
  });

  test('an open editor comes forward, and the launch bar stays hidden', async () => {
    const { windows, openBar, openEditor } = start();
    const bar = await openBar();
    const { editor } = await openEditor();
    // The editor is the remembered main window, so it is chosen before the bar; minimising it
    // makes the call restore it as well as focus it.
    editor.minimize();
    windows.showMainWindow();
    expect([editor.isMinimized(), editor.isFocused(), bar.isVisible()]).toEqual([
      false,
      true,
      false,
    ]);
  });

  test('a second launch bar is never made by calls that come too early', async () => {
    const { shell, windows, settle, liveKinds } = start({ isReady: false });
    windows.ensureHudWindow();
    windows.showMainWindow();
    // Both calls only queue themselves until the shell is ready.
    expect(shell.windows.created).toEqual([]);
    shell.app.becomeReady();
    await settle();
    // The first queued call fills the main window slot. The second finds that bar and shows or
    // replaces it, so one remains either way.
    expect(liveKinds()).toEqual(['hud-overlay']);
  });
});

test.each([
  'no window at all',
  'an open editor',
  'a hidden launch bar behind the editor',
  'an editor on its way',
  'a launch bar that waits for the editor',
])('the recorder appears, and stays, with %s', async (situation) => {
  const { windows, page, openBar, openEditor, settle } = start();
  // The wording of the situation selects the setup. "A hidden launch bar behind the editor" opens
  // the bar and then a loaded editor, which hides it; "a launch bar that waits for the editor"
  // opens the bar and starts an editor without letting it load.
  if (situation.includes('launch bar')) await openBar();
  if (/on its way|waits/.test(situation)) windows.openEditorWindow();
  else if (situation !== 'no window at all') await openEditor();
  await page().request('quillary:show-recorder');
  // An editor on its way shows itself during this wait. Its show handler would hide the bar, had
  // the request not marked the bar as wanted.
  await settle();
  expect(windows.getHudWindow()?.isVisible()).toBe(true);
});

test('a recording has its launch bar on the screen, whatever happened before it began', async () => {
  // The seed differs in each run and is part of the failure message; putting it here by hand
  // replays the same chains.
  const seed = Math.floor(Math.random() * 2 ** 31);
  let state = seed;
  const random = (count: number) => {
    // Math.imul keeps the product within 32 bits and the shift by zero makes the sum unsigned. The
    // result is taken from the upper half, as the low bits of such a generator repeat quickly.
    // From state 1 the next state is 1103527590, its upper half is 16838, and a count of 5 gives
    // 3.
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    return (state >>> 16) % count;
  };
  for (let chain = 0; chain < 50; chain++) {
    const context = start();
    const { shell, windows, page, openBar, settle } = context;
    registerHudIpc(context);
    // The tray's answer comes from the same generator, so the seed reproduces it too.
    registerLaunchBarHiding(context, { isTrayShown: async () => random(2) === 0 });
    const bar = await openBar();
    const tell = (isNeeded: boolean) => page(bar).tell('hud-overlay-keep-in-view', isNeeded);
    const othersFrom = () => shell.windows.all().filter((window) => window !== bar);
    // Of these events only "time passes" moves the clock, so the others can pile up while an
    // editor is still loading.
    const events = {
      'the editor is opened': () => windows.openEditorWindow(),
      'the home page is opened': () => windows.openHomeWindow(),
      'the program is started again': () => windows.showMainWindow(),
      'the other windows are closed': () => othersFrom().forEach((window) => void window.close()),
      'the user hides the bar': () => page(bar).tell('hud-overlay-hide'),
      'the desktop minimises the bar': () => bar.minimize(),
      'time passes': settle,
    };
    const told = [`seed ${seed}, chain ${chain}`];
    const happen = async (names: string[]) => {
      const name = names[random(names.length)] as keyof typeof events;
      told.push(name);
      await events[name]();
    };
    const expectBar = () =>
      expect([bar.isVisible(), bar.isMinimized(), bar.isDestroyed()], told.join(', ')).toEqual([
        true,
        false,
        false,
      ]);
    const all = Object.keys(events);
    tell(true);
    // The loop includes zero, so it runs one to five events: a draw of 2 gives three.
    for (let count = random(5); count >= 0; count--) await happen(all);
    // The bar may have been hidden or minimised by now. This message has to bring it back at once,
    // as nothing settles before the check.
    tell(true);
    expectBar();
    // Drops the two events that hide or minimise the bar directly. What remains acts on other
    // windows, or on the clock, and must not take a needed bar away.
    const byOthers = all.filter((name) => !/the bar/.test(name));
    for (let count = random(5); count >= 0; count--) await happen(byOthers);
    // Lets editors that were opened late show themselves, which is when they would hide the bar.
    await settle();
    expectBar();
  }
});

test('the launch bar is not loaded anew while it records', async () => {
  const context = start();
  const { shell, windows, openBar } = context;
  buildApplicationMenu(context);
  const bar = await openBar();
  bar.focus();
  // While the bar is needed, reloadPage returns early for it.
  windows.keepHudInView(true);
  shell.menu.choose('View', 'Reload');
  expect(bar.page.called('reload')).toHaveLength(0);
  windows.keepHudInView(false);
  // The same command now gets through, which proves that the zero above was a refusal and not a
  // command that missed the bar.
  shell.menu.choose('View', 'Reload');
  expect(bar.page.called('reload')).toHaveLength(1);
});

test('a second start finds the hidden bar while it records, and later the editor again', async () => {
  const { windows, openBar, openEditor } = start();
  const bar = await openBar();
  windows.keepHudInView(true);
  const { editor } = await openEditor();
  bar.hide();
  windows.showMainWindow();
  expect(bar.isVisible()).toBe(true);
  // The bar was never stored as main window in the editor's place, so once it isn't needed the
  // same call finds the editor again.
  windows.keepHudInView(false);
  windows.showMainWindow();
  expect(editor.isFocused()).toBe(true);
});

describe('an editor with unsaved changes', () => {
  // Stands for a dialog that fails instead of answering. The last two rows expect it to be treated
  // as a wish to save, so no changes are lost by it.
  const noAnswer = () => Promise.reject(new Error('The dialog has failed'));
  // The columns are the answer, what the page reports about its save, and whether the editor
  // survives. Undefined means that no save is requested, and null is a dialog without an answer.
  test.each([
    ['Cancel', undefined, true],
    [null, undefined, true],
    ['Discard & Close', undefined, false],
    ['Save & Close', true, false],
    ['Save & Close', false, true],
    [noAnswer, true, false],
    [noAnswer, false, true],
  ])('answered with %s, saving %s: stays open is %s', async (answer, saves, staysOpen) => {
    const { shell, openEditor, settle } = start();
    const { editor, editorPage } = await openEditor({ hasUnsavedChanges: true });
    shell.dialogs.willAnswer(answer);
    editor.close();
    // A second close while the question is open must not raise another one.
    editor.close();
    await settle();
    expect(shell.dialogs.shown).toHaveLength(1);
    if (saves !== undefined) {
      expect(editorPage.received('request-save-before-close')).toHaveLength(1);
      // The window has to outlive the request, because its page does the saving.
      expect(editor.isDestroyed()).toBe(false);
      editorPage.tell('save-before-close-done', saves);
      await settle();
    }
    expect(editor.isDestroyed()).toBe(!staysOpen);
  });

  test('only its own answer counts, and its crash ends the wait', async () => {
    const { shell, page, openEditor, settle } = start();
    const { editor } = await openEditor({ hasUnsavedChanges: true });
    shell.dialogs.willAnswer('Save & Close');
    editor.close();
    await settle();
    // The same message from another page must not count as the editor's reply.
    page().tell('save-before-close-done', true);
    await settle();
    expect(editor.isDestroyed()).toBe(false);

    shell.dialogs.willAnswer('Close');
    // A crashed page can't report its save any more, so the wait has to end without that message.
    editor.page.emit('crashed', { reason: 'killed' });
    await settle();
    expect(editor.isDestroyed()).toBe(true);
  });

  test('can be closed whatever else is opened while it saves', async () => {
    const { shell, windows, openBar, openEditor, settle } = start();
    const bar = await openBar();
    const { editor, editorPage } = await openEditor({ hasUnsavedChanges: true });
    const makeCurrent = vi.fn();
    shell.dialogs.willAnswer('Save & Close', 'Discard & Close');
    editor.close();
    await settle();
    // The file is written, and the page is about to say so.
    editorPage.tell('set-has-unsaved-changes', false);
    await windows.chooseDocument({ by: bar, videoPath: '/other.mp4', makeCurrent });
    // Not awaited here: it depends on the guard, which waits for the save report sent further
    // down, so awaiting it now would hang.
    const opening = windows.openChosenDocument();
    windows.showRecorder();
    await settle();
    // The page that is saving must not be replaced by the chosen document before it has reported.
    expect(editor.page.called('load')).toHaveLength(1);
    editorPage.tell('save-before-close-done', true);
    await opening;
    await settle();
    // The next editor is opened without clearing the wish for the recorder, so its appearance
    // leaves the bar on screen.
    expect(bar.isVisible()).toBe(true);
    const next = windows.findEditorWindow() as FakeWindow;
    expect([editor.isDestroyed(), next.isDestroyed()]).toEqual([true, false]);
    // The choice is applied from the closed handler and again by the pending opening; the second
    // time must find nothing left to do.
    expect(makeCurrent).toHaveBeenCalledOnce();
  });

  test('is asked about again when its page was replaced while it saved', async () => {
    const { shell, openEditor, settle } = start();
    const { editor, editorPage } = await openEditor({ hasUnsavedChanges: true });
    shell.dialogs.willAnswer('Save & Close', 'Discard & Close');
    editor.close();
    await settle();
    // The new page knows nothing of the old one's save request. If the wait went on, the next
    // close would be swallowed as a repeat.
    editor.page.emit('navigated', editor.page.getUrl());
    await settle();
    editorPage.tell('set-has-unsaved-changes', true);
    editor.close();
    await settle();
    expect(editor.isDestroyed()).toBe(true);
  });

  test('can be gone by the time that saving it is the answer', async () => {
    const { shell, windows, openBar, openEditor } = start();
    const bar = await openBar();
    const { editor } = await openEditor({ hasUnsavedChanges: true });
    // The editor disappears while its own question is open, so no page is left to carry out the
    // save that is then chosen.
    shell.dialogs.willAnswer(() => {
      editor.destroy();
      return 'Save & Open';
    });
    await windows.chooseDocument({ by: bar, videoPath: '/other.mp4', makeCurrent() {} });
    const isOver = vi.fn();
    // Watched by a spy instead of awaited, so that a promise that never settles fails the
    // expectation rather than blocking the test.
    void windows.openChosenDocument().then(isOver);
    await vi.advanceTimersByTimeAsync(1000);
    expect(isOver).toHaveBeenCalledOnce();
  });

  test('a quit waits for the answer, then goes on by itself and ends nothing before', async () => {
    const { shell, windows, openBar, openEditor, settle } = start();
    await openBar();
    const { editorPage } = await openEditor({ hasUnsavedChanges: true });
    const cleanUp = vi.fn();
    shell.app.onQuitCleanup(cleanUp);

    // The first answer ends the first quit with the launch bar still alive. The second lets the
    // next quit wait for the save, with no cleanup run meanwhile.
    shell.dialogs.willAnswer('Cancel', 'Save & Close');
    shell.app.quit();
    await settle();
    expect(windows.getHudWindow()).not.toBeNull();
    shell.app.quit();
    await settle();
    expect(cleanUp).not.toHaveBeenCalled();

    // No further quit is called: the report alone must make the waiting one continue.
    editorPage.tell('save-before-close-done', true);
    await settle();
    expect(cleanUp).toHaveBeenCalledOnce();
    expect(shell.app.exitCode).toBe(0);
  });

  test('a start while it saves its last changes keeps the program running', async () => {
    const { shell, windows, openEditor, settle, liveKinds } = start();
    const { editorPage } = await openEditor({ hasUnsavedChanges: true });
    shell.dialogs.willAnswer('Save & Close');
    shell.app.quit();
    await settle();
    // Showing the main window tells the editor's guard that the program is wanted, which revokes
    // the pending quit. The save still closes the editor, and a launch bar takes its place.
    windows.showMainWindow();
    editorPage.tell('save-before-close-done', true);
    await settle();
    expect([shell.app.exitCode, liveKinds()]).toEqual([null, ['hud-overlay']]);
  });

  test('a cancelled quit is forgotten: the next close is only a close', async () => {
    const { shell, openBar, openEditor, settle } = start();
    await openBar();
    const { editor } = await openEditor({ hasUnsavedChanges: true });
    // The first answer is for the quit, the second for the plain close. Had the quit been
    // remembered, discarding would end the program.
    shell.dialogs.willAnswer('Cancel', 'Discard & Close');
    shell.app.quit();
    await settle();
    editor.close();
    await settle();
    expect(editor.isDestroyed()).toBe(true);
    expect(shell.app.exitCode).toBeNull();
  });

  test('a quit that a recording refuses leaves the editor guarded', async () => {
    const { shell, windows, openEditor, settle } = start();
    const { editor, editorPage } = await openEditor({ hasUnsavedChanges: true });
    windows.showRecorder();
    await settle();
    windows.setHudRecordingLayout(true);
    // Discarding satisfies the editor's guard, but the recording then refuses the quit. That
    // consent must lapse, so the next close asks again and gets "Cancel".
    shell.dialogs.willAnswer('Discard & Close', 'Cancel');
    shell.app.quit();
    await settle();
    editor.close();
    await settle();
    expect(shell.dialogs.shown).toHaveLength(2);
    expect(editor.isDestroyed()).toBe(false);
    // Autosave is held while each question is pending and released when its matter ends without a
    // close: true and false for the refused quit, then again for the cancelled close.
    expect(editorPage.received('hold-autosave').flat()).toEqual([true, false, true, false]);
  });

  test('is asked about before its page is loaded anew', async () => {
    const context = start();
    const { shell, openEditor, settle } = context;
    buildApplicationMenu(context);
    const { editor } = await openEditor({ hasUnsavedChanges: true });
    shell.dialogs.willAnswer('Cancel', 'Discard & Reload');
    shell.menu.choose('View', 'Reload');
    await settle();
    expect(editor.page.called('reload')).toHaveLength(0);
    shell.menu.choose('View', 'Reload');
    await settle();
    expect(editor.page.called('reload')).toHaveLength(1);
    // No answer is queued and nothing settles: the reloaded page has reported no changes, so the
    // editor closes at once.
    editor.close();
    expect(editor.isDestroyed()).toBe(true);
  });

  test('is not loaded again because its page is slow', async () => {
    const { shell, windows } = start();
    shell.windows.holdLoads = true;
    // With loads held back, a window that has become ready to show keeps its single load, while
    // one that never did is loaded a second time within the 6000 ms.
    const loadsOf = async (isSeen: boolean) => {
      const editor = windows.openEditorWindow() as FakeWindow;
      if (isSeen) editor.emit('ready-to-show');
      await vi.advanceTimersByTimeAsync(6000);
      const loads = editor.page.called('load').length;
      // Without this, the next round would get the same editor back and add to its load count.
      editor.destroy();
      return loads;
    };
    expect([await loadsOf(true), await loadsOf(false)]).toEqual([1, 2]);
  });

  test('a video that is still being made is not lost without a question', async () => {
    const { shell, openEditor, settle } = start();
    const { editor, editorPage } = await openEditor({ hasUnsavedChanges: true });
    editorPage.tell('set-has-unfinished-export', true);
    // The first close stops at "Cancel" after one question. The second passes two, one for the
    // export and one for the changes, which makes three in all.
    shell.dialogs.willAnswer('Cancel', 'Discard Export', 'Discard & Close');
    editor.close();
    await settle();
    expect([shell.dialogs.shown.length, editor.isDestroyed()]).toEqual([1, false]);
    editor.close();
    await settle();
    expect([shell.dialogs.shown.length, editor.isDestroyed()]).toEqual([3, true]);
  });

  test('an unattended export closes without a question', async () => {
    // With this setting no guard is attached to the editor, so the close takes effect without
    // settling.
    const { shell, openEditor } = start({ env: { QUILLARY_SMOKE_EXPORT: '1' } });
    const { editor } = await openEditor({ hasUnsavedChanges: true });
    editor.close();
    expect(editor.isDestroyed()).toBe(true);
    expect(shell.dialogs.shown).toEqual([]);
  });
});

test('the editor opens where it was closed, as far as that is still on a screen', () => {
  const { windows } = createTestContext();
  // Returns where the editor opened, before moving and closing it, so each result shows what the
  // previous call left behind.
  const openAndLeaveAt = (bounds: Rect) => {
    const editor = windows.openEditorWindow();
    const place = editor.getBounds();
    editor.setBounds(bounds);
    editor.close();
    return place;
  };
  const workArea = openAndLeaveAt({ x: 200, y: 100, width: 1000, height: 700 });
  expect(openAndLeaveAt({ x: 5000, y: 100, width: 9000, height: 700 })).toEqual({
    x: 200,
    y: 100,
    width: 1000,
    height: 700,
  });
  // The editor was left at x 5000 with a width of 9000, which fits no screen, so both fall back to
  // the first placement. The vertical values 100 and 700 still fit and are kept.
  expect(openAndLeaveAt(workArea)).toEqual({ ...workArea, y: 100, height: 700 });
});

test('on Windows a closed editor gives way to the launch bar, but not in a quit', async () => {
  const { shell, openBar, openEditor, settle } = start({ platform: 'win32' });
  const bar = await openBar();
  const { editor } = await openEditor();
  expect(bar.isVisible()).toBe(false);
  editor.close();
  // Nothing settles in between: the bar has to be there as soon as the editor is gone.
  expect([editor.isDestroyed(), bar.isVisible()]).toEqual([true, true]);

  await openEditor();
  // Here the closing editor must not call the bar back, or the program would not reach its exit.
  shell.app.quit();
  await settle();
  expect(shell.app.exitCode).toBe(0);
});

describe('a document chosen elsewhere while an editor is open', () => {
  test('waits until the editor gives up its own', async () => {
    const { shell, windows, activeMedia, openBar, openEditor, settle } = start();
    const bar = await openBar();
    const { editor } = await openEditor({ hasUnsavedChanges: true });
    activeMedia.currentVideoPath = '/old.mp4';
    const choose = () =>
      windows.chooseDocument({
        by: bar,
        videoPath: '/recording-1.mp4',
        isNewRecording: true,
        makeCurrent() {
          activeMedia.currentVideoPath = '/recording-1.mp4';
        },
      });

    await choose();
    // "Cancel" refuses to leave the open document, "Show in Folder" answers the notice about the
    // unopened recording, and the last one agrees on the second attempt.
    shell.dialogs.willAnswer('Cancel', 'Show in Folder', 'Discard & Open Recording');
    await windows.openChosenDocument();
    // A refused choice must not have run makeCurrent, or the open editor would work on the wrong
    // file.
    expect(activeMedia.currentVideoPath).toBe('/old.mp4');
    // The notice isn't awaited by openChosenDocument, so its answer needs this extra time.
    await settle();
    expect(shell.links.shownFiles).toEqual(['/recording-1.mp4']);
    expect(editor.page.called('load')).toHaveLength(1);

    await choose();
    await windows.openChosenDocument();
    await settle();
    expect(activeMedia.currentVideoPath).toBe('/recording-1.mp4');
    // The document is exchanged by loading the page again in the same window, not by opening
    // another.
    expect(editor.page.called('load')).toHaveLength(2);
    expect(editor.isDestroyed()).toBe(false);
  });

  test('is there for the next editor, but when it is the open one', async () => {
    const { windows, activeMedia, openBar, openEditor } = start();
    const bar = await openBar();
    const { editor } = await openEditor();
    activeMedia.currentVideoPath = '/open.mp4';
    activeMedia.currentProjectPath = '/open.quillary';
    const chosen: string[] = [];
    const choose = (by: FakeWindow, videoPath: string, projectPath?: string) =>
      windows.chooseDocument({
        ...{ by, videoPath, projectPath },
        makeCurrent: () => void chosen.push(projectPath ?? videoPath),
        takeNews: () => void chosen.push(`news of ${projectPath ?? videoPath}`),
      });
    // What the editor itself chooses becomes current at once; a choice by the bar has to wait
    // while the editor is open.
    await choose(editor, '/other.mp4');
    await choose(bar, '/new.mp4');
    // This and the next call name what is already open, so takeNews runs and makeCurrent doesn't.
    await choose(bar, '/open.mp4');
    await choose(bar, '/open.mp4', '/open.quillary');
    // The same video under another project is another document. It takes the place of the waiting
    // "/new.mp4".
    await choose(bar, '/open.mp4', '/new.quillary');
    expect(chosen).toEqual(['/other.mp4', 'news of /open.mp4', 'news of /open.quillary']);
    editor.close();
    // Closing applies just the last waiting choice, so "/new.mp4" never becomes current.
    expect(chosen.slice(3)).toEqual(['/new.quillary']);
  });

  test('is a new edit when it is the video of the open project', async () => {
    const { windows, activeMedia, openBar, openEditor } = start();
    const bar = await openBar();
    const { editor } = await openEditor();
    Object.assign(activeMedia, {
      currentVideoPath: '/film.mp4',
      currentProjectPath: '/film.quillary',
    });
    const choose = async () => {
      const makeCurrent = () => {
        activeMedia.currentProjectPath = null;
      };
      await windows.chooseDocument({ by: bar, videoPath: '/film.mp4', makeCurrent });
      await windows.openChosenDocument();
      return editor.page.called('load').length;
    };
    // The bare video isn't the open project, so the page loads a second time and makeCurrent
    // clears the project path.
    expect(await choose()).toBe(2);
    // Now the video is open without a project, so the same choice changes nothing and the count
    // stays at 2.
    expect(await choose()).toBe(2);
  });
});

test('a recording holds up a quit by its user, but not the end of the session', async () => {
  const { shell, windows, page, openBar } = start();
  const bar = await openBar();
  windows.setHudRecordingLayout(true);
  shell.app.quit();
  // The refused quit is turned into a request to the bar's page to stop recording.
  expect(page(bar).received('stop-recording-from-tray')).toHaveLength(1);
  expect([bar.isDestroyed(), shell.app.isQuitting]).toEqual([false, false]);
  // This way of quitting doesn't ask the recording, so the bar goes although it is still in its
  // recording layout.
  windows.quitBySignal(0);
  await vi.advanceTimersByTimeAsync(1000);
  expect([bar.isDestroyed(), shell.app.exitCode]).toEqual([true, 0]);
});

describe('menu commands', () => {
  test('open an editor and reach it once its page listens', async () => {
    const context = start();
    const { shell, windows, page, openBar, settle } = context;
    buildApplicationMenu(context);
    const bar = await openBar();
    shell.menu.choose('File', 'Open Projects…');
    await settle();
    const editorPage = page(windows.findEditorWindow() as FakeWindow);
    expect(bar.isVisible()).toBe(false);
    // The page has had time to load but hasn't sent anything yet, so the command is held back;
    // sent now, it could be lost.
    expect(editorPage.received('menu-load-project')).toHaveLength(0);
    editorPage.tell('set-has-unsaved-changes', false);
    expect(editorPage.received('menu-load-project')).toHaveLength(1);
  });

  test('go to the open editor at once, and bring it forward', async () => {
    const context = start();
    const { shell, openEditor, windows } = context;
    buildApplicationMenu(context);
    const { editor, editorPage } = await openEditor();
    // Takes the focus from the editor, so that the check below shows the menu command giving it
    // back.
    windows.openHomeWindow().focus();
    shell.menu.choose('File', 'Save Project…');
    expect(editorPage.received('menu-save-project')).toHaveLength(1);
    expect(editor.isFocused()).toBe(true);
  });
});

test('the tray follows the recording, and stops it in the launch bar', async () => {
  const context = start();
  const { shell, page, openBar, openEditor } = context;
  const tray = createTrayKeeper(context);
  const handleRecordingStateChange = createRecordingStateHandler(context, tray);
  tray.createTray();
  const icon = shell.tray.icons[0]!;
  const bar = await openBar();
  await openEditor();
  // The editor is the main window here and has hidden the bar, yet this entry has to bring back
  // the bar.
  icon.choose('Open');
  expect(bar.isVisible()).toBe(true);

  handleRecordingStateChange(true, 'Terminal');
  expect(icon.tooltip).toBe('Recording: Terminal');
  icon.choose('Stop Recording');
  expect(page(bar).received('stop-recording-from-tray')).toHaveLength(1);

  handleRecordingStateChange(false, 'Terminal');
  expect(icon.tooltip).toBe('Quillary');
  // Changes of state must update the existing icon rather than add another.
  expect(shell.tray.icons).toHaveLength(1);
});
