import { getBridge } from '../../../bridge/page';
import type { CaptureSource } from '../../../bridge/records/recording';
import { say } from '../../locales/say';

/** What Linux records when nothing was chosen: the primary display, or what the desktop asks for. */
const entireScreenId = 'screen:linux-portal';
const describeEntireScreen = (): CaptureSource => ({
  id: entireScreenId,
  name: say('launch.recording.screen'),
  display_id: '',
  thumbnail: null,
  appIcon: null,
  sourceType: 'screen',
});

/** The source of a new recording; null when the user has to choose one first. */
export async function chooseRecordingSource(
  platform: NodeJS.Platform,
): Promise<CaptureSource | null> {
  const bridge = getBridge();
  const selected = await bridge.getSelectedSource();
  const source = selected ?? (platform === 'linux' ? describeEntireScreen() : null);
  // Chosen once more, a window comes to the front: a minimised one has no picture.
  const mustBeChosen = source && (!selected || source.id.startsWith('window:'));
  if (mustBeChosen) await bridge.selectSource(source).catch(() => {});
  return source;
}

/** A display that was unplugged and plugged in again has another id than when it was chosen. */
export async function resolveBrowserCaptureSource(source: CaptureSource): Promise<CaptureSource> {
  if (!source.id.startsWith('screen:') || source.id === entireScreenId) return source;
  const screens = await getBridge()
    .getSources({
      types: ['screen'],
      thumbnailSize: { width: 1, height: 1 },
      fetchWindowIcons: false,
    })
    .catch(() => []);
  const found =
    screens.find(({ id }) => id === source.id) ??
    screens.find(({ display_id }) => String(display_id) === String(source.display_id));
  if (!found) return source;
  return {
    ...source,
    id: found.id,
    name: found.name || source.name,
    display_id: found.display_id || source.display_id,
  };
}
