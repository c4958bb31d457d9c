import type { Application, ApplicationOptions, Container } from 'pixi.js';

/**
 * Starting a scene-graph application takes a while, may hang on a broken graphics driver, and the
 * window may be torn down meanwhile. Here each one is started at most once and destroyed exactly
 * once, never in the middle of its start.
 */

type StartState = 'initializing' | 'initialized' | 'failed';

interface Lifecycle {
  start?: StartState;
  /** Which part of the program released it, for the log. */
  releaseReason?: string;
  isDestroyed: boolean;
}

/** What this module needs of an application; tests pass a small one of their own. */
export type SceneApplication = Pick<Application, 'init' | 'destroy' | 'stage' | 'renderer'>;

export type SceneBackend = 'webgl' | 'webgpu';

const lifecycles = new WeakMap<SceneApplication, Lifecycle>();

function lifecycleOf(application: SceneApplication): Lifecycle {
  let lifecycle = lifecycles.get(application);
  if (!lifecycle) {
    lifecycle = { isDestroyed: false };
    lifecycles.set(application, lifecycle);
  }
  return lifecycle;
}

export async function initSceneApplication(
  application: SceneApplication,
  options: Partial<ApplicationOptions>,
): Promise<void> {
  const lifecycle = lifecycleOf(application);
  if (lifecycle.start || lifecycle.releaseReason !== undefined) {
    throw new Error("The scene application's lifecycle has already started");
  }
  lifecycle.start = 'initializing';
  try {
    await application.init(options);
    lifecycle.start = 'initialized';
  } catch (error) {
    lifecycle.start = 'failed';
    throw error;
  } finally {
    if (lifecycle.releaseReason !== undefined) destroySceneApplication(application);
  }
}

/** A start that was given up goes on in the background; its caller releases the application. */
export async function initSceneApplicationWithTimeout(
  application: SceneApplication,
  options: Partial<ApplicationOptions>,
  timeoutMs: number,
  backend: SceneBackend,
): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => {
      reject(new Error(`Initialization timed out after ${timeoutMs}ms for ${backend} renderer`));
    }, timeoutMs);
  });
  try {
    await Promise.race([initSceneApplication(application, options), timeout]);
  } finally {
    clearTimeout(timer);
  }
}

export function releaseSceneApplication(
  application: SceneApplication | null | undefined,
  reason: string,
): void {
  if (!application) return;
  const lifecycle = lifecycleOf(application);
  if (lifecycle.isDestroyed || lifecycle.releaseReason !== undefined) return;
  lifecycle.releaseReason = reason;
  if (lifecycle.start !== 'initializing') destroySceneApplication(application);
}

function destroySceneApplication(application: SceneApplication): void {
  const lifecycle = lifecycleOf(application);
  if (lifecycle.isDestroyed) return;
  lifecycle.isDestroyed = true;
  // Cursor and background textures are shared with the window's other renderers, so they stay.
  const stageOptions = { children: true, texture: false, textureSource: false };
  const rendererOptions = { removeView: true, releaseGlobalResources: false };
  if (lifecycle.start === 'initialized') {
    attempt(() => application.destroy(rendererOptions, stageOptions));
    return;
  }
  attempt(() => application.stage?.destroy(stageOptions));
  attempt(() => application.renderer?.destroy(rendererOptions));
}

/**
 * A renderer that broke half-way may also fail while it is destroyed. Nothing can be done about
 * that.
 */
function attempt(destroy: () => void): void {
  try {
    destroy();
  } catch {}
}

export function destroyDisplayObject(
  object: Pick<Container, 'destroyed' | 'removeFromParent' | 'destroy'> | null | undefined,
): void {
  if (!object || object.destroyed) return;
  object.removeFromParent();
  object.destroy();
}
