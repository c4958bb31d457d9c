/*
 * Answers the pages' `quillary:` calls by checking what they send and passing it to one cloud
 * controller. `registerCloudIpc` builds that controller and hands it to the register functions, so
 * account, uploads and background jobs are shared between them. Calls to `services` run inside
 * `cloud.answer`, and so do the checks of their arguments; account, link and transcript calls go
 * to their owners directly. News travels the other way as broadcasts of progress, background jobs
 * and account changes. In a build without a service the channels exist all the same, with `refuse`
 * in place of the fetch and the page openers.
 */
import { basename, extname } from 'node:path';
import {
  ARTICLE_EXPORT_FORMATS,
  type InstructionArticle,
  type SpeechOptions,
} from '../../bridge/records/cloudDocuments';
import { articleAssetUrl } from '../../bridge/records/cloudService';
import type { MainContext } from '../context';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { requireOwnRecording } from '../ground/recordingFiles';
import { hasCloudService, resolveCloudEndpoints } from '../settings/cloudEndpoints';
import { requireProxyRenderPath, requireSessionId, requireText } from './checks';
import { createPatientFetch } from './connectToService';
import { type CloudController, createCloudController } from './createCloudController';
import { downloadArticle } from './downloadArticle';
import { isStructured, QuillaryApiError, wrapCloudResult } from './errors';
import { readLiveTranscript, saveLiveTranscript } from './liveTranscripts';
import { isProjectLink } from './projectLinks';
import { openSignInUrl } from './signIn/openSignInUrl';

/**
 * Longer texts are cut to these lengths, not refused. A project name meets the same limit whether
 * it comes with an upload or with a finished recording.
 */
const longestProjectName = 200;
const longestChangeSummary = 500;
const longestMessage = 4000;

type Ipc = MainContext['ipc'];

/** Answers the calls that contact the service, in a build that has none. */
async function refuse(): Promise<never> {
  const message = 'Quillary’s online services are not available in this version.';
  throw new QuillaryApiError(0, 'UNAVAILABLE', message);
}

/**
 * The methods handed over bare, such as `services.wallet`, are called without their object. They
 * must keep what they need in closures, since `this` would be lost.
 */
function registerAccountIpc(ipc: Ipc, cloud: CloudController) {
  const { account, services } = cloud;
  ipc.handle('quillary:get-account', () => account.initialize());
  ipc.handle('quillary:sign-in', () => wrapCloudResult(cloud.signIn));
  ipc.handle('quillary:cancel-sign-in', cloud.cancelSignIn);
  ipc.handle('quillary:sign-out', () => account.signOut());
  ipc.handle('quillary:get-wallet', () => cloud.answer(services.wallet));
  ipc.handle('quillary:get-profile', () => cloud.answer(services.getProfile));
}

/**
 * Keeps the options that have the right type and leaves the others out as keys, since spreading
 * `false` adds nothing. For example, `{ clipName: 'Intro', clipId: '7' }` becomes `{ clipName:
 * 'Intro' }`, and something that is no object becomes `{}`.
 */
function readSpeechOptions(options: unknown): SpeechOptions {
  const { clipName, clipId, placed } = isStructured(options) ? options : {};
  return {
    ...(typeof clipName === 'string' && { clipName: clipName.slice(0, 200) }),
    ...(typeof clipId === 'number' && { clipId }),
    ...(typeof placed === 'string' && { placed }),
  };
}

