/*
 * Shows tiles in their states and a row of playbacks that can be moved. The tiles are fixed by
 * their props. The playbacks keep a level for each strip and a list of the calls their faders
 * made; a moving fader writes to both, a start or a commit to the list alone. The list is joined
 * into `data-calls` on the row, where the order of calls can be read.
 */
import { Layers, Move, Timer } from 'lucide-react';
import { useCallback, useState } from 'react';
import {
  Aim,
  EmptyPlayback,
  EmptySlotCell,
  Gel,
  Icon,
  IconKey,
  Key,
  Lamp,
  Level,
  PlaybackFader,
  PlaybackRow,
  PlaybackStrip,
  Preview,
  Tile,
} from '../shared';
import { Line, Sheet, Shown } from './Sheet';

/**
 * The lamp colours are shared so that tiles differ by the state shown. The programmed samples use
 * lavender in place of warm, which sets them apart by their light as well.
 */
const warm = '#ffd9a6';
const lavender = '#b59bff';
/**
 * The tick of the fixture tiles. Palettes that have a tick take a CSS variable of their family
 * instead, so this constant does not reach them.
 */
const type = '#6bb7ff';

/**
 * Tiles that need a mode stand inside a span with `data-mode`, and an empty slot in there gets the
 * same mode as a prop; keep the two equal. The slot in the first line has mode `none` and is not
 * interactive. `Aim` takes two numbers per axis: equal ones, as 50 and 50, for the single
 * position, and different ones, as 35 and 65, for several.
 */
export function Tiles() {
  return (
    <Sheet title="Tiles" text="Number, name, light: every tile reads in this order.">
      <Line>
        <Shown as="dark">
          <Tile kind="fixture" number={1} name="Front 1" tick={type}>
            <Lamp colour={warm} level={0} />
          </Tile>
        </Shown>
        <Shown as="live">
          <Tile kind="fixture" number={2} name="Front 2" tick={type}>
            <Lamp colour={warm} level={70} />
          </Tile>
        </Shown>
        <Shown as="selected">
          <Tile kind="fixture" number={3} name="Front 3" tick={type} selected order={1}>
            <Lamp colour={warm} level={70} />
          </Tile>
        </Shown>
        <Shown as="programmed">
          <Tile kind="fixture" number={4} name="Front 4" tick={type} programmed>
            <Lamp colour={lavender} level={70} />
          </Tile>
        </Shown>
        <Shown as="both">
          <Tile kind="fixture" number={5} name="Front 5" tick={type} selected programmed order={2}>
            <Lamp colour={lavender} level={70} />
          </Tile>
        </Shown>
        <Shown as="empty slot">
          <EmptySlotCell slot={6} interactive={false} mode="none" onSelect={() => {}} />
        </Shown>
      </Line>
      <Line>
        <Shown as="group">
          <Tile kind="group" number={2} name="Spots">
            <span className="count">8 fixtures</span>
          </Tile>
        </Shown>
        <Shown as="palette">
          <Tile kind="palette" number={12} name="Blue">
            <Gel colour="#1f4bff" />
          </Tile>
        </Shown>
        <Shown as="recalled">
          <Tile kind="palette" number={10} name="Lavender" recalled>
            <Gel colour={lavender} />
          </Tile>
        </Shown>
        <Shown as="view">
          <Tile kind="view" number={1} name="Busking">
            <Icon of={Layers} />
          </Tile>
        </Shown>
        <Shown as="highlighted">
          <Tile kind="fixture" number={7} name="Front 7" tick={type} selected highlighted order={1}>
            <Lamp colour="#ffdf4d" level={100} />
          </Tile>
        </Shown>
        <Shown as="a long name">
          <Tile kind="view" number={2} name="Programming and busking" selected>
            <Icon of={Layers} />
          </Tile>
        </Shown>
      </Line>
      <Line>
        <Shown as="position">
          <Tile kind="palette" number={3} name="Centre" tick="var(--family-position)">
            <Aim pan={[50, 50]} tilt={[38, 38]} />
          </Tile>
        </Shown>
        <Shown as="several positions">
          <Tile kind="palette" number={4} name="Crossed" tick="var(--family-position)">
            <Aim pan={[35, 65]} tilt={[30, 60]} />
          </Tile>
        </Shown>
        <Shown as="intensity">
          <Tile kind="palette" number={6} name="Sixty" tick="var(--family-intensity)">
            <Level level={60} />
          </Tile>
        </Shown>
        <Shown as="effects">
          <Tile kind="palette" number={1} name="Circle" tick="var(--family-effects)">
            <Preview>
              <Icon of={Move} small />1 effect
            </Preview>
          </Tile>
        </Shown>
      </Line>
      <Line>
        <span data-mode="delete">
          <Shown as="target">
            <Tile kind="fixture" number={1} name="Front 1" tick={type} target>
              <Lamp colour={warm} level={70} />
            </Tile>
          </Shown>
          <Shown as="marked">
            <Tile kind="fixture" number={2} name="Front 2" tick={type} target deleteMarked>
              <Lamp colour={warm} level={70} />
            </Tile>
          </Shown>
        </span>
        <span data-mode="move">
          <Shown as="move source">
            <Tile kind="fixture" number={3} name="Front 3" tick={type} target moveSource>
              <Lamp colour={warm} level={70} />
            </Tile>
          </Shown>
          <Shown as="free slot">
            <EmptySlotCell slot={4} interactive mode="move" onSelect={() => {}} />
          </Shown>
        </span>
        <span data-mode="record">
          <Shown as="record over">
            <Tile kind="group" number={2} name="Spots" target>
              <span className="count">8 fixtures</span>
            </Tile>
          </Shown>
          <Shown as="record here">
            <EmptySlotCell slot={3} interactive mode="record" onSelect={() => {}} />
          </Shown>
        </span>
      </Line>
    </Sheet>
  );
}

