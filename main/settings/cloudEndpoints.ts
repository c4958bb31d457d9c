import {
  builtInEndpoints,
  type CloudEndpoints,
  leadsNowhere,
} from '../../bridge/records/cloudService';
import type { Environment, Shell } from '../../shell';

/** Variables that lead to another service, such as one for tests. */
const variables = {
  apiUrl: 'QUILLARY_API_URL',
  hasuraUrl: 'QUILLARY_HASURA_URL',
  cdnUrl: 'QUILLARY_CDN_URL',
  studioUrl: 'QUILLARY_STUDIO_URL',
  voicesUrl: 'QUILLARY_VOICES_URL',
} as const;

function readEndpointSetting(env: Environment, variable: string, builtIn: string): string {
  return (env[variable]?.trim() || builtIn).replace(/\/+$/, '');
}

/** In a packaged program nothing but the build decides. */
export function resolveCloudEndpoints(shell: Pick<Shell, 'env' | 'app'>): CloudEndpoints {
  const env = shell.app.isPackaged ? {} : shell.env;
  const read = (name: keyof typeof variables) =>
    readEndpointSetting(env, variables[name], builtInEndpoints[name]);
  const apiUrl = read('apiUrl');
  return {
    apiUrl,
    wsUrl: readEndpointSetting(env, 'QUILLARY_WS_URL', apiUrl.replace(/^http/i, 'ws')),
    hasuraUrl: read('hasuraUrl'),
    cdnUrl: read('cdnUrl'),
    studioUrl: read('studioUrl'),
    voicesUrl: read('voicesUrl'),
  };
}

export function hasCloudService({ apiUrl }: Pick<CloudEndpoints, 'apiUrl'>): boolean {
  return !leadsNowhere(apiUrl);
}

/** Tells a page whether there is a service: without one, it shows nothing that needs it. */
export function cloudServiceQuery(shell: Pick<Shell, 'env' | 'app'>): Record<string, string> {
  return hasCloudService(resolveCloudEndpoints(shell)) ? { cloudService: '1' } : {};
}
