/*
 * Chooses what lies behind the recording: a picture, a video, a plain colour or a gradient. All
 * four are one string in the appearance store, and its form decides the kind. The tabs each offer
 * tiles whose value is such a string, so choosing a tile writes it to the store, and the store's
 * value marks the chosen tile. Uploaded pictures and videos first join the list of custom
 * wallpapers and are then chosen the same way.
 */
import { PlusIcon } from '@phosphor-icons/react';
import { type ReactNode, useState } from 'react';
import { findBridge } from '../../../../bridge/page';
import { useI18n } from '../../../locales/i18n';
import { sayNumber } from '../../../locales/say';
import { getFileName } from '../../../project/fileNames';
import { isVideoWallpaper } from '../../../project/wallpapers';
import { Button } from '../../../ui/Button';
import { ChoiceGroup, chosenRing } from '../../../ui/ChoiceGroup';
import { ColorPicker } from '../../../ui/ColorPicker';
import { Popover } from '../../../ui/Popover';
import { SegmentedControl } from '../../../ui/SegmentedControl';
import { toast } from '../../../ui/toasts';
import { useAppearanceState, useEditorStores } from '../../document/EditorStoresProvider';
import { findVideoTrouble } from '../../document/explainUnplayableVideo';
import { useProjectController } from '../../editor/EditorProvider';
import { AppearanceSliders } from '../appearanceFields';
import { backgroundSwatches } from '../colorSwatches';
import { ImageUploadButton } from '../ImageUploadButton';
import { SettingsSection } from '../SettingsSection';
import { useStoredPreferences } from '../storedPreferences';
import { useWallpapers, type Wallpapers } from './useWallpapers';
import { Tile, WallpaperTile } from './WallpaperTile';
import { wallpaperGradients } from './wallpaperGradients';
import { isHexColor, isSameWallpaper, type WallpaperKind, wallpaperKind } from './wallpaperKind';

/**
 * Where the colour picker starts when the present wallpaper isn't a hex colour, for example a
 * picture.
 */
const FIRST_PICKED_COLOR = '#ADADAD';
const blurSettings = [
  {
    field: 'backgroundBlur',
    name: 'settings.effects.backgroundBlur',
    max: 8,
    step: 0.25,
    // Asks for one decimal, while the slider moves in steps of 0.25, so the label can be coarser
    // than the value that is stored.
    formatValue: (value: number) => `${sayNumber(value, 1)}px`,
  },
] as const;

/**
 * A pair like that of `useState`, but for the shared wallpaper. The value is subscribed to; the
 * setter is just read from the store.
 */
function useWallpaper() {
  const { setWallpaper } = useEditorStores().appearance.getState();
  return [useAppearanceState((state) => state.wallpaper), setWallpaper] as const;
}

/**
 * The frame that the tabs share. It takes `chosen` from its caller, because each tab has to bring
 * the stored string into the form that its tiles use as their value.
 */
function Tiles({
  kind,
  chosen,
  children,
}: {
  kind: WallpaperKind;
  chosen: string;
  children: ReactNode;
}) {
  const { t } = useI18n();
  const [, choose] = useWallpaper();
  return (
    <ChoiceGroup
      label={t(`settings.background.${kind}`)}
      value={chosen}
      onChange={choose}
      className="grid grid-cols-8 gap-1.5"
    >
      {children}
    </ChoiceGroup>
  );
}

