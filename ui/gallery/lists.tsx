/*
 * Shows tables, readouts, the status line, badges, empty places and panel pieces with fixed
 * content. Nothing here keeps state, so what is seen follows from the props alone. States that
 * depend on a mode are shown by wrapping the pieces in an element with `data-mode`. Both tables
 * take the same column list, and a small helper fills the cells after the cue number.
 */
import { ListTree, OctagonX, Palette, Plus, Settings, TriangleAlert } from 'lucide-react';
import {
  Badge,
  Cell,
  CountReadout,
  CueNumberCell,
  DmxChannel,
  EmptyState,
  Icon,
  IconKey,
  InsertionRow,
  Key,
  Notice,
  OutputReadout,
  Panel,
  Progress,
  Row,
  StatusLine,
  Table,
  WorkspaceHeader,
} from '../shared';
import { Line, Sheet } from './Sheet';

/**
 * Rows must follow this order: the cue number first, then the three cells from the helper.
 * `figure` and `spare` are set again on those cells, so a column that gains or loses a mark needs
 * the same change there. The insertion row names the count, 4, by itself and has to be changed
 * along with this list.
 */
const columns = [
  { heading: 'Cue', figure: true, width: 70 },
  { heading: 'Name' },
  { heading: 'Fade in', figure: true },
  { heading: 'Follow', spare: true },
];

/**
 * The first table puts one state on a row: plain, current with progress, next and selected. The
 * insertion row stands between cues 4 and 4.5, as its text says. The second table is wrapped in
 * delete mode, where both rows are targets and one is also marked.
 */
export function TableRows() {
  // Gives a fragment and not an element, so that the three cells become direct children of the
  // table row, beside the number cell. Fade comes as finished text: 8 seconds has to be passed as
  // '8.0' to match the others.
  const cells = (name: string, fade: string, follow: string) => (
    <>
      <Cell>
        <b>{name}</b>
      </Cell>
      <Cell figure>{fade}</Cell>
      <Cell spare>{follow}</Cell>
    </>
  );
  return (
    <Sheet title="Table rows" text="Lines only between rows. Figures stand right, under their heading.">
      <Table label="Cues" columns={columns}>
        <Row>
          <CueNumberCell number={3} />
          {cells('First snow', '8.0', 'Wait For Go')}
        </Row>
        <Row cue="current">
          <CueNumberCell number={4} progress={62} />
          {cells('Mara crosses the ice', '4.0', 'Wait For Go')}
        </Row>
        <InsertionRow columns={4}>
          <Icon of={Plus} small />
          Insert cue between 4 and 4.5
        </InsertionRow>
        <Row cue="next">
          <CueNumberCell number={4.5} />
          {cells('Breath', '2.5', 'With Previous')}
        </Row>
        <Row selected>
          <CueNumberCell number={5} />
          {cells('The bridge gives way', '0.5', 'Wait For Go')}
        </Row>
      </Table>
      <div data-mode="delete">
        <Table label="Cues in Delete mode" columns={columns}>
          <Row target>
            <CueNumberCell number={6} />
            {cells('Under water', '12.0', 'Auto Follow')}
          </Row>
          <Row target deleteMarked>
            <CueNumberCell number={7} />
            {cells('Dawn', '30.0', 'Wait For Go')}
          </Row>
        </Table>
      </div>
    </Sheet>
  );
}

/**
 * The first entry of each pair is both the React key and the value of `data-mode`, so it must be
 * unique. `as const` keeps the pairs as tuples of literal strings.
 */
const modes = [
  ['record', 'Record mode: select a target'],
  ['edit', 'Edit mode: select a target'],
  ['move', 'Move mode: Front 3 selected; choose a destination slot'],
  ['delete', 'Delete latch enabled'],
] as const;

/**
 * The programmed count is shown three times: with 9, with 0 for the state in which nothing is
 * held, and with 6 in blind. The first status line has no mode around it and carries an output
 * text; the four after it differ by their mode and message.
 */
export function Readouts() {
  return (
    <Sheet
      title="Readouts and status line"
      text="The line below the readouts is the one place where the desk speaks: no toasts. While a mode is on, the line is its tape."
    >
      <Line>
        <OutputReadout state="live" />
        <OutputReadout state="error" />
        <OutputReadout state="off" />
        <OutputReadout state="blackout" />
        <OutputReadout state="frozen" />
        <CountReadout of="selected" count={6} />
        <CountReadout of="programmed" count={9} />
        <CountReadout of="programmed" count={0} />
        <CountReadout of="programmed" count={6} blind />
      </Line>
      <div className="tapes">
        <StatusLine output="Output sent 7/7 route packets">Recalled Lavender</StatusLine>
        {modes.map(([mode, text]) => (
          <div key={mode} data-mode={mode}>
            <StatusLine>{text}</StatusLine>
          </div>
        ))}
      </div>
      <Line>
        <Badge tone="live">Running</Badge>
        <Badge tone="selected">6 selected</Badge>
        <Badge tone="programmed">9 programmed</Badge>
        <Badge tone="warning" icon={TriangleAlert}>
          2 address conflicts
        </Badge>
        <Badge tone="error" icon={OctagonX}>
          Device offline
        </Badge>
        <Badge tone="off">Off</Badge>
      </Line>
    </Sheet>
  );
}

/**
 * The new cue list key is passed as a child of the empty place, so the next step stands inside it.
 * It has no handler here.
 */
export function EmptyPlaces() {
  return (
    <Sheet title="Empty place and progress" text="An empty place names the next step. Long work shows how far it is.">
      <EmptyState
        icon={ListTree}
        title="No cue lists"
        body="Create a cue list, then record the current programmer as ordered steps."
      >
        <Key>New Cue List</Key>
      </EmptyState>
      <Progress label="Download progress" value={64} />
      <Notice tone="warning">3 fixture personalities are unavailable on this computer.</Notice>
      <Notice tone="error">Universe 2 has no room for 8 fixtures from address 509.</Notice>
    </Sheet>
  );
}

/**
 * The channels step through the states one by one: 101 is not patched, 102 to 105 are, 103 is also
 * programmed and 105 also selected. The values include 0 and 255, the two ends of a DMX channel,
 * so that an empty and a full one can be seen beside those between.
 */
export function PanelPieces() {
  return (
    <Sheet
      title="Panel, workspace header and DMX channels"
      text="A channel fills with its value; a warm corner says that the programmer drives it."
    >
      <WorkspaceHeader
        title="Patch"
        subtitle="Fixtures and their addresses."
        actions={<Key look="primary">Patch Fixtures</Key>}
      />
      <div className="panel-place">
        <Panel
          icon={Palette}
          title="Colour Palettes"
          actions={
            <>
              <Key look="quiet" latched={false}>
                Spread
              </Key>
              <IconKey look="quiet" icon={Settings} label="Palette grid settings" />
            </>
          }
        >
          <div className="channels">
            <DmxChannel address={101} value={0} />
            <DmxChannel address={102} value={64} patched />
            <DmxChannel address={103} value={180} patched programmed />
            <DmxChannel address={104} value={255} patched />
            <DmxChannel address={105} value={128} patched selected />
          </div>
        </Panel>
      </div>
    </Sheet>
  );
}
