import { Columns3, X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { CueList } from '../../../domain/records/cues';
import { IconKey, Key, PopoverKey } from '../../shared';
import type { TriggerProps } from '../../shared/PopoverKey';
import { ConfigureView } from './ConfigureView';
import { ListSettings } from './ListSettings';
import './list-settings.css';

interface ListSettingsKeyProps {
  cueList: CueList | undefined;
  trigger(props: TriggerProps): ReactNode;
}

/** How a cue list runs, and which columns its cues have. */
export function ListSettingsKey({ cueList, trigger }: ListSettingsKeyProps) {
  const [isConfiguring, setConfiguring] = useState(false);
  return (
    <>
      <PopoverKey label="Cue List Setting" minWidth={428} className="list-setting" trigger={trigger}>
        {(close) => (
          <>
            <header>
              <h3>Cue List Setting</h3>
              <IconKey icon={X} look="quiet" label="Close Cue List Setting" onClick={close} />
            </header>
            {cueList && <ListSettings cueList={cueList} />}
            <footer>
              <Key
                icon={Columns3}
                onClick={() => {
                  close();
                  setConfiguring(true);
                }}
              >
                Configure View
              </Key>
            </footer>
          </>
        )}
      </PopoverKey>
      {isConfiguring && <ConfigureView onClose={() => setConfiguring(false)} />}
    </>
  );
}
