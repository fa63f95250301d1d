import { Plus, Trash2, X } from 'lucide-react';
import { useState } from 'react';
import { colourTrack } from '../../../domain/effects/keyframes';
import { rotatingAttributes } from '../../../domain/effects/shaping';
import { addKeyframe } from '../../../domain/effects/timeline';
import type {
  CustomEffect,
  CustomEffectTrack,
  DistributionScope,
  EffectKeyframe,
} from '../../../domain/records/effects';
import { ColourField, NumberDial, NumberField } from '../../fields';
import { Cell, type Column, Dial, IconKey, Key, Row, Select, Table } from '../../shared';
import { effectAttributeLabel, effectAttributeOptions, keyframeCurveOptions } from '../../shared/tables/effects';
import { KeyframeTimeline } from './KeyframeTimeline';
import { effectDirectionOptions, scopeOptions } from './options';

/** A track may leave the choice to the effect. */
const trackScopeOptions: readonly { value: DistributionScope | ''; label: string }[] = [
  { value: '', label: 'Effect default' },
  ...scopeOptions,
];

interface TrackEditorProps {
  track: CustomEffectTrack;
  timeline: Pick<CustomEffect, 'duration' | 'durationUnit'>;
  onChange(fields: Partial<CustomEffectTrack>): void;
  /** Absent for the only track. */
  onDelete?(): void;
}

/** One attribute of a custom effect: how it spreads, its curve, and its keyframes as figures. */
export function TrackEditor({ track, timeline, onChange, onDelete }: TrackEditorProps) {
  const { attribute, keyframes } = track;
  const [held, setHeld] = useState<string>();
  const changeKeyframe = (id: string, fields: Partial<EffectKeyframe>) =>
    onChange({ keyframes: keyframes.map((keyframe) => (keyframe.id === id ? { ...keyframe, ...fields } : keyframe)) });
  return (
    <article className="effect-track" aria-label={effectAttributeLabel(attribute)}>
      <div className="track-head">
        <Dial label="Attribute">
          <Select
            value={attribute}
            options={attributeOptions(attribute)}
            onChange={(next) => onChange({ attribute: next })}
          />
        </Dial>
        <Dial label="Run across">
          <Select
            value={track.distributionScope ?? ''}
            options={trackScopeOptions}
            onChange={(scope) => onChange({ distributionScope: scope || undefined })}
          />
        </Dial>
        <Dial label="Track direction">
          <Select
            value={track.direction}
            options={effectDirectionOptions}
            onChange={(direction) => onChange({ direction })}
          />
        </Dial>
        <NumberDial
          label="Phase deg"
          min={-720}
          max={720}
          step={15}
          value={track.phase}
          onCommit={(phase) => onChange({ phase })}
        />
        <NumberDial
          label="Spread deg"
          min={0}
          max={1440}
          step={15}
          value={track.spread}
          onCommit={(spread) => onChange({ spread })}
        />
        <IconKey icon={Trash2} look="quiet" label="Delete track" disabled={!onDelete} onClick={onDelete} />
      </div>
      <KeyframeTimeline track={track} {...timeline} onHold={setHeld} onCommit={changeKeyframe} />
      <div className="keyframes">
        <Table label={`${effectAttributeLabel(attribute)} keyframes`} columns={columnsOf(attribute)}>
          {keyframes.map((keyframe) => (
            <KeyframeRow
              key={keyframe.id}
              keyframe={keyframe}
              attribute={attribute}
              isHeld={keyframe.id === held}
              onChange={(fields) => changeKeyframe(keyframe.id, fields)}
              onRemove={
                keyframes.length > 2
                  ? () => onChange({ keyframes: keyframes.filter(({ id }) => id !== keyframe.id) })
                  : undefined
              }
            />
          ))}
        </Table>
        <Key look="quiet" icon={Plus} onClick={() => onChange({ keyframes: addKeyframe(keyframes) })}>
          Add Keyframe
        </Key>
      </div>
    </article>
  );
}

/** Shows may drive attributes that this list does not offer. */
function attributeOptions(attribute: string) {
  const isKnown = effectAttributeOptions.some(({ value }) => value === attribute);
  return isKnown ? effectAttributeOptions : [...effectAttributeOptions, { value: attribute, label: attribute }];
}

const columnsOf = (attribute: string): Column[] => [
  { heading: 'Position %', figure: true, width: 92 },
  { heading: 'Value', figure: attribute !== colourTrack, width: 118 },
  { heading: 'Curve to next' },
  { heading: '', width: 40 },
];

interface KeyframeRowProps {
  keyframe: EffectKeyframe;
  attribute: string;
  isHeld: boolean;
  onChange(fields: Partial<EffectKeyframe>): void;
  /** Absent for the last two. */
  onRemove?(): void;
}

function KeyframeRow({ keyframe, attribute, isHeld, onChange, onRemove }: KeyframeRowProps) {
  const { position, value, curve } = keyframe;
  const name = `${effectAttributeLabel(attribute)} keyframe`;
  return (
    <Row className={isHeld ? 'held' : undefined}>
      <Cell figure>
        <NumberField
          aria-label={`${name} position percent`}
          min={0}
          max={100}
          step={0.1}
          value={Math.round(position * 1000) / 10}
          onCommit={(percent) => onChange({ position: percent / 100 })}
        />
      </Cell>
      <Cell figure={attribute !== colourTrack}>
        {attribute === colourTrack ? (
          <ColourField
            title={`${name} value`}
            value={typeof value === 'string' ? value : '#000000'}
            onCommit={(colour) => onChange({ value: colour })}
          />
        ) : (
          <NumberField
            aria-label={`${name} value`}
            min={rotatingAttributes.has(attribute) ? -1 : 0}
            max={1}
            step={0.01}
            value={Number(value)}
            onCommit={(next) => onChange({ value: next })}
          />
        )}
      </Cell>
      <Cell>
        <Select
          aria-label="Curve to next keyframe"
          value={curve}
          options={keyframeCurveOptions}
          onChange={(next) => onChange({ curve: next })}
        />
      </Cell>
      <Cell>
        <IconKey icon={X} look="quiet" label="Remove keyframe" disabled={!onRemove} onClick={onRemove} />
      </Cell>
    </Row>
  );
}
