import { useState } from 'react';
import { type Tab, Tabs } from '../../shared';
import { About } from './About';
import { InterfaceAccess } from './InterfaceAccess';
import { Preferences } from './Preferences';
import './settings.css';
import { DisplayWindows } from './DisplayWindows';

/** The other sections come with the services that they are for. */
const sections = [
  { id: 'interface', label: 'User Interface' },
  { id: 'about', label: 'About' },
] as const satisfies Tab<string>[];

type SectionId = (typeof sections)[number]['id'];

export function SettingsWorkspace() {
  const [section, setSection] = useState<SectionId>('interface');
  return (
    <>
      <div className="tab-bar">
        <Tabs<SectionId> label="Settings sections" tabs={sections} active={section} onSelect={setSection} />
      </div>
      {section === 'about' ? (
        <About />
      ) : (
        <div className="settings">
          <DisplayWindows />
          <Preferences />
          <InterfaceAccess />
        </div>
      )}
    </>
  );
}
