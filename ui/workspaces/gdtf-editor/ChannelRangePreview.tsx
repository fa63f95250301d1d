/*
 * Draws a channel's DMX range as a bar of blocks. `channelRange` turns the selected node and its
 * siblings into blocks, each with a start and an end; those that carry a node become keys that
 * select it, the others become plain gaps. Without blocks the whole card is left out.
 */
import { highestValue } from '../../../domain/gdtf-document/dmx-value';
import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { cssVariables } from '../../shared';
import { Card } from './Card';
import { channelRange } from './channel-range';

interface ChannelRangePreviewProps {
  /** A logical channel, or one of its functions. */
  selected: GdtfNode;
  siblings: readonly GdtfNode[];
  /**
   * How many bytes the channel's value has. It sets both the end of the scale and the bit count: 2
   * gives 16-bit.
   */
  bytes: number;
  onSelect(node: GdtfNode): void;
}

/** The whole range of a channel, with blocks as long as their values. */
export function ChannelRangePreview({ selected, siblings, bytes, onSelect }: ChannelRangePreviewProps) {
  const blocks = channelRange(selected, siblings, bytes);
  if (blocks.length === 0) return null;
  const highest = highestValue(bytes);
  return (
    <Card title="DMX range preview" note="Channel functions and sets share the full DMX range.">
      <div className="channel-range">
        <p className="range-scale">
          <span>0</span>
          <span>{`${highest} · ${8 * bytes}-bit`}</span>
        </p>
        <div className="range-bar">
          {blocks.map((block) => {
            // Both ends belong to the block, hence the `+ 1`. With a highest value of 255, the
            // block 0 to 127 gets 128 / 256 × 1000 = 500, half of the bar.
            const { start, end } = block;
            // Shares below 1 in all would leave room.
            const share = cssVariables({ share: ((end - start + 1) / (highest + 1)) * 1000 });
            // A block without a node is a stretch that nothing covers. There is nothing to select,
            // so it is drawn as a labelled image and not as a button.
            if (!('node' in block)) {
              const text = `Unassigned DMX ${start} to ${end}`;
              return (
                <span key={`gap ${start}`} role="img" className="gap" aria-label={text} title={text} style={share} />
              );
            }
            const { node, name, colour } = block;
            return (
              <button
                key={node.id}
                type="button"
                aria-label={`Edit ${name}, DMX ${start} to ${end}`}
                title={`${name}: DMX ${start}–${end}`}
                style={{ ...share, ...cssVariables({ type: colour }) }}
                onClick={() => onSelect(node)}
              >
                <span>
                  <b>{name}</b>
                  <small>{`${start}–${end}`}</small>
                </span>
              </button>
            );
          })}
        </div>
      </div>
    </Card>
  );
}
