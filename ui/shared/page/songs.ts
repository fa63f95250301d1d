/** Samples a second: enough for the wave and the beats, and a quarter of the memory. */
const SONG_RATE = 12_000;

const NO_ANSWER_MS = 20_000;

/** How long a song is, in seconds; nothing for what the browser can't play. */
export function measureSong(address: string): Promise<number | undefined> {
  const audio = new Audio();
  return new Promise<number | undefined>((resolve) => {
    const finish = () => resolve(Number.isFinite(audio.duration) && audio.duration > 0 ? audio.duration : undefined);
    audio.addEventListener('loadedmetadata', finish);
    audio.addEventListener('error', finish);
    setTimeout(finish, NO_ANSWER_MS);
    audio.preload = 'metadata';
    audio.src = address;
  }).finally(() => {
    audio.removeAttribute('src');
    audio.load();
  });
}

/** Takes a song in and answers with the address of the copy. */
export async function fetchSong(address: string): Promise<string> {
  const reply = await fetch(address);
  if (!reply.ok) throw new Error('The song could not be read');
  return URL.createObjectURL(await reply.blob());
}

interface DecodedSong {
  channels: Float32Array<ArrayBuffer>[];
  sampleRate: number;
}

export async function decodeSong(address: string): Promise<DecodedSong> {
  const file = await (await fetch(address)).arrayBuffer();
  const song = await new OfflineAudioContext(1, 1, SONG_RATE).decodeAudioData(file);
  const channels = Array.from({ length: song.numberOfChannels }, (_, index) => {
    const samples = new Float32Array(song.length);
    song.copyFromChannel(samples, index);
    return samples;
  });
  return { channels, sampleRate: song.sampleRate };
}
