type SpeechRecognitionClass = new () => EventTarget & { start(): void; stop(): void };

/** What the page offers for hearing spoken words, if anything. */
export function speechRecognitionClass(): SpeechRecognitionClass | undefined {
  const page = window as {
    SpeechRecognition?: SpeechRecognitionClass;
    webkitSpeechRecognition?: SpeechRecognitionClass;
  };
  return page.SpeechRecognition ?? page.webkitSpeechRecognition;
}
