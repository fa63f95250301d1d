/*
 * Chooses the keys of one playback handle by what is assigned to it: tempo keys for a speed
 * master, Run for a macro, Go and Back for a cue list, and flash keys for everything else. The
 * keys call playback commands and keep no state of their own here. Run and Flash are components of
 * their own, so that their hooks run only where such a key is shown.
 */
import { Timer } from 'lucide-react';
import type { ComponentProps } from 'react';
import type { Playback } from '../../../domain/records/playback';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { onBackCueList, onGoCueList } from '../../commands/playback/cue-lists';
import { holdPlaybackFlash, timedFlashPlayback } from '../../commands/playback/flashes';
import { adjustSpeedMasterTempo } from '../../commands/playback/masters';
import { pressForMode, pressPlaybackHandle } from '../../commands/playback/press';
import { useHold } from '../../commands/playback/use-hold';
import { control, IconKey, Key } from '../../shared';

interface HandleKeysProps {
  playback: Playback;
  hideFlash?: boolean;
  hideTimedFlash?: boolean;
}

/** The keys above a fader: what they do depends on what the handle holds. */
export function HandleKeys({ playback, hideFlash, hideTimedFlash }: HandleKeysProps) {
  const app = useApp();
  const { id, handleNumber, label: name, assignedType, assignedId = '' } = playback;
  // Asked before the early returns below, because hooks must run in the same order in every
  // render. Other masters fall through to the flash keys.
  const isSpeedMaster = useSlice(
    app.show,
    ({ show }) => assignedType === 'master' && byId(show.masters).get(assignedId)?.type === 'speed',
  );
  // Go and Back pass the same two keys as the flashes, so a control keeps its id when the handle
  // gets another assignment; only its spoken label changes.
  const target = (key: 'flash' | 'timed-flash', label: string) =>
    control(`Playback handle ${handleNumber} ${label}`, `playback-handle:<number>:${key}`, { number: handleNumber });

  if (isSpeedMaster) {
    return (
      <>
        <Key title="Half speed" onClick={() => adjustSpeedMasterTempo(app, id, 'half')}>
          /2
        </Key>
        <Key title="Double speed" onClick={() => adjustSpeedMasterTempo(app, id, 'double')}>
          x2
        </Key>
        <Key title="Tap tempo" onClick={() => adjustSpeedMasterTempo(app, id, 'tap')}>
          Tap
        </Key>
      </>
    );
  }
  if (assignedType === 'macro') return <RunKey playback={playback} />;
  if (assignedType === 'cue-list') {
    return (
      <>
        <Key
          look="go"
          title="Go"
          aria-label={`Go ${name}`}
          {...target('flash', 'Go')}
          onClick={() => onGoCueList(app, assignedId)}
        >
          Go
        </Key>
        <Key
          title="Go Back"
          aria-label={`Go Back ${name}`}
          {...target('timed-flash', 'Go Back')}
          onClick={() => onBackCueList(app, assignedId)}
        >
          Back
        </Key>
      </>
    );
  }
  // `hideFlash` and `hideTimedFlash` count only here; the keys of the other assignments are shown
  // regardless.
  return (
    <>
      {!hideFlash && <FlashKey playback={playback} aria-label={`Flash ${name}`} {...target('flash', 'flash')} />}
      {!hideTimedFlash && (
        <IconKey
          icon={Timer}
          label="Timed flash"
          aria-label={`Timed flash ${name}`}
          {...target('timed-flash', 'timed flash')}
          onClick={() => pressForMode(app, playback) || timedFlashPlayback(app, id)}
        />
      )}
    </>
  );
}

function RunKey({ playback }: { playback: Playback }) {
  const app = useApp();
  const { assignedId: id = '' } = playback;
  const macro = useSlice(app.show, ({ show }) => byId(show.macros).get(id));
  // The assigned macro may not be found in the show; then there is no key.
  if (!macro) return null;
  const { number, name } = macro;
  return (
    <Key
      look="go"
      title={`Run ${name}`}
      {...control(`Run macro ${number} ${name}`, 'macro:<id>:run', { id })}
      onClick={() => pressPlaybackHandle(app, playback)}
    >
      Run
    </Key>
  );
}

function FlashKey({ playback, ...key }: ComponentProps<'button'> & { playback: Playback }) {
  const app = useApp();
  // The level is 100 while the key is held and 0 once it is let go.
  const hold = useHold((isHeld) => holdPlaybackFlash(app, playback.id, isHeld ? 100 : 0));
  // Order matters: `hold` replaces handlers of the same name from `key`, and the `onClick` after
  // both wins over theirs.
  return (
    <Key
      title="Flash"
      data-touch-drag-scroll-ignore="true"
      {...key}
      {...hold}
      onClick={() => pressForMode(app, playback)}
    >
      F
    </Key>
  );
}
