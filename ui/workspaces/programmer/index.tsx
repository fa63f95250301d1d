/*
 * Shows the attribute editor: tabs for the banks, and below the highlight keys the controls of the
 * active bank. useAttributes supplies what the edited fixtures offer; the workspace then divides
 * it among the colour picker, the framing control and plain rows, so that no attribute is drawn by
 * a special control and a row at once. The active bank lives in the programmer's state, not in the
 * component. A press anywhere in the control list first holds the edited fixtures, so a drag keeps
 * its targets.
 */
import { SlidersVertical } from 'lucide-react';
import { attributeFamilyLabels, isColourMixKey } from '../../../domain/fixtures/attributes';
import { isFramingBladeAttribute } from '../../../domain/programmer/attribute-banks';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { Fixture } from '../../../domain/records/patch';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { stepHighlight, toggleHighlight } from '../../commands/programmer/highlight';
import { useLacksColour } from '../../commands/programmer/live-light';
import { overlapDirectionLabels } from '../../fields/OverlapDirectionSelect';
import { control, EmptyState, Key, Tabs } from '../../shared';
import { attributeFamilyIcons } from '../../shared/tables/attributes';
import type { WorkspaceParts, WorkspaceProps } from '../workspace';
import { AttributeControl } from './AttributeControl';
import { ColourControls, mixesColour } from './ColourControls';
import { EditorActions } from './EditorActions';
import { FramingControls } from './FramingControls';
import { LiveValues } from './LiveValues';
import './programmer.css';
import { SegmentSelector } from './SegmentSelector';
import { useAttributes, useHeldFixtures } from './use-editor';
import { useFan } from './use-fan';

/**
 * The same EditorActions serve as header keys in a panel and as keys beside Highlight elsewhere,
 * which is why HighlightTools is told whether to draw them.
 */
export const workspace: WorkspaceParts = { component: AttributeEditorWorkspace, panelActions: EditorActions };

/** Sets what the selected fixtures do, one bank of attributes at a time. */
function AttributeEditorWorkspace({ panel }: WorkspaceProps) {
  const app = useApp();
  const { fixtures, bank, banks, controls, choices, programmed, sharing, animations } = useAttributes();
  // One fan serves both the Fan key and all rows. It is created here, outside the list keyed by
  // bank, because that list is mounted anew on each change of bank and would lose the fan's state.
  const fan = useFan();
  // Attached in the capture phase, so the fixtures are held before a control below handles the
  // same press.
  const hold = useHeldFixtures();
  // Without a picker, the colour mixing attributes stay in the list as ordinary rows.
  const hasPicker = bank === 'colour' && mixesColour(controls);
  const blades = bank === 'beam' ? controls.filter(isFramingBladeAttribute) : [];
  // What the special controls do not cover. The blades can be compared by identity because they
  // were filtered from the same array.
  const rows = controls.filter(
    (attribute) => !(hasPicker && isColourMixKey(attribute.key)) && !blades.includes(attribute),
  );

  return (
    <div className="attribute-editor">
      <Tabs
        vertical
        className="banks"
        label="Attribute banks"
        tabs={banks.map(({ id, isEmpty, isProgrammed }) => {
          const label = attributeFamilyLabels[id];
          const title = `${label} attributes`;
          // The title gives the most basic reason first: no fixture selected, then nothing in this
          // bank, and only then the plain name.
          const why = `No ${label} attributes on the selected fixtures`;
          return {
            id,
            label,
            icon: attributeFamilyIcons[id],
            empty: isEmpty,
            programmed: isProgrammed,
            title: fixtures.length === 0 ? 'Select a fixture to see available attributes' : isEmpty ? why : title,
            ...control(`${label} attribute bank`, 'attribute-bank:<bank>', { bank: id }),
          };
        })}
        active={bank}
        onSelect={(activeBank) => app.programmer.setState({ activeBank })}
      />
      {/* Each bank begins at its top. */}
      <div key={bank} className="control-list" onPointerDownCapture={hold}>
        <HighlightTools
          fan={bank === 'position' ? fan : undefined}
          canFan={fixtures.length > 1 && controls.length > 0}
          hasActions={!panel}
        />
        <SegmentSelector />
        {fixtures.length === 0 && (
          <EmptyState
            icon={SlidersVertical}
            title="No selected fixtures"
            body="Select fixtures from the Fixtures workspace or command line first."
          />
        )}
        {fixtures.length > 0 && controls.length === 0 && (
          <EmptyState
            icon={attributeFamilyIcons[bank]}
            title="No attributes in this bank"
            body="The selected fixtures do not expose controls in this attribute bank."
          />
        )}
        {hasPicker && <ColourControls attributes={controls} programmed={programmed} />}
        {rows.map((attribute) => (
          <AttributeControl
            key={attribute.key}
            attribute={attribute}
            functions={choices.get(attribute.key)}
            programmed={programmed.has(attribute.key)}
            sharesChannel={sharing.has(attribute.key)}
            animations={animations}
            fan={fan}
          />
        ))}
        <ColourHint fixtures={fixtures} />
        {blades.length > 0 && <FramingControls attributes={blades} programmed={programmed} />}
        <LiveValues />
      </div>
    </div>
  );
}