function registerScriptIpc({ ipc, approvedMedia }: MainContext, cloud: CloudController) {
  const { services, proxies } = cloud;
  ipc.handle('quillary:create-proxy-path', () => proxies.createPath('ai-proxy'));
  ipc.handle('quillary:discard-proxy', (_, path) => proxies.discard(requireText(path, 'filePath')));
  // The path is checked first, and with `?.`, so a call without an upload reaches the check as
  // undefined before `upload.projectName` is read. An upload without an owner passes that empty
  // value on. The path is checked against `proxies.path` as it is at the time of the call.
  ipc.handle('quillary:upload-for-ai', (_, upload) =>
    cloud.answer(() =>
      cloud.uploadForAi({
        filePath: requireProxyRenderPath(upload?.filePath, proxies.path),
        projectName: requireText(upload.projectName, 'projectName').slice(0, longestProjectName),
        owner: upload.owner && {
          videoPath: requireText(upload.owner.videoPath, 'videoPath'),
          link: upload.owner.link,
        },
      }),
    ),
  );
  ipc.handle('quillary:cancel-upload', cloud.cancelUpload);

  ipc.handle('quillary:get-voices', () =>
    cloud.answer(async () => {
      const catalog = await services.voices();
      // The preview addresses are registered before the catalog is returned, so a page doesn't get
      // an address that `approvedMedia` has yet to hear of.
      approvedMedia.trustWebAddresses(catalog.voices.map(({ previewUrl }) => previewUrl));
      return catalog;
    }),
  );
  ipc.handle('quillary:get-instructions', (_, sessionId) =>
    cloud.answer(() => services.getInstructions(requireSessionId(sessionId))),
  );
  ipc.handle('quillary:save-instructions', (_, sessionId, instructions, summary) =>
    cloud.answer(() => {
      // Thrown inside the callback, so a malformed document takes the same way through
      // `cloud.answer` as a failure of the service.
      if (!isStructured(instructions)) throw new Error('Invalid instructions');
      // A summary of 600 characters is saved as its first 500. The default is only for a summary
      // that is no string; an empty one stays empty.
      const changeSummary =
        typeof summary === 'string' ? summary.slice(0, longestChangeSummary) : 'Desktop edit';
      return services.saveInstructions(requireSessionId(sessionId), instructions, changeSummary);
    }),
  );
  ipc.handle('quillary:generate-speech', (_, sessionId, options) =>
    cloud.answer(() =>
      services.generateSpeech(requireSessionId(sessionId), readSpeechOptions(options)),
    ),
  );
  ipc.handle('quillary:translate-video', (_, sessionId, language, script) =>
    cloud.answer(() =>
      services.translateVideo(
        requireSessionId(sessionId),
        requireText(language, 'language'),
        script,
      ),
    ),
  );
  ipc.handle('quillary:download-narration', (_, sessionId, url, fileName) =>
    cloud.answer(async () => {
      // The folder follows from the session ID, so the page chooses only the file's name, which
      // `downloadAudio` reduces to a plain one.
      const folder = cloud.sessionMediaDirectory(requireSessionId(sessionId));
      const path = await services.downloadAudio(
        requireText(url, 'url'),
        folder,
        requireText(fileName, 'fileName'),
      );
      // Approval comes after the download has succeeded. If it fails, the error leaves the
      // callback before this line and no path is approved.
      approvedMedia.approveMediaPath(path);
      return path;
    }),
  );
}

/**
 * Article answers that pages will show go through `withPictures`. An update returns no article and
 * an export returns an address, so neither needs it.
 */
function registerArticleIpc(
  { ipc, shell, approvedMedia }: MainContext,
  cloud: CloudController,
  cdnUrl: string,
) {
  const { services } = cloud;
  /** What the service answers, whose pictures pages may show from then on. */
  async function withPictures<Article extends InstructionArticle | null>(answer: Promise<Article>) {
    const article = await answer;
    // A recording may have no article; null then registers an empty list and is returned as null.
    const segments = article?.segments ?? [];
    approvedMedia.trustWebAddresses(segments.map((step) => articleAssetUrl(step.screenshotUrl)));
    return article;
  }
  ipc.handle('quillary:generate-article', (_, sessionId) =>
    cloud.answer(() => withPictures(services.generateArticle(requireSessionId(sessionId)))),
  );
  ipc.handle('quillary:get-article', (_, sessionId) =>
    cloud.answer(() => withPictures(services.getArticle(requireSessionId(sessionId)))),
  );
  ipc.handle('quillary:update-article', (_, sessionId, article) =>
    cloud.answer(() => services.updateArticle(requireSessionId(sessionId), article)),
  );
  ipc.handle('quillary:translate-article', (_, sessionId, language, article) =>
    cloud.answer(() =>
      withPictures(
        services.translateArticle(
          requireSessionId(sessionId),
          requireText(language, 'language'),
          article,
        ),
      ),
    ),
  );
  ipc.handle('quillary:chat-article', (_, sessionId, message, article) =>
    cloud.answer(async () => {
      // The promise is kept without awaiting it, so that the picture step and the page's answer
      // share one call. Calling `chatArticle` a second time for the pictures would ask the service
      // again. If the call fails, the await below throws before anything is returned.
      const answer = services.chatArticle(
        requireSessionId(sessionId),
        requireText(message, 'message').slice(0, longestMessage),
        article,
      );
      await withPictures(answer.then((revised) => revised.article));
      return answer;
    }),
  );
  ipc.handle('quillary:export-article', (_, sessionId, format) =>
    cloud.answer(() => {
      // The type of `format` says nothing about what a page really sends, so it is compared with
      // the known formats before the service is asked.
      if (!ARTICLE_EXPORT_FORMATS.includes(format)) throw new Error('Invalid format');
      return services.exportArticle(requireSessionId(sessionId), format);
    }),
  );
  ipc.handle('quillary:download-article', (by, sessionId, format, title) =>
    cloud.answer(() => downloadArticle(shell, services, cdnUrl, { sessionId, format, title, by })),
  );
}

