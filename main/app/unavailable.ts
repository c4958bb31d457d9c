import type { RequestChannel, RequestReply } from '../../bridge/channels';
import type { CloudError } from '../../bridge/records/cloud';
import type { MainContext } from './context';

/**
 * What pages hear from features that are not there yet. Whoever builds one removes its lines here;
 * until then a channel that has an owner is his.
 */
type Answers = { [C in RequestChannel]?: RequestReply<C> | Error };

const updates = (version: string): Answers => ({
  'install-downloaded-update': { success: false, message: 'No update is ready to install.' },
  'download-available-update': { success: false, message: 'No update is ready to download.' },
  'defer-downloaded-update': { success: false, message: 'No update reminder is ready yet.' },
  'dismiss-update-toast': { success: true },
  'skip-update-version': { success: false, message: 'No update is available to skip.' },
  'get-current-update-toast-payload': null,
  'get-update-status-summary': { status: 'idle', currentVersion: version, availableVersion: null },
  'get-experimental-updates-enabled': false,
  'set-experimental-updates-enabled': { success: false, enabled: false },
  'preview-update-toast': { success: false },
  'check-for-app-updates': { success: false, logPath: '' },
});

const announcements: Answers = { 'announcements:get': null };

const noCaptions = 'Captions can’t be generated in this version yet.';
const captions: Answers = {
  'get-whisper-small-model-status': { success: true, exists: false, path: null },
  'download-whisper-small-model': { success: false, error: noCaptions },
  'delete-whisper-small-model': { success: true },
  'generate-auto-captions': { success: false, message: noCaptions, error: noCaptions },
};

const noNativeExport = { success: false, error: 'Native export is not available' } as const;
const nativeExport: Answers = {
  'native-static-layout-export': noNativeExport,
  'native-static-layout-export-cancel': { success: true },
};

const noCloud: CloudError = {
  status: 0,
  code: 'UNAVAILABLE',
  message: 'Quillary’s online services are not available in this version yet.',
  details: null,
};
const refused = { ok: false, error: noCloud } as const;
const cloud: Answers = {
  'quillary:get-account': { signedIn: false, userId: null },
  'quillary:sign-in': refused,
  'quillary:cancel-sign-in': undefined,
  'quillary:sign-out': undefined,
  'quillary:open-studio': new Error(noCloud.message),
  'quillary:open-studio-recording': new Error(noCloud.message),
  'quillary:get-profile': refused,
  'quillary:get-wallet': refused,
  'quillary:get-voices': refused,
  'quillary:upload-for-ai': refused,
  'quillary:cancel-upload': undefined,
  'quillary:get-instructions': refused,
  'quillary:save-instructions': refused,
  'quillary:generate-speech': refused,
  'quillary:translate-video': refused,
  'quillary:download-narration': refused,
  'quillary:generate-article': refused,
  'quillary:get-article': refused,
  'quillary:update-article': refused,
  'quillary:translate-article': refused,
  'quillary:export-article': refused,
  'quillary:download-article': refused,
  'quillary:chat-article': refused,
  'quillary:get-project-link': null,
  'quillary:set-project-link': new Error(noCloud.message),
  'quillary:create-proxy-path': new Error(noCloud.message),
  'quillary:discard-proxy': undefined,
  'quillary:show-item-in-folder': new Error(noCloud.message),
  'quillary:mint-deepgram-token': refused,
  'quillary:recording-finished': undefined,
  'quillary:get-background-job': null,
  'quillary:cancel-background-job': undefined,
  'quillary:get-live-transcript': null,
  'quillary:list-playlists': refused,
  'quillary:create-playlist': refused,
  'quillary:add-to-playlist': refused,
  'quillary:list-studio-projects': refused,
};

/** Comes after every other registration. */
export function registerUnavailableIpc({ ipc, shell }: MainContext) {
  const answers: Answers = {
    ...updates(shell.app.version),
    ...announcements,
    ...captions,
    ...nativeExport,
    ...cloud,
  };
  for (const [channel, answer] of Object.entries(answers)) {
    const handler = () => {
      if (answer instanceof Error) throw answer;
      return answer as never;
    };
    try {
      ipc.handle(channel as RequestChannel, handler);
    } catch {
      console.warn(`'${channel}' has an owner now: remove it from unavailable.ts`);
    }
  }
}