/** The user's own wallpapers, then those that ship with the program. */
function WallpaperChoice({
  wallpapers,
  kind,
}: {
  wallpapers: Wallpapers;
  kind: 'image' | 'video';
}) {
  const { t } = useI18n();
  const [chosen] = useWallpaper();
  // The stored wallpaper may be written differently from the catalogue's path and still mean the
  // same one. The group gets the catalogue's own path then, since that is the value of the tile. A
  // custom wallpaper is passed as it is, and when nothing matches no path is given.
  const shipped = wallpapers.catalogue.find(({ publicPath }) =>
    isSameWallpaper(publicPath, chosen),
  );
  // Applies to custom wallpapers only: the image tab lists all of them, videos included, and the
  // video tab just the videos. This is why a tile's label depends on the wallpaper and not on the
  // tab. The catalogue is divided strictly by kind.
  const isShown = (wallpaper: string) => kind === 'image' || isVideoWallpaper(wallpaper);
  const preview = t('settings.background.wallpaperPreview');
  return (
    <Tiles
      kind={kind}
      chosen={wallpapers.custom.includes(chosen) ? chosen : (shipped?.publicPath ?? '')}
    >
      {wallpapers.custom.filter(isShown).map((wallpaper) => (
        <WallpaperTile
          key={wallpaper}
          value={wallpaper}
          label={isVideoWallpaper(wallpaper) ? getFileName(wallpaper) : preview}
          removeLabel={t('common.actions.delete')}
          onRemove={() => wallpapers.removeCustom(wallpaper)}
        />
      ))}
      {wallpapers.catalogue
        .filter(({ publicPath }) => isVideoWallpaper(publicPath) === (kind === 'video'))
        .map(({ id, label, publicPath }) => (
          <WallpaperTile key={id} value={publicPath} label={label} />
        ))}
    </Tiles>
  );
}

function ImageTab({ wallpapers }: { wallpapers: Wallpapers }) {
  const { t } = useI18n();
  const [, choose] = useWallpaper();
  return (
    <>
      <ImageUploadButton
        label={t('settings.background.uploadCustom')}
        extensions={['jpg', 'jpeg']}
        refusal={{
          title: t('settings.background.uploadError'),
          description: t('settings.background.uploadErrorDescription'),
        }}
        success={t('settings.background.uploadSuccess')}
        onUpload={async (image) => {
          // The bytes are handed over to be kept, and what comes back is a path. That path, not
          // the picture, becomes the wallpaper. When the bridge lacks this method, the reply is
          // undefined and counts as a failure.
          const reply = await findBridge().keepPicture?.(new Uint8Array(await image.arrayBuffer()));
          // Throwing rejects the upload, so a picture that wasn't kept is neither listed nor
          // chosen.
          if (!reply?.success) throw new Error(reply?.error);
          wallpapers.addCustom(reply.path, 'last');
          choose(reply.path);
        }}
      />
      <WallpaperChoice wallpapers={wallpapers} kind="image" />
    </>
  );
}

function VideoTab({ wallpapers }: { wallpapers: Wallpapers }) {
  const { t } = useI18n();
  const [, choose] = useWallpaper();
  const { status } = useProjectController();
  const handleBackgroundVideoImport = async () => {
    // Copies the id before the first wait. The comparison further down reads `status.documentId`
    // afresh, so it notices a change in between; reading both after the wait would always find
    // them equal.
    const { documentId } = status;
    try {
      const picked = await findBridge().openVideoFilePicker?.();
      // Closing the picker without a file ends here, without a message.
      if (!picked?.success || !picked.path) return;
      // Ends up as a text that explains why the file can't be used, or as something falsy when it
      // can. A file whose path isn't that of a video gets its text at once and is never tried out.
      const trouble = isVideoWallpaper(picked.path)
        ? await findVideoTrouble(picked.path)
        : t('settings.background.selectVideoFile');
      // Another document may have been opened while the user was choosing.
      if (documentId !== status.documentId) return;
      // Tested before anything is stored, so an unusable video leaves both the list and the
      // present wallpaper as they were.
      if (trouble) {
        toast.error(t('settings.background.unsupportedFormat'), { description: trouble });
        return;
      }
      wallpapers.addCustom(picked.path, 'first');
      choose(picked.path);
      toast.success(t('settings.background.videoAdded'));
    } catch {
      toast.error(t('settings.background.videoFailed'));
    }
  };
  return (
    <>
      <Button icon={<PlusIcon size={16} />} onClick={handleBackgroundVideoImport}>
        {t('settings.background.uploadCustomVideo')}
      </Button>
      <WallpaperChoice wallpapers={wallpapers} kind="video" />
    </>
  );
}

