import type { ReactNode } from 'react';
import { grandMasterFactor } from '../../domain/engine/masters';
import { useApp } from '../app/context';
import { useSlice } from '../app/store';
import { CountReadout, StatusLine } from '../shared';
import { HistoryKeys } from './HistoryKeys';
import { LearnKeys } from './learn/LearnKeys';
import { ModeActions, ModeKeys } from './ModeKeys';
import { HeldBack, OutputState } from './Output';
import { ProgrammerKeys } from './ProgrammerKeys';
import { LiveTiming, TimingKey } from './Timing';
import { WordsKey } from './words/WordsKey';

/** Each part reads its own slice: a moving fader or a new message draws one of them again, not the bar. */
export function TopBar() {
  return (
    <header className="topbar">
      <div className="controls">
        <div className="readouts">
          <OutputState />
          <SelectedCount />
          <ProgrammedCount />
        </div>
        <HistoryKeys />
        <div className="words-keys">
          <WordsKey />
        </div>
        <div className="spring" />
        <LearnKeys />
        <ModeActions />
        <ModeKeys />
        <div className="topbar-live-actions">
          <LiveTiming />
        </div>
        <div className="programmer-actions">
          <TimingKey />
          <ProgrammerKeys />
        </div>
      </div>
      <Status />
    </header>
  );
}

function SelectedCount() {
  const app = useApp();
  const count = useSlice(app.show, ({ show }) => show.fixtures.filter((fixture) => fixture.selected).length);
  return <CountReadout of="selected" count={count} />;
}

/** Fixtures and cells that hold a value of the programmer. */
function ProgrammedCount() {
  const app = useApp();
  const values = useSlice(app.programmer, ({ programmer }) => programmer.values);
  const isBlind = useSlice(app.programmer, ({ programmer }) => programmer.blind);
  const count = Object.values(values).filter((attributes) => Object.keys(attributes).length > 0).length;
  return <CountReadout of="programmed" count={count} blind={isBlind} />;
}

/** The other modes take whatever can be pressed. */
export function useAwaited(): string | undefined {
  const records = useSlice(useApp().modes, ({ globalMode }) => globalMode === 'record');
  return records ? 'Select a palette, group, playback, executor, cue or view' : undefined;
}

function Status() {
  const app = useApp();
  const text = useSlice(app.status.store, (state) => state.text);
  return (
    <StatusLine awaited={useAwaited()} outputKeys={<HeldBack />} output={<OutputText />}>
      {text}
    </StatusLine>
  );
}

/** What the desk's own grand master and those on faders leave of the light, in percent. */
function useGrandMaster(): number {
  const app = useApp();
  const level = () => {
    const { show } = app.show.getState();
    return Math.round(show.grandMaster * grandMasterFactor(show, app.playback.getState().levels, ''));
  };
  useSlice(app.show, level);
  return useSlice(app.playback, level);
}

function OutputText(): ReactNode {
  const app = useApp();
  const sent = useSlice(app.output, (state) => state.sendStatus);
  const frozen = useSlice(app.show, ({ show }) => show.freezeOutput);
  const grandMaster = useGrandMaster();
  // Why the stage doesn't follow the hand is seen at a glance.
  const dimmed = grandMaster < 100 && `Grand master ${grandMaster}%`;
  // What was sent last stands for as long as the output is frozen, so its text would say nothing true.
  const rest = frozen ? '' : sent;
  return (
    <>
      {dimmed && <b>{dimmed}</b>}
      {dimmed && rest && ' · '}
      {rest}
    </>
  );
}
