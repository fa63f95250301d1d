/** What a page has for hearing spoken words, as far as the console uses it. */
export interface PageRecogniser extends EventTarget {
  lang: string;
  interimResults: boolean;
  maxAlternatives: number;
  start(): void;
  stop(): void;
  abort(): void;
}

export interface PageRecogniserResult extends Event {
  results: ArrayLike<ArrayLike<{ transcript: string }>>;
}

/** Nothing where the page has none. */
export function createPageRecogniser(): PageRecogniser | undefined {
  const page = window as {
    SpeechRecognition?: new () => PageRecogniser;
    webkitSpeechRecognition?: new () => PageRecogniser;
  };
  const Recogniser = page.SpeechRecognition ?? page.webkitSpeechRecognition;
  return Recogniser && new Recogniser();
}

/** Asks for the microphone, and lets go of it at once. */
export async function askForMicrophone(): Promise<void> {
  const sound = await navigator.mediaDevices.getUserMedia({ audio: true });
  for (const track of sound.getTracks()) track.stop();
}

/** The program with which the desktop listens exists for macOS alone. */
export const hasDesktopSpeech = () => /^Mac/.test(navigator.platform);
