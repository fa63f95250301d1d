import { joinBytes } from '../domain/core/bytes';
import { messageOf } from '../domain/core/text';
import {
  type HostRequest,
  ShowCopy,
  type ShowWriterReply,
  type ShowWriterRequest,
  withShow,
} from '../domain/show-file/written-show';

const copy = new ShowCopy();
const reply = (answer: ShowWriterReply, transfer: Transferable[] = []) => postMessage(answer, { transfer });

/** The worker's own way to the host: a large show never passes through the page. */
let host: MessagePort | undefined;

/** Of what the page writes itself, by the id of the request that comes last. */
const pieces = new Map<number, Uint8Array<ArrayBuffer>[]>();

function send(id: number, request: HostRequest, bytes: Uint8Array<ArrayBuffer>): void {
  if (!host) throw new Error('There is no connection to the host');
  host.postMessage({ id, channel: request.channel, args: withShow(request.args, bytes) }, [bytes.buffer]);
}

addEventListener('message', ({ data, ports }: MessageEvent<ShowWriterRequest | { type: 'connect' }>) => {
  if (data.type === 'connect') {
    host = ports[0];
    if (host) host.onmessage = ({ data: answer }: MessageEvent<ShowWriterReply>) => reply(answer);
    return;
  }
  if (data.type === 'change') {
    copy.change(data.json);
    return;
  }
  if (data.type === 'piece') {
    pieces.set(data.id, [...(pieces.get(data.id) ?? []), data.bytes]);
    return;
  }
  const { id } = data;
  try {
    if (data.type === 'send') {
      const written = pieces.get(id) ?? [];
      pieces.delete(id);
      send(id, data.request, written.length === 1 && written[0] ? written[0] : joinBytes(written));
      return;
    }
    const { counts } = data;
    if (data.type === 'unused-cues') {
      reply({ id, result: copy.unusedCues(counts) });
      return;
    }
    const { form, request } = data;
    const bytes = copy.write(form, counts);
    if (request) send(id, request, bytes);
    else reply({ id, result: bytes }, [bytes.buffer]);
  } catch (error) {
    reply({ id, error: messageOf(error) });
  }
});
