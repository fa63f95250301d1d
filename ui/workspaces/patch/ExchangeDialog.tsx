import { ArrowRight } from 'lucide-react';
import { type FormEvent, memo, useEffect, useMemo, useState } from 'react';
import { groupBy } from '../../../domain/core/maps';
import { counted } from '../../../domain/core/text';
import { exchangeReplacementIds } from '../../../domain/patch/exchange';
import { type ExchangeRequest, mostReplacements } from '../../../domain/patch/exchange-fixtures';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import { promisedMappings } from '../../../domain/patch/value-conversion';
import { attributeLabel } from '../../../domain/programmer/attribute-banks';
import type { Personality } from '../../../domain/records/fixture-types';
import { baseFixtureId, byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { readOtherModes } from '../../commands/fixture-types/other-modes';
import { savePersonalities } from '../../commands/fixture-types/save';
import { exchangeFixtures } from '../../commands/patch/fixtures';
import { Badge, Choice, Field, Icon, ItemEditorDialog, Select, type Tab } from '../../shared';
import { FixtureList, type TypedFixture, useFixtures } from './FixtureList';
import { FixtureThumbnail } from './FixtureThumbnail';
import { FormNumber } from './FormNumber';
import { ModePicker } from './ModePicker';

type ExchangeMode = ExchangeRequest['mode'];

const modes: readonly Tab<ExchangeMode>[] = [
  {
    id: 'temporary',
    label: (
      <>
        <b>Temporary exchange</b>
        <span>Keep a Put Back path to the previous fixture</span>
      </>
    ),
  },
  {
    id: 'permanent',
    label: (
      <>
        <b>Permanent replacement</b>
        <span>Commit the new fixture type to this show</span>
      </>
    ),
  },
];

/** In a message. */
const MOST_NUMBERS = 20;

interface ExchangeDialogProps {
  fixtureIds: readonly string[];
  onClose(): void;
}

/** Another lamp in the place of the one that died or never came, with all that was programmed for it. */
export function ExchangeDialog({ fixtureIds, onClose }: ExchangeDialogProps) {
  const app = useApp();
  const patched = useSlice(app.show, ({ show }) => show.fixtures);
  const groups = useSlice(app.show, ({ show }) => show.groups);
  const exchanges = useSlice(app.show, ({ show }) => show.fixtureExchanges);
  const library = useSlice(app.show, ({ fixtureLibrary }) => fixtureLibrary);
  const [mode, setMode] = useState<ExchangeMode>('temporary');
  const [groupId, setGroupId] = useState('');
  const [targetIds, setTargetIds] = useState(fixtureIds);
  const [typeId, setTypeId] = useState(() => byId(patched).get(fixtureIds[0] ?? '')?.personalityId ?? '');
  const [count, setCount] = useState(fixtureIds.length);
  const [isBrowsing, setBrowsing] = useState(false);
  const [problem, setProblem] = useState('');
  const targets = useFixtures(targetIds);
  const replacement = byId(library).get(typeId);
  const exchanged = useMemo(() => new Set(exchanges.flatMap(exchangeReplacementIds)), [exchanges]);
  const away = targets.flatMap(({ fixture }) => (exchanged.has(fixture.id) ? [fixture.fixtureNumber] : []));
  const isBlocked = mode === 'temporary' && away.length > 0;
  const [first] = targets;

  /** A group may name cells; whoever exchanges one means its fixture. */
  const membersOf = (id: string) =>
    [...new Set(byId(groups).get(id)?.fixtureIds.map(baseFixtureId))].filter((member) => byId(patched).has(member));
  const chooseGroup = (id: string) => {
    const ids = id ? membersOf(id) : fixtureIds;
    setGroupId(id);
    setTargetIds(ids);
    setCount(ids.length);
    setProblem('');
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (isBlocked) return;
    if (exchangeFixtures(app, targetIds, { personalityId: typeId, mode, count })) onClose();
    else setProblem(replacement ? app.status.store.getState().text : 'Choose a replacement fixture type first.');
  };
  if (!first) return null;
  const unlisted = away.length - MOST_NUMBERS;
  const numbers = `${away.slice(0, MOST_NUMBERS).join(', ')}${unlisted > 0 ? ` and ${unlisted} more` : ''}`;
  const error = isBlocked
    ? `${away.length === 1 ? 'Fixture' : 'Fixtures'} ${numbers} already have a temporary exchange. Put them back before exchanging them again.`
    : problem;
  return (
    <>
      <ItemEditorDialog
        title={
          targets.length > 1 ? `Exchange ${targets.length} Fixtures` : `Exchange Fixture ${first.fixture.fixtureNumber}`
        }
        subtitle="Transfer show programming to another fixture type using the closest compatible attributes"
        className="exchange-dialog"
        submitLabel={mode === 'temporary' ? 'Exchange Temporarily' : 'Replace Permanently'}
        onClose={onClose}
        onSubmit={submit}
      >
        <Choice<ExchangeMode>
          label="Exchange type"
          className="exchange-modes"
          tabs={modes}
          active={mode}
          onSelect={setMode}
        />
        {error && (
          <p className="editor-error" role="alert">
            {error}
          </p>
        )}
        <div className="exchange-request">
          <Field label="Target group">
            <Select
              value={groupId}
              options={[
                { value: '', label: `Current fixture selection (${fixtureIds.length})` },
                ...groups.map((group) => ({
                  value: group.id,
                  label: `${group.number} ${group.name} (${group.fixtureIds.length})`,
                  disabled: membersOf(group.id).length === 0,
                })),
              ]}
              onChange={chooseGroup}
            />
          </Field>
          <Field label="Replacement fixture type">
            <button type="button" className="input replacement-type" onClick={() => setBrowsing(true)}>
              {replacement && <FixtureThumbnail personality={replacement} />}
              <b>
                {replacement
                  ? `${replacement.manufacturer} ${replacement.model} — ${replacement.mode}`
                  : 'Choose a fixture mode'}
              </b>
              <span>{replacement ? counted(replacement.footprint, 'channel') : 'Browse fixture library'}</span>
            </button>
          </Field>
          <FormNumber
            label="Replacement count"
            min={1}
            max={mostReplacements(targets.length)}
            value={count}
            onChange={setCount}
          />
        </div>
        <section className="mode-comparison" aria-label="Fixture mode comparison">
          <div>
            <h3>Current patched mode</h3>
            <FixtureList label="Current patched mode" fixtures={targets} withAddress />
          </div>
          <div>
            <h3>{`Replace with · ${counted(count, 'fixture')}`}</h3>
            {replacement ? (
              <ul className="fixture-list">
                <li>
                  <b>{`${replacement.manufacturer} ${replacement.model}`}</b>
                  <span>{replacement.mode}</span>
                  <span>{`${replacement.footprint} channel footprint`}</span>
                </li>
              </ul>
            ) : (
              <p className="caption">Select a replacement fixture type.</p>
            )}
          </div>
        </section>
        {replacement && <Transfer targets={targets} replacement={replacement} />}
      </ItemEditorDialog>
      {isBrowsing && (
        <ReplacementBrowser
          library={library}
          targets={targets}
          picked={replacement}
          onPick={(type) => {
            if (!byId(library).has(type.id) && !savePersonalities(app, [type])) return;
            setTypeId(type.id);
            setProblem('');
            setBrowsing(false);
            dropSecondPress();
          }}
          onClose={() => setBrowsing(false)}
        />
      )}
    </>
  );
}

/** The second press of a double click on a type would land on what was below the list, such as the key that exchanges. */
function dropSecondPress(): void {
  const drop = (event: MouseEvent) => {
    if (event.detail < 2) return;
    event.preventDefault();
    event.stopPropagation();
  };
  for (const type of ['mousedown', 'click'] as const) {
    window.addEventListener(type, drop, { capture: true, once: true });
  }
}

/** What becomes of each programmed attribute. Fixtures of one type share it: hundreds of them are read in one glance. */
const Transfer = memo(function Transfer(props: { targets: readonly TypedFixture[]; replacement: Personality }) {
  const { targets, replacement } = props;
  const reports = useMemo(() => {
    const after = [replacement];
    return [...groupBy(targets, ({ personality }) => personality)].map(([type, same]) => {
      const { mappings, unmappedSourceKeys } = promisedMappings(type, replacement);
      const before = [type];
      return {
        id: type.id,
        labels: same.map(({ fixture }) => fixtureDisplayLabel(fixture)).join(', '),
        mappings: mappings.map(({ sourceKey, targetKey, confidence }) => ({
          ...{ sourceKey, confidence },
          from: attributeLabel(before, sourceKey),
          to: attributeLabel(after, targetKey),
        })),
        unmapped: unmappedSourceKeys.map((key) => attributeLabel(before, key)),
      };
    });
  }, [targets, replacement]);
  return (
    <section className="programming-transfer goes-on" aria-label="Programming transfer">
      <h3>Programming transfer</h3>
      <p className="caption">Original values remain stored; mapped values are added for the replacement fixture.</p>
      <p>{`${replacement.manufacturer} ${replacement.model} - ${replacement.mode}`}</p>
      {reports.map(({ id, labels, mappings, unmapped }) => (
        <article key={id}>
          <header>
            <b title={labels}>{labels}</b>
            <span className="caption">{`${mappings.length} mapped · ${unmapped.length} retained only`}</span>
          </header>
          <p className="mappings">
            {mappings.map(({ sourceKey, from, to, confidence }) => (
              <Badge key={sourceKey} tone={confidence >= 85 ? 'plain' : 'warning'}>
                {from}
                <Icon of={ArrowRight} small />
                {to}
                <span>{`${confidence}%`}</span>
              </Badge>
            ))}
          </p>
          {unmapped.length > 0 && <p className="caption">{`Unmatched but retained: ${unmapped.join(', ')}`}</p>}
        </article>
      ))}
    </section>
  );
});

interface ReplacementBrowserProps {
  library: readonly Personality[];
  targets: readonly TypedFixture[];
  picked: Personality | undefined;
  onPick(personality: Personality): void;
  onClose(): void;
}

function ReplacementBrowser({ library, targets, picked, onPick, onClose }: ReplacementBrowserProps) {
  const app = useApp();
  const [types] = useState(() => [...new Set(targets.map(({ personality }) => personality))]);
  const [others, setOthers] = useState<readonly Personality[]>([]);
  // Most often it is the same lamp, set to another mode.
  useEffect(() => void readOtherModes(app, types).then(setOthers), [app, types]);
  const offered = useMemo(() => [...library, ...others], [library, others]);
  return (
    <ItemEditorDialog
      title="Choose Replacement Fixture"
      subtitle="Browse fixture modes and select the replacement for this exchange."
      className="patch-dialog replacement-browser"
      hideSubmit
      cancelLabel="Back to Exchange"
      onClose={onClose}
      onSubmit={(event) => event.preventDefault()}
    >
      <ModePicker library={offered} picked={picked} onPick={onPick} />
    </ItemEditorDialog>
  );
}
