/*
 * Shows the levels of one universe as 512 channels, with a menu for the other universes. The
 * choice lives outside the page: it is read from the view, falls back to the first universe when
 * the chosen one is gone, and is changed through the view's own functions.
 */
import type { ChannelSource } from '../../domain/records/light';
import { type Child, h } from '../dom/pieces';
import { field, selector } from './parts';
import type { View } from './view';

const CHANNELS = Array.from({ length: 512 }, (_, index) => index + 1);

export function dmxPage({ show: { universes }, choices, choose, keep }: View): Child {
  const shown = universes.find(({ universe }) => universe === choices.dmxUniverse) ?? universes[0];
  if (!shown) {
    return h('section.card', h('h2', 'DMX Output'), h('p.empty', 'No DMX universes are available.'));
  }
  // What is handed on is the universe that is really shown, which after a fallback is not the one
  // that was chosen.
  keep({ dmxUniverse: shown.universe });
  const { channels, sources } = shown;
  const options = universes.map(({ universe }) => ({ value: String(universe), label: `Universe ${universe}` }));
  // Returns no command, because the menu changes a choice of this view and nothing on the desk.
  const select = (text: string) => void choose({ dmxUniverse: Number(text) });
  return [
    h(
      'section.card.dmx-head.stays',
      { key: 'head' },
      h('div', h('h2', 'DMX Output'), h('p.count', `${channels.filter((value) => value > 0).length} active`)),
      field('Universe', selector(options, String(shown.universe), { commit: select })),
    ),
    h(
      'div.channels',
      { key: 'channels' },
      CHANNELS.map((channel) => {
        // Levels are listed from index 0, so channel 1 is the first, while sources are looked up
        // by the channel number itself. A list that is too short is filled up with 0. The level
        // for the style is a percentage: 255 gives 100 and 128 gives 50.
        const value = channels[channel - 1] ?? 0;
        return h(
          'div.channel',
          {
            key: channel,
            class: { on: value > 0 },
            style: { '--level': Math.round(value / 2.55) },
            title: describeSource(sources[channel]),
          },
          channel,
          h('b', value),
        );
      }),
    ),
  ];
}

/** Who drives a channel, for those who hold the phone's finger on it. */
export function describeSource(source: ChannelSource | undefined): string {
  // The generator falls back to Direct, the value source to the kind of source, and a nameless
  // attribute to "channel".
  if (!source) return 'No source';
  const { attribute, value, valueSource, source: kind, valueGenerator } = source;
  return `${attribute || 'channel'} ${Math.round(value)}% · ${valueSource || kind} · ${valueGenerator || 'Direct'}`;
}
