/*
 * Lets the user choose a screen or a window from a popover, under an owner's control or by itself.
 * For the open state, the selection, the lists and the loading sign, a given prop takes the place
 * of the picker's own value. A choice goes to onSourceSelect if there is one, and otherwise
 * through the bridge, whose answer supplies the new name. The trigger calls the function from
 * useSourceRefresh as soon as the pointer or the focus reaches it.
 */
import { AppWindowIcon, CaretDownIcon, MonitorIcon } from '@phosphor-icons/react';
import { Popover } from 'radix-ui';
import { type ComponentProps, type ReactElement, useId, useState } from 'react';
import { findBridge } from '../../bridge/page';
import { classNames } from '../ui/classNames';
import { risingCard } from '../ui/floating';
import { HudTooltip } from '../ui/launchBar/HudTooltip';
import { useHudInteraction } from '../ui/launchBar/hudInteraction';
import { walkRows } from '../ui/walkRows';
import { isScreenSource, isWindowSource, type PickerSource } from './captureSource';
import { MarqueeText } from './MarqueeText';
import { SourceSelectorContent } from './SourceSelectorContent';
import { useSourceList } from './useSourceList';
import { useSourceRefresh } from './useSourceRefresh';

interface SourceSelectorProps {
  /** The picker fetches what isn't given here. */
  screenSources?: readonly PickerSource[];
  /**
   * Each list is replaced separately: with only this one given, the screens still come from the
   * picker's own list.
   */
  windowSources?: readonly PickerSource[];
  /** The shown name of the selected source. */
  selectedSource?: string;
  loading?: boolean;
  /**
   * With this handler the picker neither calls the bridge nor changes its own name, so the owner
   * has to pass the new selectedSource.
   */
  onSourceSelect?(source: PickerSource): void | Promise<void>;
  /**
   * Takes the place of the picker's own refresh, so an owner that sets it should also pass the
   * lists and the loading state.
   */
  onFetchSources?(): void | Promise<void>;
  open?: boolean;
  onOpenChange?(open: boolean): void;
  /** Distance of the list from the trigger. */
  sideOffset?: number;
  /** A trigger in place of the picker's own button. */
  children?: ReactElement;
}

/** Stores the choice in the main process and shows the user where the source is. */
async function selectAndHighlight(source: PickerSource): Promise<string | undefined> {
  const bridge = findBridge();
  // Gives undefined if the bridge lacks the method. The caller then keeps the old name, just as it
  // does when nothing was selected.
  const selected = await bridge.selectSource?.(source);
  if (!selected) return undefined;
  // Not awaited, and its failure is dropped: the source is already selected, and the highlight is
  // only a hint.
  bridge.showSourceHighlight?.(selected).catch(() => {});
  return selected.name;
}

export function SourceSelector(props: SourceSelectorProps) {
  // Without an owner the list is open from the start, as in the picker's own window.
  const [ownOpen, setOwnOpen] = useState(true);
  const [ownSelected, setOwnSelected] = useState('Screen');
  const own = useSourceList();
  const triggerId = useId();
  const { onMouseEnter } = useHudInteraction();

  // With "??" an owner's false counts as an answer; "||" would fall back to the picker's own
  // state, which starts as true.
  const open = props.open ?? ownOpen;
  const selected = props.selectedSource ?? ownSelected;
  const warmUp = useSourceRefresh(open, props.onFetchSources ?? own.refresh);

  const select = async (source: PickerSource) => {
    if (props.onSourceSelect) return props.onSourceSelect(source);
    // A rejected call ends up like a missing answer: the name on the button stays as it was.
    const name = await selectAndHighlight(source).catch(() => undefined);
    if (name !== undefined) setOwnSelected(name);
  };

  return (
    <Popover.Root open={open} onOpenChange={props.onOpenChange ?? setOwnOpen}>
      <Popover.Trigger asChild id={triggerId} onPointerEnter={warmUp} onFocus={warmUp}>
        {props.children ?? (
          <SourceButton
            name={selected}
            isWindow={own.sources.some((each) => each.name === selected && isWindowSource(each))}
            open={open}
          />
        )}
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content
          aria-labelledby={triggerId}
          side="top"
          align="start"
          sideOffset={props.sideOffset ?? 8}
          alignOffset={-8}
          collisionPadding={10}
          // Another popover that closes gives the focus back to its button, outside of this one.
          onFocusOutside={(event) => event.preventDefault()}
          data-hud-interactive=""
          data-window-shape=""
          onMouseEnter={onMouseEnter}
          onKeyDown={walkRows}
          className={classNames(risingCard, 'w-80')}
        >
          <SourceSelectorContent
            screenSources={props.screenSources ?? own.sources.filter(isScreenSource)}
            windowSources={props.windowSources ?? own.sources.filter(isWindowSource)}
            selectedSource={selected}
            loading={props.loading ?? own.loading}
            onSelect={(source) => void select(source)}
          />
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}

/**
 * Takes all button props, because Popover.Trigger with asChild hands its id, handlers and aria
 * attributes to its child.
 */
interface SourceButtonProps extends ComponentProps<'button'> {
  name: string;
  isWindow: boolean;
  open: boolean;
}

/** The chosen source; the launch bar shows the same button. */
export function SourceButton({ name, isWindow, open, className, ...rest }: SourceButtonProps) {
  // While the list is closed the caret below is turned by 180 degrees and points up, to where the
  // list opens.
  const Icon = isWindow ? AppWindowIcon : MonitorIcon;
  return (
    <HudTooltip label={name}>
      <button
        type="button"
        className={classNames(
          'group/marquee flex h-10 max-w-45 min-w-0 items-center gap-2 rounded-panel px-3 text-base font-medium shadow-[inset_0_0_0_1px_var(--line-strong)] transition-colors hover:bg-control-hover aria-expanded:bg-control-hover',
          className,
        )}
        {...rest}
      >
        <Icon size={18} className="shrink-0 text-muted" />
        <MarqueeText>{name}</MarqueeText>
        <CaretDownIcon
          size={12}
          weight="bold"
          className={classNames(
            'shrink-0 text-faint transition-transform duration-200',
            !open && 'rotate-180',
          )}
        />
      </button>
    </HudTooltip>
  );
}
