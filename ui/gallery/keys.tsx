/*
 * Shows keys and tabs in their looks and states. Most samples are fixed by their props and do
 * nothing when pressed. The Highlight latch, the patch tabs and the attribute banks are live, each
 * with its own state, so that switching can be tried.
 */
import { Check, CircleDot, Eraser, Lightbulb, Move, Palette, Play, Settings, SquarePen, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { IconKey, Key, Tabs } from '../shared';
import { Line, Sheet, Shown } from './Sheet';

/**
 * The four mode keys come from one list of mode, icon and name. The mode fills both `data-mode` on
 * the wrapping span and the class, so `edit` gives `edit-key`. The Record key before them has the
 * same class as the one in the list but no mode around it, which shows it out beside on. The list
 * is `as const` so that each entry stays a tuple; otherwise icon and name would have the type of a
 * mixed array.
 */
export function Keys() {
  // Belongs to the first latch alone. The lit one next to it is fixed, so there is a lit key to
  // compare with whatever this says.
  const [highlight, setHighlight] = useState(false);
  // Has to be the id of one of the patch tabs, or none would be marked active at the start.
  const [tab, setTab] = useState('patch');
  // The active bank is apart from the marks on it: Dimmer and Position both stay programmed and
  // Colour stays empty, whichever is chosen.
  const [bank, setBank] = useState('position');
  return (
    <Sheet title="Keys" text="A key does its work once. A key with a slot of light in its edge stays on.">
      <Line>
        <Shown as="rest">
          <Key>Release</Key>
        </Shown>
        <Shown as="off">
          <Key disabled>Release</Key>
        </Shown>
        <Shown as="icon">
          <IconKey icon={Settings} label="Settings" />
        </Shown>
        <Shown as="quiet">
          <Key look="quiet">Reset</Key>
        </Shown>
        <Shown as="quiet, off">
          <Key look="quiet" disabled>
            Reset
          </Key>
        </Shown>
      </Line>
      <Line>
        <Shown as="latch">
          <Key latched={highlight} onClick={() => setHighlight(!highlight)}>
            Highlight
          </Key>
        </Shown>
        <Shown as="latch, lit">
          <Key latched>Highlight</Key>
        </Shown>
        <Shown as="holds values">
          <Key latched holdsProgrammed icon={Eraser}>
            Clear
          </Key>
        </Shown>
        <Shown as="off">
          <Key latched={false} disabled>
            Fan
          </Key>
        </Shown>
      </Line>
      <Line>
        <Shown as="one per place">
          <Key look="primary" icon={Check}>
            Save
          </Key>
        </Shown>
        <Shown as="off">
          <Key look="primary" icon={Check} disabled>
            Save
          </Key>
        </Shown>
        <Shown as="to the stage">
          <Key look="go" icon={Play}>
            Go
          </Key>
        </Shown>
        <Shown as="something is lost">
          <Key look="danger">Replace</Key>
        </Shown>
        <Shown as="off">
          <Key look="danger" disabled>
            Replace
          </Key>
        </Shown>
      </Line>
      <Line>
        <Shown as="mode, out">
          <Key stacked className="record-key" icon={CircleDot}>
            Record
          </Key>
        </Shown>
        {(
          [
            ['record', CircleDot, 'Record'],
            ['edit', SquarePen, 'Edit'],
            ['move', Move, 'Move'],
            ['delete', Trash2, 'Delete'],
          ] as const
        ).map(([mode, icon, name]) => (
          <Shown key={mode} as="on">
            <span data-mode={mode}>
              <Key stacked className={`${mode}-key`} icon={icon}>
                {name}
              </Key>
            </span>
          </Shown>
        ))}
      </Line>
      <Line>
        <Shown as="tabs">
          <Tabs
            label="Patch"
            tabs={[
              { id: 'patch', label: 'Current Patch' },
              { id: 'locations', label: 'Locations' },
              { id: 'library', label: 'Fixture Library' },
            ]}
            active={tab}
            onSelect={setTab}
          />
        </Shown>
        <Shown as="banks">
          <Tabs
            vertical
            className="banks"
            label="Attribute banks"
            tabs={[
              { id: 'dimmer', label: 'Dimmer', icon: Lightbulb, programmed: true },
              { id: 'position', label: 'Position', icon: Move, programmed: true },
              { id: 'colour', label: 'Colour', icon: Palette, empty: true },
            ]}
            active={bank}
            onSelect={setBank}
          />
        </Shown>
      </Line>
    </Sheet>
  );
}
