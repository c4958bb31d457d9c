/*
 * Shows the app's name, version and credits. The version is asked for when the dialog first opens
 * and then kept.
 */
import { useEffect, useState } from 'react';
import { findBridge } from '../../bridge/page';
import { useI18n } from '../locales/i18n';
import { Dialog } from '../ui/Dialog';

export function AboutDialog({
  open,
  onOpenChange,
}: {
  open: boolean;
  onOpenChange(open: boolean): void;
}) {
  const { t } = useI18n();
  const [version, setVersion] = useState<string>();
  useEffect(() => {
    // Without a known version the dialog says so instead of failing. As nothing is stored on an
    // error, the next opening asks again; a bridge without getAppVersion skips the whole chain.
    if (!open || version) return;
    findBridge()
      .getAppVersion?.()
      .then(setVersion)
      .catch(() => {});
  }, [open, version]);
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={
        <span className="flex items-center gap-3">
          <img src="/app-icons/quillary-128.png" alt="" width={40} height={40} />
          {t('home.about.title', { name: t('common.app.name') })}
        </span>
      }
      description={version ? t('home.about.version', { version }) : t('home.about.versionUnknown')}
      closeLabel={t('common.actions.close')}
    >
      <p className="text-base text-pretty text-muted">{t('home.about.credits')}</p>
    </Dialog>
  );
}
