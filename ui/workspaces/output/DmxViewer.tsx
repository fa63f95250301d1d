import { Copy } from 'lucide-react';
import { useState } from 'react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { copyProgrammerJson } from '../../commands/output/copy-programmer';
import { Key, Select } from '../../shared';
import { AddressConflicts } from './AddressConflicts';
import { ChannelDetails } from './ChannelDetails';
import { ChannelGrid } from './ChannelGrid';
import { Diagnostics } from './Diagnostics';
import './viewer.css';

interface DmxViewerProps {
  /** The internal universe that is shown, if there is still one of that number. */
  universe: number;
  onShowUniverse(universe: number): void;
}

/** What is on the channels of a universe at this moment, and who drives them. */
export function DmxViewer({ universe: wanted, onShowUniverse }: DmxViewerProps) {
  const app = useApp();
  const universes = useSlice(app.show, ({ show }) => show.dmxUniverses);
  const [channel, setChannel] = useState<number>();
  const universe = universes.some((entry) => entry.universe === wanted) ? wanted : (universes[0]?.universe ?? 1);
  const show = (next: number, address?: number) => {
    setChannel(address);
    onShowUniverse(next);
  };
  return (
    <div className="output-viewer">
      <div className="output-column goes-on">
        <header className="output-viewer-head">
          <h3>DMX Viewer</h3>
          <Select
            aria-label="DMX Viewer universe"
            value={String(universe)}
            options={universes.map((entry) => ({
              value: String(entry.universe),
              label: `Universe ${entry.universe}`,
            }))}
            onChange={(number) => show(Number(number))}
          />
        </header>
        <Key
          icon={Copy}
          title="Copy the current programmer state and resolved DMX output as formatted JSON"
          onClick={() => void copyProgrammerJson(app)}
        >
          Copy Programmer JSON
        </Key>
        <ChannelDetails universe={universe} channel={channel} />
        <Diagnostics universe={universe} />
        <AddressConflicts onShow={show} />
      </div>
      <ChannelGrid universe={universe} channel={channel} onSelect={setChannel} />
    </div>
  );
}
