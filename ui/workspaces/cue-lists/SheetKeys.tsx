import { BookOpen, ExternalLink, ListMusic } from 'lucide-react';
import type { ControlWindow } from '../../../domain/records/layout';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { openTrackingSheetWindow, updatePanel } from '../../commands/layout/panels';
import { IconKey, Key } from '../../shared';

/** Whether the show cues stand in the place of the cues: in all places of this window at once. */
export function useShowCues(): [isShown: boolean, show: (isShown: boolean) => void] {
  const app = useApp();
  return [useSlice(app.layout, (state) => state.showCuesOpen), (showCuesOpen) => app.layout.setState({ showCuesOpen })];
}

export function ShowCuesKey() {
  const [isShown, show] = useShowCues();
  return (
    <IconKey
      icon={ListMusic}
      look="quiet"
      // It is the way back as well.
      className={isShown ? undefined : 'spare-key'}
      label="Show Cues"
      latched={isShown}
      onClick={() => show(!isShown)}
    />
  );
}

/** Whether the tracking sheet stands in the place of the cues, and how to change that. */
export function useTrackingSheet(panel?: ControlWindow): [isShown: boolean, show: (isShown: boolean) => void] {
  const app = useApp();
  const ofWindow = useSlice(app.layout, (state) => state.trackingSheetVisible);
  if (!panel) return [ofWindow, (trackingSheetVisible) => app.layout.setState({ trackingSheetVisible })];
  const show = (trackingSheetVisible: boolean) =>
    updatePanel(app, panel.id, { trackingSheetVisible }, { history: false });
  return [panel.trackingSheetVisible === true, show];
}

/** A panel's header has no room for tabs. */
export function SheetKey({ panel }: { panel: ControlWindow }) {
  const [isShown, show] = useTrackingSheet(panel);
  return (
    <IconKey icon={BookOpen} look="quiet" label="Tracking Sheet" latched={isShown} onClick={() => show(!isShown)} />
  );
}

export function PopOutKey({ asIcon = false }: { asIcon?: boolean }) {
  const app = useApp();
  const key = {
    icon: ExternalLink,
    title: 'Open Tracking Sheet in a separate window',
    onClick: () => openTrackingSheetWindow(app),
  };
  return asIcon ? <IconKey look="quiet" label="Pop Out" {...key} /> : <Key {...key}>Pop Out</Key>;
}
