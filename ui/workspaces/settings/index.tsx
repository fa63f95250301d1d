/*
 * Puts the Settings workspace together: a bar of tabs above the one section that is open. The
 * chosen id lives in local state, Tabs sets it, and the conditions below it mount the matching
 * section and unmount the one before, so whatever a section keeps in its own state is lost on a
 * switch.
 */
import { useState } from 'react';
import { type Tab, Tabs } from '../../shared';
import type { WorkspaceParts } from '../workspace';
import { About } from './About';
import { AudioTimecode } from './AudioTimecode';
import { InterfaceAccess } from './InterfaceAccess';
import { Mavrin } from './Mavrin';
import { PixelMapperAudio } from './PixelMapperAudio';
import { Preferences } from './Preferences';
import { ServiceLogins } from './ServiceLogins';
import './settings.css';
import { DisplayWindows } from './DisplayWindows';

/**
 * This may stand above SettingsWorkspace because a function declaration is hoisted; a const
 * component would not be initialised yet.
 */
export const workspace: WorkspaceParts = { component: SettingsWorkspace };

/**
 * `as const` keeps the ids as literals, so SectionId below is the union of exactly these. A new
 * entry also needs its own condition in the JSX, or its tab opens on nothing.
 */
const sections = [
  { id: 'interface', label: 'User Interface' },
  { id: 'logins', label: '3rd Party Logins' },
  { id: 'audio', label: 'Audio/Timecode' },
  { id: 'pixel-mapper', label: 'Pixel Mapper' },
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
      {section === 'logins' && <ServiceLogins />}
      {section === 'mavrin' && <Mavrin />}
      {section === 'audio' && <AudioTimecode />}
      {section === 'pixel-mapper' && <PixelMapperAudio />}
      {section === 'about' && <About />}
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
