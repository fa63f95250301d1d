/*
 * Lists the main facts about the selected handle and lets it be locked to all pages. The outer
 * component deals with having no handle at all, and the inner one reads the show and the
 * programmer. The lock is written back through updateShow and shows up here when the changed
 * playback comes in as a prop.
 */
import { contentsName } from '../../../domain/playback/contents';
import { masterHandleRange } from '../../../domain/playback/master-levels';
import type { Playback } from '../../../domain/records/playback';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { updateShow } from '../../app/show-changes';
import { useSlice } from '../../app/store';
import { CheckBox, EmptyState } from '../../shared';

/** What there is to know of the selected handle. */
export function Summary({ playback }: { playback: Playback | undefined }) {
  // Split off here so that the hooks of HandleSummary run only when there is a playback to read.
  if (!playback) {
    return <EmptyState title="No playbacks" body="Increase the playback count or create a new page." />;
  }
  return <HandleSummary playback={playback} />;
}

function HandleSummary({ playback }: { playback: Playback }) {
  const app = useApp();
  const { id, handleNumber, label, priority, faderMode, locked, assignedId = '', assignedType } = playback;
  const contents = useSlice(app.show, ({ show }) => contentsName(show, playback));
  const master = useSlice(app.show, ({ show }) =>
    assignedType === 'master' ? byId(show.masters).get(assignedId) : undefined,
  );
  // Counts fixtures that have at least one value. An entry with an empty object does not count: {
  // a: { x: 1 }, b: {} } gives 1.
  const programmed = useSlice(
    app.programmer,
    ({ programmer }) => Object.values(programmer.values).filter((values) => Object.keys(values).length > 0).length,
  );
  // Undefined unless the handle holds a master that is found in the show; the Range row is then
  // left out.
  const range = master && masterHandleRange(playback, master.type);
  const facts: [string, string][] = [
    ['Priority', priority],
    ['Mode', faderMode === 'fade-to-fader' ? 'Fade To Fader' : 'Normal'],
    ['Locked', locked ? 'Yes' : 'No'],
    ['Programmer', `${programmed} fixture(s)`],
  ];
  if (range) facts.push(['Range', `${range.min}% - ${range.max}%`]);
  // Changes the record that updateShow hands over, found by id, and not the playback prop. If the
  // handle is gone by then, nothing is changed. The last argument names the change, as in "Lock"
  // and the handle's label.
  const lock = (isLocked: boolean) =>
    updateShow(
      app,
      ({ playbacks }) => {
        const changed = playbacks.find((handle) => handle.id === id);
        if (changed) changed.locked = isLocked;
      },
      `${isLocked ? 'Lock' : 'Unlock'} ${label}`,
    );
  // The small line names a master by type and number, other contents by name, and falls back to
  // "Empty playback".
  return (
    <section className="playback-summary" aria-label="Selected playback">
      <h3>
        <span className="number">{handleNumber}</span> {label}
        <small>{master ? `${master.type} master ${master.number}` : (contents ?? 'Empty playback')}</small>
      </h3>
      <dl>
        {facts.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      <CheckBox label="Lock to all pages" checked={locked} onChange={lock} />
    </section>
  );
}
