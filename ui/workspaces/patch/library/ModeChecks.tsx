interface ModeChecksProps {
  /** What the lines below a mode's name say of it. */
  modes: readonly { id: string; name: string; summary: string; attributes: string }[];
  selectedIds: readonly string[];
  onSelect(ids: string[]): void;
}

/** The modes of a file, of which the operator chooses those that go into the library. */
export function ModeChecks({ modes, selectedIds, onSelect }: ModeChecksProps) {
  const select = (id: string, selected: boolean) => {
    const others = selectedIds.filter((other) => other !== id);
    onSelect(selected ? [...others, id] : others);
  };
  return modes.map(({ id, name, summary, attributes }, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and names may repeat
    <label key={place} className="mode-check">
      <input
        type="checkbox"
        checked={selectedIds.includes(id)}
        onChange={(event) => select(id, event.currentTarget.checked)}
      />
      <b>{name}</b>
      <span>{summary}</span>
      <span className="caption" title={attributes}>
        {attributes}
      </span>
    </label>
  ));
}
