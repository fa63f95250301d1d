import { MessageSquareText } from 'lucide-react';
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { phraseExamples } from '../../../domain/words/lighting-phrase';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { runTypedCommand } from '../../commands/words/run';
import { isSpeechSupported, speech, toggleSpeechInput } from '../../commands/words/speech';
import { classes, IconKey, Key, PopoverKey } from '../../shared';
import { SpeakKey } from '../../workspaces/macros/SpeakKey';
import './words.css';

/** Opens a line in which one says what should happen. */
export function WordsKey() {
  const app = useApp();
  const listening = useSlice(speech(app), (state) => state.listening);
  return (
    <PopoverKey
      label="Command line"
      minWidth={440}
      inLine="left"
      className="command-line"
      trigger={(key) => (
        <IconKey
          {...key}
          icon={MessageSquareText}
          label="Type or speak a command"
          className={classes('words-key', listening && 'active')}
        />
      )}
    >
      {(close) => <CommandLine onClose={close} />}
    </PopoverKey>
  );
}

function CommandLine({ onClose }: { onClose(): void }) {
  const app = useApp();
  const line = useRef<HTMLInputElement>(null);
  const [wasUsed, setUsed] = useState(false);
  const [examples] = useState(() => phraseExamples(app.show.getState().show));
  const canSpeak = useSlice(app.window, () => isSpeechSupported(app));
  const answer = useSlice(app.status.store, ({ text }) => text);
  // What it asks must not lie under the line.
  const isAsked = useSlice(app.dialogs, ({ recordConflict, question }) => Boolean(recordConflict ?? question));
  useEffect(() => void (isAsked && onClose()), [isAsked, onClose]);
  const run = (event: FormEvent) => {
    event.preventDefault();
    const text = line.current?.value ?? '';
    if (text.trim() === '') return;
    setUsed(true);
    // Some commands say nothing, and what was said before is not their answer.
    app.status.say('');
    runTypedCommand(app, text);
    // The next command takes its place; one that was not understood can be put right.
    line.current?.select();
  };
  return (
    <form onSubmit={run}>
      <input
        ref={line}
        className="input"
        aria-label="Command"
        placeholder={examples[0] ?? '1 thru 4'}
        autoComplete="off"
        spellCheck={false}
        // biome-ignore lint/a11y/noAutofocus: it was opened to type in it
        autoFocus
      />
      <Key type="submit" look="primary">
        Run
      </Key>
      {canSpeak && (
        <SpeakKey
          title="Speak a command"
          onPress={() => {
            setUsed(true);
            toggleSpeechInput(app);
          }}
        />
      )}
      <p role="status">{wasUsed && answer}</p>
      <p className="caption">
        {[...examples, '1 thru 4 - 2', 'at 50', 'at +10', 'record cue 5 cuelist 1', 'goto cue 5', 'clear'].join(' · ')}
      </p>
    </form>
  );
}
