import { Lightbulb, Spline } from 'lucide-react';
import { useState } from 'react';
import { effectDefinitionById } from '../../../domain/effects/library';
import type { EffectInstance, EffectParameters } from '../../../domain/records/effects';
import { useApp } from '../../app/context';
import {
  convertEffectToCustom,
  updateEffect,
  updateEffectParameters,
  updateEffectRun,
} from '../../commands/effects/edit';
import { TextField } from '../../fields';
import { classes, cssVariables, Key } from '../../shared';
import { customKeyframesArea } from '../../shared/tables/areas';
import { ColumnHandle, usePaneWidth } from '../ColumnHandle';
import { CustomEffectEditor } from './CustomEffectEditor';
import { CustomEffectTimingFields } from './CustomEffectTimingFields';
import { DarkHint } from './DarkHint';
import { EffectFixturesDialog } from './EffectFixturesDialog';
import { EffectParameterFields } from './EffectParameterFields';
import { EffectPreview } from './EffectPreview';
import { EffectRunFields } from './EffectRunFields';
import { EffectTempoFields } from './EffectTempoFields';
import './editor.css';

interface EffectEditorProps {
  effect: EffectInstance;
  /** Another effect was made from this one. */
  onChoose(effectId: string): void;
}

export function EffectEditor({ effect, onChoose }: EffectEditorProps) {
  const app = useApp();
  const [isChoosing, setChoosing] = useState(false);
  const [width, resize] = usePaneWidth('effectKeyframes', customKeyframesArea);
  const { id, name, parameters } = effect;
  const definition = effectDefinitionById(effect.definitionId);
  const isCustom = definition?.id === 'custom';
  const change = (fields: Partial<EffectInstance>) => updateEffect(app, id, fields);
  const changeRun = (fields: Partial<EffectInstance>) => updateEffectRun(app, id, fields);
  const changeParameters = (fields: Partial<EffectParameters>) => updateEffectParameters(app, id, fields);
  const convert = () => {
    const converted = convertEffectToCustom(app, id);
    if (converted) onChoose(converted);
  };
  const preview = definition && <EffectPreview effect={effect} definition={definition} />;
  return (
    <section
      className={classes('effect-editor', isCustom && 'custom')}
      aria-label={name}
      style={cssVariables({ keyframes: `${width}px` })}
    >
      <header>
        <TextField
          aria-label="Effect name"
          value={name}
          onCommit={(next) => change({ name: next.trim() || definition?.name || name })}
        />
        <Key icon={Lightbulb} aria-label="Select Fixture" title="Select Fixture" onClick={() => setChoosing(true)}>
          Select Fixture
        </Key>
        {definition?.controls.includes('speed') && <EffectTempoFields effect={effect} onChange={change} />}
      </header>
      {isCustom ? (
        <>
          <div className="effect-side">
            <CustomEffectTimingFields
              effect={effect}
              onEffectChange={changeRun}
              onParametersChange={changeParameters}
            />
            {preview}
            <DarkHint effect={effect} />
          </div>
          <ColumnHandle
            label="Resize custom effect keyframes column"
            {...customKeyframesArea}
            edge="left"
            width={width}
            onResize={resize}
          />
          <CustomEffectEditor parameters={parameters} onChange={changeParameters} timingControls={false} />
        </>
      ) : (
        <>
          <div className="effect-fields">
            <div className="dials">
              <EffectParameterFields
                parameters={parameters}
                controls={definition?.controls ?? []}
                onChange={changeParameters}
              />
            </div>
            <div className="dials">
              <EffectRunFields effect={effect} onChange={changeRun} />
            </div>
            <Key icon={Spline} onClick={convert}>
              Convert to Custom Effect
            </Key>
            <DarkHint effect={effect} />
          </div>
          {preview}
        </>
      )}
      {isChoosing && (
        <EffectFixturesDialog
          effect={effect}
          onClose={() => setChoosing(false)}
          onSave={(fixtureIds, fixtureOrderMode) => {
            change({ fixtureIds, fixtureOrderMode });
            setChoosing(false);
          }}
        />
      )}
    </section>
  );
}
