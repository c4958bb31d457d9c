/*
 * Builds the home page: a sidebar beside a panel with a greeting, the ways to begin, the local
 * projects and the videos of the account. The outer component sets up the providers, and the
 * layout inside reads the profile once and hands it to both sides. The panel waits for the local
 * projects, while the account's part is added as soon as its state is known.
 */
import type { AccountProfile } from '../../bridge/records/cloud';
import { CloudAccountProvider, useCloudAccountState } from '../account/CloudAccountProvider';
import { useI18n } from '../locales/i18n';
import { Spinner } from '../ui/Spinner';
import { TooltipProvider } from '../ui/Tooltip';
import { Toaster } from '../ui/toasts';
import { CreateSection } from './CreateSection';
import { HomeSidebar } from './HomeSidebar';
import { LocalProjectsSection } from './LocalProjectsSection';
import { HomeSignInPrompt } from './studio/HomeSignInPrompt';
import { StudioVideosSection } from './studio/StudioVideosSection';
import { useAccountProfile } from './useAccountProfile';
import { useLocalProjects } from './useLocalProjects';

/**
 * The night counts as evening: 4 gives 'evening', 5 'morning', 12 'afternoon' and 18 'evening'
 * again.
 */
function greetingAt(hour: number) {
  if (hour < 5 || hour >= 18) return 'evening';
  return hour < 12 ? 'morning' : 'afternoon';
}

function Greeting({ name }: { name: string | undefined }) {
  const { t } = useI18n();
  const greeting = t(`home.greeting.${greetingAt(new Date().getHours())}`);
  return (
    <header>
      <h1 className="text-2xl font-semibold tracking-tight">
        {name ? t('home.greeting.withName', { greeting, name }) : greeting}
      </h1>
      <p className="mt-0.5 text-lg text-muted">{t('home.subtitle')}</p>
    </header>
  );
}

function HomeMainPanel({ profile }: { profile: AccountProfile | null }) {
  const { t } = useI18n();
  const isKnown = useCloudAccountState((state) => state.isKnown);
  const userId = useCloudAccountState((state) => state.account.userId);
  const projects = useLocalProjects();
  // The whole panel waits, since the size of the start cards depends on whether there are
  // projects. The spinner fades in after 300 ms, so a quick reading doesn't make it flash.
  if (!projects) {
    return (
      <p className="flex h-full animate-fade-in items-center justify-center gap-2.5 text-base text-muted [animation-delay:300ms] [animation-fill-mode:both]">
        <Spinner size={16} />
        {t('home.projects.loading')}
      </p>
    );
  }
  // The greeting takes the name up to its first space. The key on the videos makes another user
  // start with a fresh section, without the list of the one before.
  return (
    <div className="mx-auto flex w-full max-w-5xl animate-rise-in flex-col gap-7 px-10 py-8">
      <Greeting name={profile?.name?.split(/\s/)[0]} />
      <CreateSection isAlone={projects.entries.length === 0} />
      <LocalProjectsSection {...projects} />
      {isKnown && (userId ? <StudioVideosSection key={userId} /> : <HomeSignInPrompt />)}
    </div>
  );
}

/**
 * Sits inside the account provider, as the profile and the panel's account state are read below
 * it.
 */
function HomeLayout() {
  const { t } = useI18n();
  const profile = useAccountProfile();
  return (
    <div className="flex h-full">
      <HomeSidebar profile={profile} />
      <main className="min-w-0 grow overflow-y-auto bg-[radial-gradient(60rem_32rem_at_50%_-8rem,var(--accent-soft),transparent)]">
        <HomeMainPanel profile={profile} />
      </main>
      <Toaster label={t('common.app.notifications')} closeLabel={t('common.actions.close')} />
    </div>
  );
}

/** Where the user starts who wants more than the launch bar. */
export default function HomeWindow() {
  return (
    <TooltipProvider delayDuration={500}>
      <CloudAccountProvider>
        <HomeLayout />
      </CloudAccountProvider>
    </TooltipProvider>
  );
}
