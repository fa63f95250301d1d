declare module 'music-tempo' {
  interface Parameters {
    /** Samples; the spectrum is taken over so many, a power of 2. */
    bufferSize: number;
    /** Samples from one spectrum to the next. */
    hopSize: number;
    /** Seconds from one spectrum to the next. */
    timeStep: number;
    minBeatInterval?: number;
    maxBeatInterval?: number;
  }
  /** Throws a text when there is no beat. */
  export default class MusicTempo {
    constructor(samples: Float32Array, parameters?: Parameters);
    /** Seconds. */
    beats: number[];
    beatInterval: number;
    /** How much begins in each step. */
    spectralFlux: number[];
  }
}
