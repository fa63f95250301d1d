import { Mic } from 'lucide-react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { isSpeechSupported, speech } from '../../commands/words/speech';
import { Key } from '../../shared';

interface SpeakKeyProps {
  /** What is spoken with it. */
  title: string;
  /** While it is listening. */
  stop?: string;
  disabled?: boolean;
  onPress(): void;
}

/** Begins to listen, and ends it. */
export function SpeakKey({ title, stop = 'Stop', disabled, onPress }: SpeakKeyProps) {
  const app = useApp();
  const listening = useSlice(speech(app), (state) => state.listening);
  const supported = useSlice(app.window, () => isSpeechSupported(app));
  const label = listening ? 'Stop speech input' : title;
  return (
    <Key
      icon={Mic}
      latched={listening}
      disabled={!supported || disabled}
      title={supported ? label : 'Speech input is unavailable'}
      onClick={onPress}
    >
      {listening ? stop : 'Speak'}
    </Key>
  );
}