/** Below the controls, so that none of them moves while a hand is on it. */
function ColourHint({ fixtures }: { fixtures: readonly Fixture[] }) {
  // The hook sits in a small component of its own, so a change in what it reads renders this line
  // again and not the whole editor.
  const lacksColour = useLacksColour(fixtures);
  return lacksColour && <p className="caption">No colour yet. Choose one, or press Locate.</p>;
}

/**
 * The most fixture numbers listed before the rest is summed up: of 20 selected, 18 are shown,
 * followed by "+2".
 */
const SHOWN = 18;

interface HighlightToolsProps {
  /** In the position bank. */
  fan: ReturnType<typeof useFan> | undefined;
  /**
   * Counts only for switching the fan on. An active fan can be ended even when this is false.
   */
  canFan: boolean;
  /** A panel has them in its header. */
  hasActions: boolean;
}

/**
 * Prev and Next work only while a highlight is on. The Highlight key needs a selection to switch
 * on, but none to switch off, so a highlight cannot get stuck when the selection becomes empty.
 */
function HighlightTools({ fan, canFan, hasActions }: HighlightToolsProps) {
  const app = useApp();
  // The whole selection, not the edited fixtures: the count and the numbers have to stay complete
  // while a single fixture is highlighted.
  const selected = useSlice(app.show, ({ show }) => selectedFixturesInOrder(show));
  const highlighted = useSlice(app.programmer, (state) => state.highlightedFixtureId);
  // With a highlight on the third of eight fixtures, the heading reads "3 of 8 Selected". Without
  // one it reads "8 Selected".
  const isOn = highlighted !== null;
  // Zero or negative when all numbers fit, and then no remainder is drawn.
  const rest = selected.length - SHOWN;
  // What the hand does goes to the highlighted fixture alone.
  const place = isOn ? `${selected.findIndex(({ id }) => id === highlighted) + 1} of ` : '';
  return (
    <div className="highlight-tools">
      <p>
        <b>{`${place}${selected.length} Selected`}</b>
        <span className="caption">
          {selected.slice(0, SHOWN).map(({ id, fixtureNumber }) => (
            <span key={id} className={isOn ? (id === highlighted ? 'focus' : 'highlight-group') : undefined}>
              {fixtureNumber}
            </span>
          ))}
          {rest > 0 && <span>{`+${rest}`}</span>}
        </span>
      </p>
      <Key
        disabled={!isOn}
        {...control('Previous highlighted fixture', 'attribute:highlight:<direction>', { direction: 'previous' })}
        onClick={() => stepHighlight(app, -1)}
      >
        Prev
      </Key>
      <Key
        disabled={!isOn}
        {...control('Next highlighted fixture', 'attribute:highlight:<direction>', { direction: 'next' })}
        onClick={() => stepHighlight(app, 1)}
      >
        Next
      </Key>
      <Key
        latched={isOn}
        disabled={!isOn && selected.length === 0}
        data-midi-kind="toggle"
        {...control('Highlight', 'attribute:highlight:toggle')}
        onClick={() => toggleHighlight(app)}
      >
        Highlight
      </Key>
      {fan && (
        <Key
          latched={fan.isActive}
          disabled={!fan.isActive && !canFan}
          title={
            fan.isActive || canFan
              ? `Fan pan and tilt from their starting values using the global ${overlapDirectionLabels[fan.direction]} direction`
              : 'Select at least two fixtures with pan or tilt to use Fan'
          }
          {...control('Position fan', 'attribute:position:fan')}
          onClick={fan.toggle}
        >
          Fan
        </Key>
      )}
      {hasActions && (
        <div className="editor-actions">
          <EditorActions />
        </div>
      )}
    </div>
  );
}
