import { Play, SquarePen } from 'lucide-react';
import { useEffect, useState } from 'react';
import { messageOf } from '../../../domain/core/text';
import type { Macro } from '../../../domain/records/macros';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { readMacroAiSettings } from '../../commands/macros/ai-settings';
import { generateMacroDraft } from '../../commands/macros/draft';
import { startMacro } from '../../commands/macros/edit';
import { speech, toggleSpeechInput } from '../../commands/words/speech';
import { Key } from '../../shared';
import { AiProvider } from './AiProvider';
import { RunDraftDialog } from './RunDraftDialog';
import { SpeakKey } from './SpeakKey';
import './ai-builder.css';

export interface MacroPrompt {
  text: string;
  /** The macro that the answer takes the place of. */
  macroId?: string;
}

interface AiBuilderProps {
  prompt: MacroPrompt;
  onPrompt(prompt: MacroPrompt): void;
  /** There is a macro to look at, or nothing more to do here. */
  onDone(): void;
  onRun(): void;
}

const placeholder =
  'Select fixtures 1 through 6, set alternating dimmer levels, wait half a second, then go cue list 1...';

/** Drafts macros from a description, with a service of the operator's choice. */
export function AiBuilder({ prompt, onPrompt, onDone, onRun }: AiBuilderProps) {
  const app = useApp();
  const config = useSlice(app.services, (state) => state.aiConfig);
  const isBusy = useSlice(app.services, (state) => state.aiBusy);
  const isListening = useSlice(speech(app), (state) => state.listening);
  const updated = useSlice(app.show, ({ show }) => show.macros.find(({ id }) => id === prompt.macroId));
  const [showsDetails, setDetails] = useState(false);
  const [drafted, setDrafted] = useState<Macro>();
  const [doing, setDoing] = useState<'draft' | 'run'>();
  useEffect(() => void readMacroAiSettings(app), [app]);

  const generate = async (what: 'draft' | 'run') => {
    setDoing(what);
    try {
      const macro = await generateMacroDraft(app, prompt.text, updated?.id);
      onPrompt({ text: '' });
      if (what === 'run') setDrafted(macro);
      else onDone();
    } catch (error) {
      app.status.say(`AI macro error: ${messageOf(error)}`);
    } finally {
      setDoing(undefined);
    }
  };
  const dictate = () => {
    const before = prompt.text.trimEnd();
    toggleSpeechInput(
      app,
      (words) => onPrompt({ ...prompt, text: `${before} ${words}`.trimStart() }),
      'macro description',
    );
  };
  const cannotSend = isBusy || isListening || prompt.text.trim() === '';
  const [draft, drafting] = updated ? ['Update macro', 'Updating…'] : ['Create draft', 'Generating…'];
  const [lucky, running] = updated
    ? ['Update and run', 'Updating and running…']
    : ["I'm feeling Lucky", 'Generating and running…'];
  const withDetails = config !== null && (showsDetails || !config.hasApiKey);

  return (
    <section className="macro-service" aria-label="AI Builder">
      <div className="main">
        <header className="macro-service-head">
          <h3>{updated ? `Update ${updated.name}` : 'AI macro builder'}</h3>
          {updated && (
            <Key
              look="quiet"
              disabled={isBusy}
              onClick={() => {
                onPrompt({ text: '' });
                onDone();
              }}
            >
              Cancel update
            </Key>
          )}
          {config?.hasApiKey && (
            <Key latched={showsDetails} onClick={() => setDetails(!showsDetails)}>
              {showsDetails ? 'Hide details' : 'Edit details'}
            </Key>
          )}
        </header>
        <p className="explained">
          {updated
            ? `Macro ${updated.number} will be replaced in place. Change the saved prompt, then update the macro with a new AI response. Its number and references will be preserved.`
            : 'AI creates a local macro using the current fixtures, groups, palettes, cue lists, playbacks and supported action catalogue. Create a draft to review it, or create and run it immediately.'}
        </p>
        <div className="field macro-prompt">
          <span className="macro-prompt-head">
            <label htmlFor="macro-prompt">Describe the macro</label>
            <SpeakKey title="Speak the macro description" stop="Stop dictation" disabled={isBusy} onPress={dictate} />
          </span>
          <textarea
            id="macro-prompt"
            className="input"
            rows={8}
            placeholder={placeholder}
            value={prompt.text}
            onChange={({ currentTarget }) => onPrompt({ ...prompt, text: currentTarget.value })}
          />
        </div>
        <div className="toolbar macro-service-ends">
          <Key look="primary" icon={SquarePen} disabled={cannotSend} onClick={() => generate('draft')}>
            {isListening ? 'Finish dictation first' : doing === 'draft' ? drafting : draft}
          </Key>
          <Key
            icon={Play}
            disabled={cannotSend}
            title={updated ? 'Update and immediately run this macro' : 'Create, save and immediately run this macro'}
            onClick={() => generate('run')}
          >
            {doing === 'run' ? running : lucky}
          </Key>
        </div>
      </div>
      {withDetails && <AiProvider config={config} onSaved={() => setDetails(false)} />}
      {drafted && (
        <RunDraftDialog
          macro={drafted}
          onClose={onDone}
          onRun={() => {
            onRun();
            startMacro(app, drafted.id);
          }}
        />
      )}
    </section>
  );
}
