import { useState } from 'react';
import { type Tab, Tabs } from '../../shared';
import type { WorkspaceParts } from '../workspace';
import { About } from './About';
import { InterfaceAccess } from './InterfaceAccess';
import { Mavrin } from './Mavrin';
import { Preferences } from './Preferences';
import { ServiceLogins } from './ServiceLogins';
import './settings.css';
import { DisplayWindows } from './DisplayWindows';

export const workspace: WorkspaceParts = { component: SettingsWorkspace };

/** The other sections come with the services that they are for. */
const sections = [
  { id: 'interface', label: 'User Interface' },
  { id: 'logins', label: '3rd Party Logins' },
  { id: 'mavrin', label: 'Mavrin' },
  { id: 'about', label: 'About' },
] as const satisfies Tab<string>[];

type SectionId = (typeof sections)[number]['id'];

function SettingsWorkspace() {
  const [section, setSection] = useState<SectionId>('interface');
  return (
    <>
      <div className="tab-bar">
        <Tabs<SectionId> label="Settings sections" tabs={sections} active={section} onSelect={setSection} />
      </div>
      {section === 'about' && <About />}
      {section === 'logins' && <ServiceLogins />}
      {section === 'mavrin' && <Mavrin />}
      {section === 'interface' && (
        <div className="settings">
          <DisplayWindows />
          <Preferences />
          <InterfaceAccess />
        </div>
      )}
    </>
  );
}
