import { cssVariables } from '../../../../shared';
import './dmx-range-bar.css';

interface DmxRange {
  label: string;
  dmxFrom: number;
  dmxTo: number;
}

const colours = ['#efb64d', '#7ddc9a', '#eb8172', '#a987e8', '#45b8a8', '#5898df'];

/** Of the block and the line that belong together. */
export const dmxRangeColour = (place: number) => cssVariables({ type: colours[place % colours.length] });

interface DmxRangeBarProps {
  ranges: readonly DmxRange[];
  /** The highest value of the channel. */
  highest: number;
  onPress(place: number): void;
}

/** A whole channel, in which a gap is seen at once. A block leads to its line. */
export function DmxRangeBar({ ranges, highest, onPress }: DmxRangeBarProps) {
  const sorted = ranges.map((range, place) => ({ ...range, place })).sort((a, b) => a.dmxFrom - b.dmxFrom);
  let next = 0;
  const share = (from: number, to: number) => cssVariables({ share: ((to - from + 1) / (highest + 1)) * 1000 });
  const blocks = sorted.flatMap(({ label, dmxFrom, dmxTo, place }) => {
    const gap = dmxFrom > next ? [<i key={`gap ${place}`} style={share(next, dmxFrom - 1)} />] : [];
    const start = Math.max(next, dmxFrom);
    const isCovered = start > dmxTo;
    next = Math.max(next, dmxTo + 1);
    // What lies under another one keeps a narrow block: there is something to mend.
    const style = { ...share(start, isCovered ? start : dmxTo), ...dmxRangeColour(place) };
    return [
      ...gap,
      <button
        key={place}
        type="button"
        title={`${label}: DMX ${dmxFrom}–${dmxTo}`}
        style={style}
        onClick={() => onPress(place)}
      >
        <span>
          <b>{label}</b>
          <small>{`${dmxFrom}–${dmxTo}`}</small>
        </span>
      </button>,
    ];
  });
  return (
    <div className="dmx-range-bar">
      {blocks}
      {next <= highest && <i style={share(next, highest)} />}
    </div>
  );
}
