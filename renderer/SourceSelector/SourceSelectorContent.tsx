/*
 * Draws the content of the source picker: rows for screens and then windows, or a spinner or a
 * short message when there are no rows. The choice isn't stored here: a click hands the source to
 * onSelect, and the mark moves when the owner passes a new selectedSource.
 */
import { AppWindowIcon, MonitorIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import { useScopedTranslation } from '../locales/i18n';
import { classNames } from '../ui/classNames';
import { SteadyRows } from '../ui/launchBar/SteadyRows';
import { ScrollArea } from '../ui/ScrollArea';
import { Spinner } from '../ui/Spinner';
import { isWindowSource, type PickerSource } from './captureSource';
import { MarqueeText } from './MarqueeText';

function Thumbnail({ source }: { source: PickerSource }) {
  // Set when the picture can't be loaded. The image is then taken out, so that the browser's sign
  // for a broken picture doesn't show.
  const [failed, setFailed] = useState(false);
  // Stands in for the picture of a source without a thumbnail, and still tells windows from
  // screens.
  const Icon = isWindowSource(source) ? AppWindowIcon : MonitorIcon;
  return (
    <span className="relative grid h-8 w-12 shrink-0 place-items-center overflow-hidden rounded-inner bg-control text-faint shadow-[inset_0_0_0_1px_var(--line)]">
      {!source.thumbnail && <Icon size={18} />}
      {source.thumbnail && !failed && (
        <img
          src={source.thumbnail}
          alt=""
          onError={() => setFailed(true)}
          className="size-full object-cover"
        />
      )}
    </span>
  );
}

interface SourceRowProps {
  source: PickerSource;
  /**
   * Comes from comparing source.name with the selected name, not from the id or the window title,
   * so the owner has to pass the name exactly as the list has it.
   */
  selected: boolean;
  onSelect(source: PickerSource): void;
}

/**
 * The title falls back to the name if windowTitle is missing or empty. The class "group/marquee"
 * is on the whole button, so a long title slides while the pointer is anywhere on the row.
 */
function SourceRow({ source, selected, onSelect }: SourceRowProps) {
  const t = useScopedTranslation('launch');
  return (
    <button
      type="button"
      aria-pressed={selected}
      onClick={() => onSelect(source)}
      className={classNames(
        'group/marquee flex w-full items-center gap-3 rounded-tile p-2 text-left transition-colors outline-offset-[-2px]',
        selected ? 'bg-accent-soft' : 'hover:bg-control-hover',
      )}
    >
      <Thumbnail source={source} />
      <span className="min-w-0 grow">
        <span className="block text-base font-medium">
          <MarqueeText>{source.windowTitle || source.name}</MarqueeText>
        </span>
        <span className={classNames('block text-sm', selected ? 'text-accent-text' : 'text-faint')}>
          {isWindowSource(source) ? t('recording.window') : t('recording.screen')}
        </span>
      </span>
    </button>
  );
}

interface SourceSelectorContentProps {
  screenSources: readonly PickerSource[];
  windowSources: readonly PickerSource[];
  /** The shown name of the selected source. */
  selectedSource: string;
  /**
   * Has two looks: a spinner while there are no rows, and otherwise a note beside the heading of
   * the screens, so rows from before stay usable during a refresh.
   */
  loading: boolean;
  onSelect(source: PickerSource): void;
}

export function SourceSelectorContent(props: SourceSelectorContentProps) {
  const { screenSources, windowSources, selectedSource, loading, onSelect } = props;
  const t = useScopedTranslation('launch');
  // Only when both lists are empty; a single window is enough to show the list. The message about
  // missing sources waits until loading is over, so it doesn't flash up during the first fetch.
  if (screenSources.length + windowSources.length === 0) {
    return (
      <div className="grid h-28 place-items-center text-base text-faint">
        {loading ? <Spinner size={20} /> : t('recording.noSourcesFound')}
      </div>
    );
  }
  // The order here is the order on the page. Headings also serve as React keys, so the two
  // translations must differ from each other.
  const groups = [
    {
      heading: t('recording.screens'),
      note: loading ? t('common.loading') : '',
      sources: screenSources,
    },
    { heading: t('recording.windows'), note: '', sources: windowSources },
  ];
  // Groups without sources are dropped together with their heading: with no screens and three
  // windows, only the heading of the windows and its three rows remain.
  return (
    <ScrollArea className="max-h-80" viewportClassName="max-h-80">
      <SteadyRows>
        {groups
          .filter(({ sources }) => sources.length > 0)
          .map(({ heading, note, sources }) => (
            <section key={heading} className="not-first:mt-1">
              <h3 className="flex justify-between px-2 pt-1.5 pb-1 text-xs font-semibold tracking-wider text-faint uppercase">
                {heading}
                {note && <span className="font-normal tracking-normal normal-case">{note}</span>}
              </h3>
              {sources.map((source) => (
                <SourceRow
                  key={source.id}
                  source={source}
                  selected={source.name === selectedSource}
                  onSelect={onSelect}
                />
              ))}
            </section>
          ))}
      </SteadyRows>
    </ScrollArea>
  );
}
