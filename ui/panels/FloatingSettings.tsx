import { Settings } from 'lucide-react';
import { useRef, useState } from 'react';
import type { ControlWindow } from '../../domain/records/layout';
import { IconKey, Popover } from '../shared';
import { PanelSettings } from './PanelSettings';

/** The settings of a panel that is drawn on while it is arranged: they float beside it, until the hand goes on. */
export function FloatingSettings({ panel }: { panel: ControlWindow }) {
  const key = useRef<HTMLButtonElement>(null);
  const arranged = useRef<HTMLElement>(null);
  const [open, setOpen] = useState(true);
  const hold = (element: HTMLButtonElement | null) => {
    key.current = element;
    arranged.current = element?.closest<HTMLElement>('.panel') ?? null;
  };
  return (
    <>
      <IconKey
        ref={hold}
        icon={Settings}
        look="quiet"
        label="Panel settings"
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      />
      {open && (
        <Popover
          trigger={key}
          beside={arranged}
          minWidth={320}
          className="menu floating-settings"
          role="dialog"
          aria-label="Panel settings"
          onClose={() => setOpen(false)}
        >
          <PanelSettings panel={panel} />
        </Popover>
      )}
    </>
  );
}
