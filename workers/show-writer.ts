import { isRecord } from '../domain/core/maps';
import { messageOf } from '../domain/core/text';
import { joinPieces, PIECES_MISSING, PieceSender } from '../domain/show/show-pieces';
import { ShowCopy, type ShowWriterReply, type ShowWriterRequest, withShow } from '../domain/show/written-show';

const copy = new ShowCopy();
const reply = (answer: ShowWriterReply, transfer: Transferable[] = []) => postMessage(answer, { transfer });

/** The worker's own way to the host: a large show never passes through the page. */
let host: MessagePort | undefined;
const sender = new PieceSender();
/** Sends a show whole that the host could not put together. */
const repeats = new Map<number, () => void>();

function receive(answer: ShowWriterReply): void {
  const repeat = repeats.get(answer.id);
  repeats.delete(answer.id);
  const isMissing = 'result' in answer && isRecord(answer.result) && answer.result.error === PIECES_MISSING;
  if (isMissing && repeat) {
    sender.forget();
    repeat();
  } else {
    reply(answer);
  }
}

addEventListener('message', ({ data, ports }: MessageEvent<ShowWriterRequest | { type: 'connect' }>) => {
  if (data.type === 'connect') {
    host = ports[0];
    if (host) host.onmessage = ({ data: answer }: MessageEvent<ShowWriterReply>) => receive(answer);
    return;
  }
  if (data.type === 'change') {
    copy.change(data.json);
    return;
  }
  const { id, time, counts } = data;
  try {
    if (data.type === 'unused-cues') {
      reply({ id, result: copy.unusedCues(counts) });
      return;
    }
    const { form, request } = data;
    const pieces = copy.write(form, counts);
    if (!request) {
      const bytes = joinPieces(pieces);
      reply({ id, result: bytes }, [bytes.buffer]);
      return;
    }
    const send = () => {
      const bytes = form.whole ? joinPieces(pieces) : sender.pack(pieces, time);
      host?.postMessage({ id, channel: request.channel, args: withShow(request.args, bytes) }, [bytes.buffer]);
    };
    if (!host) throw new Error('There is no connection to the host');
    repeats.set(id, send);
    send();
  } catch (error) {
    reply({ id, error: messageOf(error) });
  }
});
