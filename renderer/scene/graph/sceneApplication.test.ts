/*
 * Checks the order of start, release and destruction with a fake application that records what
 * gets destroyed. Its start stays pending until a test settles it, so a release can be placed
 * before, during or after the start. Fake timers make the timeout pass without waiting.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import {
  initSceneApplication,
  initSceneApplicationWithTimeout,
  releaseSceneApplication,
  type SceneApplication,
} from './sceneApplication';

/** An application whose start ends when the test says so. */
function createApplication() {
  const destroyed: string[] = [];
  // Set as soon as init is called, because a promise runs its executor at once; before that,
  // finish and fail do nothing.
  let settle: { resolve(): void; reject(error: Error): void } | undefined;
  const application = {
    init: () =>
      new Promise<void>((resolve, reject) => {
        settle = { resolve, reject };
      }),
    destroy: () => {
      destroyed.push('application');
      // Thrown after the call is recorded, so the tests also show that a failing destroy does not
      // escape from the release.
      throw new Error('the graphics context is gone');
    },
    stage: { destroy: () => destroyed.push('stage') },
    renderer: { destroy: () => destroyed.push('renderer') },
  } as unknown as SceneApplication;
  return {
    application,
    destroyed,
    finish: () => settle?.resolve(),
    fail: (e: Error) => settle?.reject(e),
  };
}

describe('scene application', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  test('starts once and is destroyed once', async () => {
    const { application, destroyed, finish } = createApplication();
    const start = initSceneApplication(application, {});
    // The first start is still pending here, so a second one is refused even before the first has
    // ended.
    await expect(initSceneApplication(application, {})).rejects.toThrow('already started');
    finish();
    await start;
    releaseSceneApplication(application, 'test');
    releaseSceneApplication(application, 'test again');
    expect(destroyed).toEqual(['application']);
    await expect(initSceneApplication(application, {})).rejects.toThrow('already started');
  });

  test('a release during a start waits until the start has succeeded or failed', async () => {
    for (const outcome of ['finish', 'fail'] as const) {
      const controls = createApplication();
      // The catch turns a failed start into a value, so the same steps serve both outcomes.
      const start = initSceneApplication(controls.application, {}).catch(() => 'failed');
      releaseSceneApplication(controls.application, 'test');
      expect(controls.destroyed).toEqual([]);
      controls[outcome](new Error('no context'));
      await start;
      // A started application is destroyed as a whole; after a failed start, its stage and
      // renderer are destroyed separately.
      expect(controls.destroyed).toEqual(
        outcome === 'finish' ? ['application'] : ['stage', 'renderer'],
      );
    }
  });

  test('a start that hangs is given up, and cleaned up should it ever end', async () => {
    const { application, destroyed, finish } = createApplication();
    const start = initSceneApplicationWithTimeout(application, {}, 8000, 'webgl');
    // Attached before the clock moves, so that the rejection already has a handler when it comes.
    const failure = expect(start).rejects.toThrow(
      'Initialization timed out after 8000ms for webgl renderer',
    );
    await vi.advanceTimersByTimeAsync(8000);
    await failure;
    releaseSceneApplication(application, 'webgl');
    // The start is still pending after the timeout, so the release is only noted.
    expect(destroyed).toEqual([]);
    finish();
    // Lets the pending promise callbacks run, in which the late start triggers the destruction.
    await vi.advanceTimersByTimeAsync(0);
    expect(destroyed).toEqual(['application']);
  });
});
