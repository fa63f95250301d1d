import { counted } from '../../../domain/core/text';
import type { Personality } from '../../../domain/records/fixture-types';
import { Cell, ItemEditorDialog, Row, Table } from '../../shared';
import { describeDmxChannels, hasFineChannels } from './dmx-details';
import { FixtureThumbnail } from './FixtureThumbnail';
import { sourceOf } from './library/library-rows';

/** What each channel of a fixture type does. */
export function DmxDetails({ personality, onClose }: { personality: Personality; onClose(): void }) {
  const { manufacturer, model, mode, footprint, attributes } = personality;
  return (
    <ItemEditorDialog
      title="Fixture DMX Details"
      subtitle={`${manufacturer} ${model} - ${mode}`}
      className="dmx-details"
      hideSubmit
      onClose={onClose}
      onSubmit={(event) => event.preventDefault()}
    >
      <header className="type-header">
        <FixtureThumbnail personality={personality} />
        <div>
          <b>{`${manufacturer} ${model}`}</b>
          <p className="caption">{mode}</p>
        </div>
        <dl>
          <Fact name="Footprint">{counted(footprint, 'channel')}</Fact>
          <Fact name="Source">{sourceOf(personality)}</Fact>
          <Fact name="Resolution">{hasFineChannels(attributes) ? '8/16+ bit' : '8 bit'}</Fact>
        </dl>
      </header>
      <div className="table-region goes-on">
        <Table
          label="DMX channels"
          columns={[
            { heading: 'Channel' },
            { heading: 'Attribute' },
            { heading: 'Group' },
            { heading: 'Resolution' },
            { heading: 'Default DMX', figure: true },
            { heading: 'Home DMX', figure: true },
            { heading: 'Locate DMX', figure: true },
            { heading: 'DMX values / functions' },
          ]}
        >
          {describeDmxChannels(attributes).map((detail) => (
            <Row key={detail.key}>
              <Cell>
                <b>{detail.channels}</b>
              </Cell>
              <Cell>{detail.name}</Cell>
              <Cell>{detail.group}</Cell>
              <Cell>{detail.resolution}</Cell>
              <Cell figure>{detail.defaultValue}</Cell>
              <Cell figure>{detail.homeValue}</Cell>
              <Cell figure>{detail.locateValue}</Cell>
              <Cell className="dmx-functions">
                {detail.functions.map(({ label, range, parts }) => (
                  <div key={`${label} ${range}`}>
                    <b>{label}</b> <span>{range}</span>
                    {parts && <p className="caption">{parts}</p>}
                  </div>
                ))}
              </Cell>
            </Row>
          ))}
        </Table>
      </div>
    </ItemEditorDialog>
  );
}

function Fact({ name, children }: { name: string; children: string }) {
  return (
    <div>
      <dt>{name}</dt>
      <dd>{children}</dd>
    </div>
  );
}
