import type { SendRoutedFrames } from '../../domain/output/frame-port';
import type { Clock } from '../clock';

/**
 * Longer than any period of the page. A frame passes several processes on its way here, and each may have to wait for a
 * processor while a window opens: the wire hears the last one meanwhile, and no receiver notices a gap.
 */
const REPEAT_AFTER = 50;

/**
 * Sends on what it is given, and repeats it for as long as nothing new comes: the lamps keep their look while a page that
 * crashed is starting again, and while the output is frozen.
 */
export function keepLastLook(sendFrames: SendRoutedFrames, clock: Clock): { send: SendRoutedFrames; end(): void } {
  let cancel = () => {};
  let isOver = false;

  const send: SendRoutedFrames = (frames, routes) => {
    cancel();
    if (!isOver) cancel = clock.after(REPEAT_AFTER, () => void send(frames, routes).catch(() => {}));
    return sendFrames(frames, routes);
  };
  return {
    send,
    end() {
      isOver = true;
      cancel();
    },
  };
}
