/*
 * Connects the source selector to the list of capture sources and to the coordinator's id
 * 'sources'. The one list is split into screens and windows for display, and a chosen source goes
 * to the owner, whose promise decides whether the selector closes.
 */
import type { ReactElement } from 'react';
import type { CaptureSource } from '../../../bridge/records/recording';
import { isScreenSource, isWindowSource } from '../../SourceSelector/captureSource';
import { SourceSelector } from '../../SourceSelector/SourceSelector';
import { useSourceList } from '../../SourceSelector/useSourceList';
import { aboveBar } from './LaunchPopover';
import { useLaunchPopover } from './launchPopoverCoordinator';

interface SourcesPopoverProps {
  trigger: ReactElement;
  /** The bar's label of the chosen source. */
  selectedSource: string;
  onSourceSelect(source: CaptureSource): Promise<void>;
  onOpen(): void;
}

export function SourcesPopover(props: SourcesPopoverProps) {
  const { sources, loading, refresh } = useSourceList();
  // `close` may run long after the choice, once its promise settles. If 'mic' has been opened
  // meanwhile, it stays open, because closing 'sources' leaves any other id alone.
  const { open, onOpenChange, close } = useLaunchPopover('sources');
  return (
    <SourceSelector
      open={open}
      onOpenChange={(opens) => {
        // Runs on opening only, and before the coordinator is told.
        if (opens) props.onOpen();
        onOpenChange(opens);
      }}
      screenSources={sources.filter(isScreenSource)}
      windowSources={sources.filter(isWindowSource)}
      selectedSource={props.selectedSource}
      loading={loading}
      sideOffset={aboveBar.sideOffset}
      onFetchSources={refresh}
      // A choice that fails leaves the list open for another.
      onSourceSelect={(source) => props.onSourceSelect(source).then(close, () => {})}
    >
      {props.trigger}
    </SourceSelector>
  );
}
