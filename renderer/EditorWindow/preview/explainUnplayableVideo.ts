import { findBridge } from '../../../bridge/page';
import { say } from '../../locales/say';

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

/** Null when its format is not what keeps the browser from showing a video. */
export async function explainUnplayableVideo(path: string): Promise<string | null> {
  const reply = await findBridge().probeNativeVideoMetadata?.(path);
  const format = reply?.success ? findStrangeFormat(path, reply.metadata.codec) : null;
  return format && say('editor.messages.strangeFormat', { format });
}
