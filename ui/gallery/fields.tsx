/*
 * Shows the input fields, check boxes, switches and sliders, and a colour picker, in their various
 * states. Some fields hold a live value; four of these also count their commits and show count and
 * value in an attribute. Others have a fixed value and an empty handler, because they stand for
 * one state such as disabled or in error. Values live in the two components and are lost when
 * these are mounted anew.
 */
import { useState } from 'react';
import {
  ColourField,
  CommitTextArea,
  NumberDial,
  NumberField,
  OptionalNumberField,
  OverlapDirectionSelect,
  ShowCueTimeField,
  TextField,
  TimecodeField,
} from '../fields';
import { CheckBox, cssVariables, Dial, Field, Select, Slider, Switch } from '../shared';
import { Line, Sheet, Shown } from './Sheet';

/** The last committed value of each field stands in `data-committed`, so that tests can read it. */
function useCommitted<Value>(initial: Value): [Value, (value: Value) => void, number] {
  // Value and count share one state object, so no render can show a new value with an old count.
  // The count starts at 0, which marks a value that came from the start and not from a commit.
  const [{ value, commits }, setState] = useState({ value: initial, commits: 0 });
  // Committing the same value again still counts, since a new object is stored: `0:Spot 1` becomes
  // `1:Spot 1`. The count is taken from the last state, not from the render, so two commits in one
  // batch add two.
  return [value, (next) => setState((last) => ({ value: next, commits: last.commits + 1 })), commits];
}

/**
 * Some samples repeat a state on purpose: two fields share one value and change together. Give a
 * new sample its own state if it must move alone.
 */
