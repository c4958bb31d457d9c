/*
 * Fills the menu for everything that isn't a recording device: hiding the bar from captures,
 * folders and files, the theme and the language. Theme and locale are read from and written to
 * their own hooks, while the other actions go out through props. Rows that finish the visit are
 * wrapped in `closeThen`, which closes the menu before acting; the capture switch isn't wrapped,
 * so its new state can be seen in place.
 */
import {
  EyeIcon,
  EyeSlashIcon,
  FilmStripIcon,
  FolderIcon,
  FolderOpenIcon,
} from '@phosphor-icons/react';
import type { ReactElement } from 'react';
import {
  supportedLocales,
  uiLanguageNames,
  useI18n,
  useScopedTranslation,
} from '../../locales/i18n';
import { THEME_PREFERENCES, useThemePreference } from '../../ui/themePreference';
import { LaunchMenuHeading, LaunchMenuItem } from './LaunchMenuItem';
import { LaunchPopover } from './LaunchPopover';
import { useLaunchPopover } from './launchPopoverCoordinator';

interface MoreMenuPopoverProps {
  trigger: ReactElement;
  /**
   * When false, the switch is left out altogether rather than shown disabled.
   */
  supportsHudCaptureProtection: boolean;
  /**
   * Picks the icon, the mark and the label together, so the three can't disagree. The label
   * follows the present state: the hide text stands there while this is true.
   */
  hideHudFromCapture: boolean;
  onToggleHudCaptureProtection(): void;
  onChooseRecordingsDirectory(): void;
  onOpenVideoFile(): void;
  onOpenProjectBrowser(): void;
  /**
   * Without a version, or with an empty one, the line at the foot is left out.
   */
  appVersion?: string;
}

export function MoreMenuPopover(props: MoreMenuPopoverProps) {
  const t = useScopedTranslation('launch');
  // Two translators are needed: `t` looks up keys within 'launch', while `translate` takes full
  // keys such as `editor.theme.` followed by the theme.
  const { t: translate, locale, setLocale } = useI18n();
  const { preference, setPreference } = useThemePreference();
  const { close, ...popover } = useLaunchPopover('more');
  // Returns a click handler and does nothing itself while rendering. If `act` requests another
  // popover, the coordinator's `openId` goes from 'more' to null and then to the new id, so the
  // new one stays open. The reverse order would end the same way, since `close` only clears the id
  // 'more'.
  const closeThen = (act: () => void) => () => {
    close();
    act();
  };
  return (
    <LaunchPopover trigger={props.trigger} align="end" {...popover}>
      {props.supportsHudCaptureProtection && (
        <LaunchMenuItem
          icon={props.hideHudFromCapture ? <EyeSlashIcon size={18} /> : <EyeIcon size={18} />}
          selected={props.hideHudFromCapture}
          onClick={props.onToggleHudCaptureProtection}
        >
          {props.hideHudFromCapture
            ? t('recording.hideHudFromVideo')
            : t('recording.showHudInVideo')}
        </LaunchMenuItem>
      )}
      <LaunchMenuItem
        icon={<FolderIcon size={18} />}
        note={t('recording.keptRecordings')}
        onClick={closeThen(props.onChooseRecordingsDirectory)}
      >
        {t('recording.recordingsFolder')}
      </LaunchMenuItem>
      <LaunchMenuItem icon={<FilmStripIcon size={18} />} onClick={closeThen(props.onOpenVideoFile)}>
        {t('recording.openVideoFile')}
      </LaunchMenuItem>
      <LaunchMenuItem
        icon={<FolderOpenIcon size={18} />}
        onClick={closeThen(props.onOpenProjectBrowser)}
      >
        {t('recording.openProject')}
      </LaunchMenuItem>

      <LaunchMenuHeading>{t('recording.appearance')}</LaunchMenuHeading>
      {/* Beside each other, so that all of the menu fits above the bar. */}
      <div className="grid grid-cols-3">
        {THEME_PREFERENCES.map((theme) => (
          <LaunchMenuItem
            key={theme}
            selected={theme === preference}
            onClick={closeThen(() => setPreference(theme))}
          >
            {translate(`editor.theme.${theme}`)}
          </LaunchMenuItem>
        ))}
      </div>

      <LaunchMenuHeading>{t('recording.language')}</LaunchMenuHeading>
      <div className="grid grid-cols-3">
        {supportedLocales.map((tag) => (
          <LaunchMenuItem
            key={tag}
            selected={tag === locale}
            onClick={closeThen(() => setLocale(tag))}
          >
            {uiLanguageNames[tag]}
          </LaunchMenuItem>
        ))}
      </div>
      {props.appVersion && (
        <p className="py-1 text-center text-xs text-faint select-text">v{props.appVersion}</p>
      )}
    </LaunchPopover>
  );
}
