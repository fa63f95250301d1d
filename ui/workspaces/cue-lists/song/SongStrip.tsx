import { type KeyboardEvent, memo, type PointerEvent, useEffect, useRef, useState } from 'react';
import { stepTimecodeStart } from '../../../../domain/cues/clock';
import type { CueList, CueListStep } from '../../../../domain/records/cues';
import { setPointerCaptureSafely } from '../../../shared/page/pointer-capture';
import { useListTime } from '../use-list-time';
import type { SongView } from './song-view';

/** Pixels at either end of the window by which it is pulled. */
const END = 14;

/** The whole song. The part in sight is dragged, and pulled at its ends to zoom. */
export function SongStrip({ cueList, view }: { cueList: CueList; view: SongView }) {
  const [strip, setStrip] = useState<HTMLDivElement | null>(null);
  const grip = useRef<{ part: 'start' | 'end' | 'whole'; time: number; from: number; to: number } | undefined>(
    undefined,
  );
  const sight = useRef<HTMLButtonElement>(null);
  const played = useRef<HTMLElement>(null);
  const placeOf = (time: number) => `${(time / view.length) * 100}%`;
  const showSight = useRef(() => {});
  showSight.current = () => {
    // Moved, not placed: nothing has to be laid out anew while the song scrolls.
    const translate = `${(view.from / view.span) * 100}%`;
    if (sight.current) Object.assign(sight.current.style, { width: placeOf(view.span), translate });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the strip has to be there
  useEffect(() => {
    showSight.current();
    return view.onChange(() => showSight.current());
  }, [view, strip]);
  useListTime(cueList, strip, (time) => {
    // The clock runs on when the song is over.
    if (played.current) played.current.style.scale = `${Math.min(1, time / view.length)} 1`;
  });

  const timeAt = (clientX: number) => {
    const { left = 0, width = 1 } = strip?.getBoundingClientRect() ?? {};
    return ((clientX - left) / width) * view.length;
  };
  const press = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return;
    const time = timeAt(event.clientX);
    const reach = timeAt(END) - timeAt(0);
    if (time < view.from - reach || time > view.from + view.span + reach) view.show(time - view.span / 2);
    const from = view.from;
    const to = from + view.span;
    // A narrow window keeps a middle by which it can be dragged.
    const edge = Math.min(reach, view.span / 3);
    const part = time < from + edge ? 'start' : time > to - edge ? 'end' : 'whole';
    grip.current = { part, time, from, to };
    setPointerCaptureSafely(event.currentTarget, event.pointerId);
  };
  const drag = ({ clientX }: PointerEvent) => {
    if (!grip.current) return;
    const { part, time, from, to } = grip.current;
    const way = timeAt(clientX) - time;
    if (part === 'whole') view.show(from + way);
    else if (part === 'start') view.show(Math.max(0, from + way), to - Math.max(0, from + way));
    else view.show(from, Math.min(view.length, to + way) - from);
  };
  const release = () => {
    grip.current = undefined;
  };
  const key = (event: KeyboardEvent) => {
    const way = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const zoom = { '+': 0.5, ArrowUp: 0.5, '-': 2, ArrowDown: 2 }[event.key];
    if (way) view.show(view.from + (way * view.span) / 4);
    else if (zoom) view.zoomBy(zoom);
    else return;
    event.preventDefault();
  };

  return (
    <div
      ref={setStrip}
      className="song-whole"
      data-touch-drag-scroll-ignore
      onPointerDown={press}
      onPointerMove={drag}
      onPointerUp={release}
      onPointerCancel={release}
    >
      <i ref={played} />
      <CueTicks steps={cueList.steps} length={view.length} />
      <button ref={sight} type="button" aria-label="Part in sight: arrow keys move it, + and - zoom" onKeyDown={key} />
    </div>
  );
}

/** Where the cues stand, as one drawing. */
const CueTicks = memo(function CueTicks({ steps, length }: { steps: readonly CueListStep[]; length: number }) {
  const starts = steps.flatMap((step) => stepTimecodeStart(step) ?? []);
  return (
    <svg viewBox="0 0 1 1" preserveAspectRatio="none" aria-hidden>
      <path d={starts.map((start) => `M${start / length} 0V1`).join('')} vectorEffect="non-scaling-stroke" />
    </svg>
  );
});
