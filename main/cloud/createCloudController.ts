/*
 * Builds the parts that deal with the online service and joins them into one object for the rest
 * of the program. The order follows what each part needs: the logged `fetch` first, then the
 * account, the API client and the services, and last the uploads and background jobs. The account
 * is shared by nearly all of them, and the stores ask for its owner through a function. Pages
 * reach the operations through `answer`, which turns failures into replies.
 */
import { join } from 'node:path';
import type { BackgroundJob, CloudResult, UploadProgress } from '../../bridge/records/cloud';
import type { CloudEndpoints } from '../../bridge/records/cloudService';
import type { Shell } from '../../shell';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { createJsonFileStore } from '../ground/jsonFileStore';
import { proxiesFolderIn } from '../ground/proxiesFolder';
import { AccountSessionManager } from './account/AccountSessionManager';
import { refreshAccessToken } from './account/refreshAccessToken';
import { EncryptedSessionStore } from './account/sessionStore';
import { wrapCloudResult } from './errors';
import { type Fetch, NetworkLog } from './networkLog';
import { createProjectLinkStore } from './projectLinks';
import { createProxyFolder } from './proxyFolder';
import { CloudApiClient } from './service/CloudApiClient';
import { createCloudServices } from './service/createCloudServices';
import { createPayOnce } from './service/payOnce';
import { createSignIn } from './signIn/createSignIn';
import { createBackgroundJobs } from './upload/createBackgroundJobs';
import { createEditorUpload } from './upload/createEditorUpload';
import { createScriptJobs } from './upload/createScriptJobs';
import { createUploadPipeline } from './upload/createUploadPipeline';
import { prepareFastProxy } from './upload/fastProxy';

/**
 * What differs between surroundings is handed in, such as the network, the keyring and the ways to
 * tell pages about progress.
 */
interface CloudControllerParts {
  shell: Pick<Shell, 'platform' | 'secrets'>;
  userDataFolder: string;
  endpoints: CloudEndpoints;
  fetch: Fetch;
  programs: Pick<FfmpegPrograms, 'resolveFfmpegPath'>;
  openSignInPage(url: string): Promise<void>;
  emitProgress(progress: UploadProgress): void;
  emitBackgroundJob(job: BackgroundJob): void;
}

/**
 * Derived from the returned object, so a member added there appears in the type by itself.
 */
export type CloudController = ReturnType<typeof createCloudController>;

/** Everything that the program does with the online service. */
export function createCloudController(parts: CloudControllerParts) {
  const { shell, userDataFolder, endpoints, programs } = parts;
  const log = NetworkLog.inDirectory(userDataFolder);
  // From here on this `fetch` is used and not `parts.fetch`, whose requests would be missing from
  // the log.
  const fetch = log.wrapFetch(parts.fetch);
  // The renewal uses `fetch` directly, as the API client needs the account before it can exist.
  // `Date.now()` is read at each renewal; a time taken once here would give later tokens a wrong
  // expiry whenever that has to be assumed.
  const account = new AccountSessionManager(
    EncryptedSessionStore.inDirectory(userDataFolder, shell.secrets),
    (session) => refreshAccessToken(session, endpoints.hasuraUrl, fetch, Date.now()),
  );
  const api = new CloudApiClient(endpoints.apiUrl, account, fetch);
  const connection = { api, account, endpoints, fetch };
  // A function and not a value: accounts change while the program runs, and the owner has to be
  // the one at the time of use.
  const readOwner = () => account.owner();
  const orders = createJsonFileStore(join(userDataFolder, 'quillary-orders.json'));
  const services = createCloudServices(connection, createPayOnce(orders, readOwner));
  const links = createProjectLinkStore(userDataFolder, shell.platform, readOwner);
  const mediaFolder = join(userDataFolder, 'quillary-media');
  const proxies = createProxyFolder(proxiesFolderIn(userDataFolder));
  const runUploadPipeline = createUploadPipeline(connection, services, log);
  // The editor's upload and the background jobs share this one instance, so `getBackgroundJob`,
  // `cancelBackgroundJob` and `endAll` below deal with the jobs of both.
  const jobs = createScriptJobs(links, readOwner, parts.emitBackgroundJob);
  const editorUpload = createEditorUpload(runUploadPipeline, jobs, parts.emitProgress);
  // Ties the upload to the account, which is made first and knows nothing of uploads.
  account.onChange(editorUpload.releaseUpload);
  const signIn = createSignIn(account, endpoints.studioUrl, parts.openSignInPage);
  const backgroundJobs = createBackgroundJobs({
    account,
    links,
    proxies,
    jobs,
    runUploadPipeline,
    // Fills in the programs here, so that background jobs need not know where ffmpeg comes from.
    prepareFastProxy: (...copy) => prepareFastProxy(programs, ...copy),
  });

  // The members of `signIn` and `editorUpload` are spread into this object, so their names share
  // one space with those written out. On a clash the later one wins without a warning.
  return {
    account,
    services,
    links,
    proxies,
    /** Does what a page asks for, in the name of the account that is signed in now. */
    answer: <Value>(operation: () => Value | Promise<Value>): Promise<CloudResult<Value>> =>
      wrapCloudResult(() => account.run(operation)),
    ...signIn,
    ...editorUpload,
    getBackgroundJob: jobs.getBackgroundJob,
    cancelBackgroundJob: jobs.cancelBackgroundJob,
    startBackgroundJob: backgroundJobs.startBackgroundJob,
    /** What was downloaded for a cloud session; projects refer to it. */
    sessionMediaDirectory: (sessionId: string) =>
      join(mediaFolder, sessionId.replace(/[^A-Za-z\d-]/g, '_')),
    /** The program ends. */
    endAll() {
      // Nothing is awaited here, so `endAll` returns without waiting for work that takes time to
      // stop.
      signIn.cancelSignIn();
      jobs.endAll();
      editorUpload.cancelUpload();
      backgroundJobs.endAll();
    },
  };
}