function registerRecordingLinkIpc(ipc: Ipc, cloud: CloudController) {
  const { links, account } = cloud;
  ipc.handle('quillary:get-project-link', (_, sourcePath) =>
    links.get(requireText(sourcePath, 'sourcePath')),
  );
  ipc.handle('quillary:set-project-link', (_, sourcePath, link) => {
    // Null is let through, so a page can pass it in place of a link; other values must pass
    // `isProjectLink`.
    if (link !== null && !isProjectLink(link)) throw new Error('Invalid link');
    return links.set(requireText(sourcePath, 'sourcePath'), link);
  });
  // The order matters: the path is checked before anything is written, and the transcript is saved
  // before the background job starts. A failure in either of these two steps reaches the page and
  // no job is started.
  ipc.handle('quillary:recording-finished', async (_, { videoPath, transcript, projectName }) => {
    const path = await requireOwnRecording(videoPath);
    await saveLiveTranscript(path, transcript);
    // Trimming serves only to detect a blank name; a real one keeps its spaces. With a blank name,
    // `/videos/Demo.mp4` gives the project name `Demo`.
    const name =
      typeof projectName === 'string' && projectName.trim() !== ''
        ? projectName.slice(0, longestProjectName)
        : basename(path, extname(path));
    // The editor waits for this, and the account may wait for a keyring's password.
    account
      .run(() => cloud.startBackgroundJob(path, name))
      .catch((error) => {
        // The page has had its answer by now, so the failure can only be logged. Without this
        // handler it would become an unhandled rejection.
        console.error('[quillary] background upload failed to start', error);
      });
  });
  ipc.handle('quillary:get-background-job', (_, videoPath) =>
    cloud.getBackgroundJob(requireText(videoPath, 'videoPath')),
  );
  ipc.handle('quillary:cancel-background-job', (_, videoPath) =>
    cloud.cancelBackgroundJob(requireText(videoPath, 'videoPath')),
  );
  ipc.handle('quillary:get-live-transcript', (_, videoPath) =>
    readLiveTranscript(requireText(videoPath, 'videoPath')),
  );
  ipc.handle('quillary:mint-deepgram-token', () => cloud.answer(cloud.services.mintDeepgramToken));
}

function registerStudioIpc(
  ipc: Ipc,
  cloud: CloudController,
  openStudioPage: (path: string) => Promise<void>,
) {
  const { services } = cloud;
  // The path is appended to `studioUrl` as it is, so it has to bring its own slash. `/playlists`
  // is kept, while `playlists` or a value that is no string opens the start page.
  ipc.handle('quillary:open-studio', (_, path) =>
    openStudioPage(typeof path === 'string' && path.startsWith('/') ? path : '/'),
  );
  // Encoding keeps the ID a single segment of the path, whatever characters it contains.
  ipc.handle('quillary:open-studio-recording', (_, sessionId) =>
    openStudioPage(`/recording/${encodeURIComponent(requireSessionId(sessionId))}`),
  );
  ipc.handle('quillary:list-studio-projects', () => cloud.answer(services.listStudioProjects));
  ipc.handle('quillary:list-playlists', () => cloud.answer(services.listPlaylists));
  ipc.handle('quillary:create-playlist', (_, name, description) =>
    cloud.answer(() =>
      services.createPlaylist(
        requireText(name, 'name'),
        typeof description === 'string' ? description : undefined,
      ),
    ),
  );
  ipc.handle('quillary:add-to-playlist', (_, playlistId, sessionId) =>
    cloud.answer(() =>
      services.addToPlaylist(requireText(playlistId, 'playlistId'), requireSessionId(sessionId)),
    ),
  );
}

/** The online service, for the pages. */
export function registerCloudIpc(
  context: MainContext,
  programs: Pick<FfmpegPrograms, 'resolveFfmpegPath'>,
): void {
  const { ipc, shell, directories } = context;
  const { app, links } = shell;
  const endpoints = resolveCloudEndpoints(shell);
  const hasService = hasCloudService(endpoints);
  // One fetch serves the controller and the sign-in page, so choosing it here settles for both
  // whether the service can be contacted. Handlers need no check of their own for a build without
  // a service.
  const fetch = hasService ? createPatientFetch() : refuse;
  const cloud = createCloudController({
    shell,
    userDataFolder: directories.userData,
    endpoints,
    fetch,
    programs,
    openSignInPage: hasService ? (url) => openSignInUrl(shell, fetch, url) : refuse,
    // These callbacks go to all pages by broadcast, not just to the one whose call began the work.
    emitProgress: (progress) => ipc.broadcast('quillary:progress', progress),
    emitBackgroundJob: (job) => ipc.broadcast('quillary:background-job', job),
  });
  cloud.account.onChange((state) => ipc.broadcast('quillary:account-changed', state));
  // Passed without its object, so `endAll` must not depend on `this` either.
  app.onQuitCleanup(cloud.endAll);

  // Needs neither the account nor the service, so it works in a build without one.
  ipc.handle('quillary:show-item-in-folder', (_, path) =>
    links.showInFolder(requireText(path, 'filePath')),
  );
  registerAccountIpc(ipc, cloud);
  registerScriptIpc(context, cloud);
  registerArticleIpc(context, cloud, endpoints.cdnUrl);
  registerRecordingLinkIpc(ipc, cloud);
  registerStudioIpc(
    ipc,
    cloud,
    hasService ? (path) => links.openExternal(endpoints.studioUrl + path) : refuse,
  );
}
