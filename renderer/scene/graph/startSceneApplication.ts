import { Application, type ApplicationOptions } from 'pixi.js';
import { isCanvasRenderer, rendererErrorMessage, rendererTypeName } from '../frame/canvas';
import { stopLibraryClock } from './renderScene';
import {
  initSceneApplicationWithTimeout,
  releaseSceneApplication,
  type SceneBackend,
} from './sceneApplication';

const START_TIMEOUT_MS = 8000;

interface StartedSceneApplication {
  application: Application;
  backend: SceneBackend;
}

interface SceneApplicationRequest {
  /** In the order in which they are tried. */
  backends: readonly SceneBackend[];
  options: Partial<ApplicationOptions>;
  /** The first sentence of the failure when none of them starts. */
  failure: string;
  missingWebGpu: string;
}

function isWebGpuAvailable(): boolean {
  return typeof navigator !== 'undefined' && 'gpu' in navigator && Boolean(navigator.gpu);
}

/** Starts the first backend that works on this machine; the failure names them all. */
export async function startSceneApplication({
  backends,
  options,
  failure,
  missingWebGpu,
}: SceneApplicationRequest): Promise<StartedSceneApplication> {
  stopLibraryClock();
  const attempts: string[] = [];
  for (const backend of backends) {
    if (backend === 'webgpu' && !isWebGpuAvailable()) {
      attempts.push(`${backend}: ${missingWebGpu}`);
      continue;
    }
    const application = new Application();
    const startedAt = performance.now();
    const elapsed = () => Math.round(performance.now() - startedAt);
    try {
      await initSceneApplicationWithTimeout(
        application,
        { ...options, preference: backend },
        START_TIMEOUT_MS,
        backend,
      );
      if (isCanvasRenderer(application)) {
        throw new Error(
          `Renderer initialized with unsupported fallback backend after ${elapsed()}ms: ${rendererTypeName(application)}`,
        );
      }
      // WebGPU's shaders are made for a fixed number of textures.
      if (backend === 'webgl') limitTextureBatches(application);
      return { application, backend };
    } catch (error) {
      attempts.push(`${backend}: ${rendererErrorMessage(error)} (after ${elapsed()}ms)`);
      releaseSceneApplication(application, `${backend} renderer start`);
    }
  }
  throw new Error(`${failure} Attempted: ${attempts.join(' | ')}`);
}

/**
 * Our scenes have a handful of textures. A shader made for sixteen reads them all for every pixel
 * where there is no GPU, which takes three times as long.
 */
function limitTextureBatches({ renderer }: Application): void {
  const { limits } = renderer as { limits?: { maxBatchableTextures: number } };
  if (limits) limits.maxBatchableTextures = 1;
}