function ColorTab() {
  const { t } = useI18n();
  const [chosen, choose] = useWallpaper();
  // The swatches are written in upper case, but a stored colour may not be. "#ff0000" becomes
  // "#FF0000" and marks the first swatch; the group's value is raised in the same way.
  const isSwatch = backgroundSwatches.includes(chosen.toUpperCase());
  // True for a hex colour outside the swatches, such as "#123456". The last tile is then filled
  // with that colour and drops its text. For a picture or a gradient it is false, and the tile
  // invites to pick.
  const isPicked = isHexColor(chosen) && !isSwatch;
  return (
    <Tiles kind="color" chosen={chosen.toUpperCase()}>
      {backgroundSwatches.map((color) => (
        <Tile
          key={color}
          value={color}
          label={t('settings.background.colorNamed', { color })}
          fill={color}
        />
      ))}
      <Popover
        trigger={
          <button
            type="button"
            title={t('settings.background.customColor')}
            aria-label={t('settings.background.customColor')}
            aria-pressed={isPicked}
            className={`grid aspect-square place-items-center rounded-control bg-control text-xs text-muted hover:bg-control-hover hover:text-ink ${chosenRing}`}
            style={{ background: isPicked ? chosen : undefined }}
          >
            {!isPicked && t('settings.background.pick')}
          </button>
        }
      >
        <ColorPicker
          label={t('settings.background.customColor')}
          value={isHexColor(chosen) ? chosen : FIRST_PICKED_COLOR}
          onChange={choose}
        />
      </Popover>
    </Tiles>
  );
}

/**
 * The gradient's text serves as key, value and fill at once. A tile is marked only if the stored
 * wallpaper is exactly the same text. The spoken numbers start at 1.
 */
function GradientTab() {
  const { t } = useI18n();
  const [chosen] = useWallpaper();
  return (
    <Tiles kind="gradient" chosen={chosen}>
      {wallpaperGradients.map((gradient, index) => (
        <Tile
          key={gradient}
          label={t('settings.background.gradientNumber', { number: index + 1 })}
          value={gradient}
          fill={gradient}
        />
      ))}
    </Tiles>
  );
}

/** What lies behind the framed recording. */
export function BackgroundSection() {
  const { t } = useI18n();
  const { appearance } = useEditorStores();
  const stored = useStoredPreferences();
  const wallpapers = useWallpapers();
  const [wallpaper] = useWallpaper();
  const kind = wallpaperKind(wallpaper);
  // Remembers the chosen tab together with the wallpaper that was set at that moment. With
  // "#FF0000" set, a click on the image tab stores that tab for "#FF0000", and it stays open while
  // the user looks around. Choosing a picture changes the wallpaper, the two no longer match, and
  // the tab follows the new wallpaper's kind. So no effect is needed to keep them in step.
  const [view, setView] = useState({ tab: kind, of: wallpaper });
  // The tab shows the kind of the present wallpaper, until the user chooses another tab.
  const tab = view.of === wallpaper ? view.tab : kind;

  const reset = () => {
    // A stored picture or video has to be in one of the two lists, as a custom one may have been
    // removed since. Colours and gradients need no file, so they always pass. If the stored one is
    // gone, the first of the catalogue takes its place.
    const isAvailable =
      wallpapers.catalogue.some(({ publicPath }) => publicPath === stored.wallpaper) ||
      wallpapers.custom.includes(stored.wallpaper) ||
      ['color', 'gradient'].includes(wallpaperKind(stored.wallpaper));
    // Blur and wallpaper are set in one call, so no subscriber sees one reset without the other.
    appearance.setState({
      backgroundBlur: stored.backgroundBlur,
      wallpaper: isAvailable ? stored.wallpaper : (wallpapers.catalogue[0]?.publicPath ?? ''),
    });
  };
  return (
    <SettingsSection title={t('settings.background.title')} onReset={reset}>
      <AppearanceSliders settings={blurSettings} />
      <SegmentedControl<WallpaperKind>
        label={t('settings.background.title')}
        value={tab}
        onChange={(next) => setView({ tab: next, of: wallpaper })}
        options={[
          { value: 'image', label: t('settings.background.image') },
          { value: 'video', label: t('settings.background.video') },
          { value: 'color', label: t('settings.background.color') },
          { value: 'gradient', label: t('settings.background.gradient') },
        ]}
      />
      <div key={tab} className="flex animate-fade-in flex-col gap-2.5 py-1">
        {tab === 'image' && <ImageTab wallpapers={wallpapers} />}
        {tab === 'video' && <VideoTab wallpapers={wallpapers} />}
        {tab === 'color' && <ColorTab />}
        {tab === 'gradient' && <GradientTab />}
      </div>
    </SettingsSection>
  );
}
