/** Labels on the left, what they say in one line. */
export function Facts({ of }: { of: readonly (readonly [label: string, value: string])[] }) {
  return (
    <dl className="type-facts">
      {of.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd title={value}>{value || '-'}</dd>
        </div>
      ))}
    </dl>
  );
}