export function Fields() {
  // The attribute joins count and value with a colon. A reader should split at the first colon,
  // since a name may contain more of them.
  const [name, setName, nameCommits] = useCommitted('Spot 1');
  const [address, setAddress, addressCommits] = useCommitted(101);
  // The type is given because 2.5 alone would infer `number`, and the optional field must be able
  // to hand back undefined. Such a commit would read `1:undefined`.
  const [fade, setFade, fadeCommits] = useCommitted<number | undefined>(2.5);
  const [timecode, setTimecode, timecodeCommits] = useCommitted(2477.32);
  // Shared by the fixture colour field and the Colour A dial, so a commit in one shows in the
  // other.
  const [colour, setColour] = useState('#6bb7ff');
  // Shared by the select in a field and the one in a dial. The union type ties the options to
  // these two values; a third mode has to be added here and in both lists.
  const [follow, setFollow] = useState<'wait' | 'auto'>('wait');
  // Drives the Auto reset box and the Output switch together. Discovery shows the opposite and has
  // an empty handler, so one of the two switches is on at any time.
  const [checked, setChecked] = useState(true);
  // The two sliders have separate values, so the plain look and the programmed one can be compared
  // at different levels.
  const [rest, setRest] = useState(40);
  const [touched, setTouched] = useState(62);
  const [direction, setDirection] = useState<string>('normal');
  return (
    <Sheet title="Fields" text="Cut into the desk. The line below says: here you may write.">
      <Line>
        <Field label="Name">
          <TextField value={name} onCommit={setName} data-committed={`${nameCommits}:${name}`} id="name" />
        </Field>
        <Field label="Address">
          <NumberField
            id="address"
            value={address}
            min={1}
            max={512}
            integer
            onCommit={setAddress}
            data-committed={`${addressCommits}:${address}`}
          />
        </Field>
        <Field label="Follow mode">
          <Select
            value={follow}
            options={[
              { value: 'wait', label: 'Wait For Go' },
              { value: 'auto', label: 'Auto Follow' },
            ]}
            onChange={setFollow}
          />
        </Field>
      </Line>
      <Line>
        <Field label="Cue timecode">
          <TimecodeField
            id="timecode"
            value={timecode}
            frameRate={25}
            onCommit={setTimecode}
            data-committed={`${timecodeCommits}:${timecode}`}
          />
        </Field>
        <Field label="Fixture colour">
          <ColourField value={colour} onCommit={setColour} title="Fixture colour" />
        </Field>
        <Field label="Delay">
          <NumberField value={0} disabled onCommit={() => {}} />
        </Field>
      </Line>
      <Line>
        <Field label="Fade time" hint="Empty for none">
          <OptionalNumberField
            id="fade"
            value={fade}
            min={0}
            max={60}
            step={0.1}
            onCommit={setFade}
            data-committed={`${fadeCommits}:${fade}`}
          />
        </Field>
        <Field label="Universe" error="Enter 1 or higher">
          <NumberField value={0} onCommit={() => {}} />
        </Field>
        <Field label="Sender IP">
          <TextField value="" placeholder="Any sender" onCommit={() => {}} />
        </Field>
      </Line>
      <Line>
        <Field label="Notes">
          <CommitTextArea value="House lights go out with the overture." onCommit={() => {}} />
        </Field>
        <Field label="Song start">
          <ShowCueTimeField label="Song start" value={90} rate={25} onCommit={() => {}} />
        </Field>
        <Dial label="Fade Time" title="Palette fade time in seconds">
          <NumberField value={2} min={0} max={60} step={0.1} format={(value) => value.toFixed(1)} onCommit={() => {}} />
        </Dial>
        <div className="dial direction">
          Direction
          <OverlapDirectionSelect
            includeGlobal
            value={direction}
            onChange={setDirection}
            aria-label="Overlap direction"
          />
        </div>
        <Shown as="many values close together">
          <div className="dials">
            <NumberDial label="Speed" value={0.35} step={0.05} onCommit={() => {}} />
            <Dial label="Follow">
              <Select
                value={follow}
                onChange={setFollow}
                options={[
                  { value: 'wait', label: 'Wait For Go' },
                  { value: 'auto', label: 'Auto Follow' },
                ]}
              />
            </Dial>
            <Dial label="Colour A">
              <ColourField value={colour} onCommit={setColour} title="Colour A" />
            </Dial>
          </div>
        </Shown>
      </Line>
      <Line>
        <CheckBox label="Auto reset" checked={checked} onChange={setChecked} />
        <CheckBox label="Loop" checked={false} onChange={() => {}} />
        <CheckBox label="Some" some checked={false} onChange={() => {}} />
        <CheckBox label="Off" disabled checked onChange={() => {}} />
        <Switch label="Output" checked={checked} onChange={setChecked} />
        <Switch label="Discovery" checked={!checked} onChange={() => {}} />
      </Line>
      <Line>
        <Shown as="at rest, or played">
          <Slider aria-label="At rest" value={rest} onChange={setRest} />
        </Shown>
        <Shown as="set by hand">
          <Slider aria-label="Set by hand" programmed value={touched} onChange={setTouched} />
        </Shown>
      </Line>
    </Sheet>
  );
}

export function Colour() {
  // The keys serve as visible names and as accessible labels, and their order here is the order on
  // screen. The pad has fixed values that fit these starting channels, in percent: saturation is
  // (100 - 61) / 100 = 39, and hue is (4 + 10 / 39) / 6, about 71.
  const [channels, setChannels] = useState({ Red: 71, Green: 61, Blue: 100 });
  return (
    <Sheet title="Colour" text="The pad is for the eye, the channels are for the hand.">
      <div className="colour-picker">
        <div className="colour-pad" style={cssVariables({ hue: 71, saturation: 39 })}>
          <i />
        </div>
        <div>
          {Object.entries(channels).map(([name, value]) => {
            // The slider and the exact field beside it share this setter, which keeps them equal.
            // It copies the other channels and replaces one: 50 for Green gives Red 71, Green 50,
            // Blue 100.
            const set = (next: number) => setChannels({ ...channels, [name]: next });
            return (
              <div key={name} className="colour-channel">
                {name}
                <Slider aria-label={name} programmed value={value} onChange={set} />
                <NumberField aria-label={`${name} exact value`} value={value} min={0} max={100} onCommit={set} />
              </div>
            );
          })}
        </div>
      </div>
    </Sheet>
  );
}
