import { findBridge } from '../../../bridge/page';
import { say } from '../../locales/say';
import { resolvePlayableMediaUrl } from '../../project/resolvePlayableMediaUrl';

const PLAYABLE_CODECS = ['h264', 'vp8', 'vp9', 'av1'];
const PLAYABLE_FILES = ['mp4', 'm4v', 'mov', 'webm', 'mkv'];

/** As people know them from their phones and cameras; the others by their short name. */
const formatNames: Record<string, string> = {
  hevc: 'HEVC (H.265)',
  prores: 'Apple ProRes',
  mpeg2video: 'MPEG-2',
  mpeg4: 'MPEG-4 ASP',
  wmv3: 'Windows Media',
};

/** In which format a file is that the browser can't show; null when that isn't the trouble. */
function findStrangeFormat(path: string, codecText: string): string | null {
  const [codec = ''] = codecText.split(' ');
  if (!PLAYABLE_CODECS.includes(codec)) return formatNames[codec] ?? codec.toUpperCase();
  const extension = path.split('.').at(-1)!.toLowerCase();
  return PLAYABLE_FILES.includes(extension) ? null : extension.toUpperCase();
}

/** Null when neither its format nor damage keeps the browser from showing a video. */
export async function explainUnplayableVideo(path: string): Promise<string | null> {
  const reply = await findBridge().probeNativeVideoMetadata?.(path);
  if (!reply?.success) return reply?.message ?? null;
  const format = findStrangeFormat(path, reply.metadata.codec);
  return format && say('editor.messages.strangeFormat', { format });
}

/** A file whose sound alone can be played has no picture's width. */
async function canShow(path: string): Promise<boolean> {
  const src = await resolvePlayableMediaUrl(path);
  const video = document.createElement('video');
  try {
    return await new Promise<boolean>((resolve) => {
      video.preload = 'metadata';
      video.onloadedmetadata = () => resolve(video.videoWidth > 0);
      video.onerror = () => resolve(false);
      video.src = src;
    });
  } finally {
    video.removeAttribute('src');
    video.load();
  }
}

/** Why a video that was just chosen can't be shown, for people; null when it can. */
export async function findVideoTrouble(path: string): Promise<string | null> {
  if (await canShow(path)) return null;
  return (await explainUnplayableVideo(path)) ?? say('editor.messages.unknownFormat');
}