/**
 * The ids key the level map and have to be unique. `cues` is also compared by name in `Playbacks`:
 * that strip gets Go, Back and the cue steps, the others get the flash keys. Strips are numbered
 * by their place, 1 to 4, and the empty playback after them has a fixed 5, so a further strip
 * needs that number raised.
 */
const strips = [
  { id: 'cues', name: 'Winter Crossing', level: 100, active: true },
  { id: 'front', name: 'Front light', level: 70, active: true, selected: true },
  { id: 'blinders', name: 'Blinders', level: 0 },
  { id: 'master', name: 'Grand Master', level: 100 },
];

export function Playbacks() {
  // Holds the moving levels; those in `strips` are just the start. A strip whose id is missing
  // from the map would show level 0.
  const [levels, setLevels] = useState(new Map(strips.map(({ id, level }) => [id, level])));
  // One list for the whole row, without ids, so moves of two faders at once would be mixed. It
  // grows until the component is mounted anew.
  const [calls, setCalls] = useState<string[]>([]);
  // Appends to the last state, so several calls within one batch are all kept and in order. With
  // no dependencies it keeps one identity, and so do the three handlers built on it; the faders
  // are handed the same functions on each render.
  const log = useCallback((call: string) => setCalls((last) => [...last, call]), []);
  const start = useCallback(() => log('start'), [log]);
  // Shared by the faders, which is why it takes the id. The id picks the entry in the map but is
  // not logged.
  const level = useCallback(
    (id: string, value: number) => {
      // The map is copied because React compares by identity: changing the old one in place and
      // returning it would not render again.
      setLevels((last) => new Map(last).set(id, value));
      log(`level ${value}`);
    },
    [log],
  );
  // Logs without setting a level, as the fader shows what `onLevel` reported last. If a fader
  // starts, moves to 55, then 60, and commits, the row reads `start, level 55, level 60, commit
  // 60`.
  const commit = useCallback((_id: string, value: number) => log(`commit ${value}`), [log]);
  return (
    <Sheet title="Playbacks" text="Faders stand level. Running ones carry daylight, from the track to the name.">
      <PlaybackRow data-calls={calls.join(', ')}>
        {strips.map(({ id, name, active, selected }, index) => (
          <PlaybackStrip
            key={id}
            number={index + 1}
            name={name}
            active={active}
            selected={selected}
            level={levels.get(id) ?? 0}
            actions={
              id === 'cues' ? (
                <>
                  <Key look="go">Go</Key>
                  <Key>Back</Key>
                </>
              ) : (
                <>
                  <Key>F</Key>
                  <IconKey icon={Timer} label="Timed flash" />
                </>
              )
            }
            fader={
              <PlaybackFader
                playbackId={id}
                handleNumber={index + 1}
                label={name}
                value={levels.get(id) ?? 0}
                onStart={start}
                onLevel={level}
                onCommit={commit}
              />
            }
            cues={
              id === 'cues'
                ? {
                    label: `${name} cue status`,
                    steps: [{ text: '3 First snow' }, { text: '4 Mara crosses', progress: 62 }, { text: '4.5 Breath' }],
                  }
                : undefined
            }
          />
        ))}
        <EmptyPlayback number={5} />
      </PlaybackRow>
    </Sheet>
  );
}
