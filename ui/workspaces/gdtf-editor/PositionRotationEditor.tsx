/*
 * Shows a stored matrix as three offsets and three angles, and turns an edit of one of them back
 * into a whole matrix. Nothing is kept here: the fields are read from the matrix on each render,
 * and each commit starts from that same matrix, so the other values carry over through moveMatrix
 * or turnMatrix.
 */
import { Card } from './Card';
import { GdtfFieldEditor } from './GdtfFieldEditor';
import { moveMatrix, readPlacement, turnMatrix } from './position';

interface PositionRotationEditorProps {
  /** The matrix as stored. */
  position: string;
  onCommit(matrix: string): void;
}

const axes = ['X', 'Y', 'Z'] as const;

/** Where a part sits on the one above it, and how it is turned. */
export function PositionRotationEditor({ position, onCommit }: PositionRotationEditorProps) {
  const { x, y, z, rotation } = readPlacement(position);
  const places = [x, y, z] as const;
  const commit = (text: string | undefined, write: (value: number) => string) => {
    // An undefined text, as from a reset, means 0. Blank text would also become 0 through Number,
    // so it is made NaN and, like other invalid text, commits nothing.
    const value = text === undefined ? 0 : text.trim() ? Number(text) : Number.NaN;
    if (Number.isFinite(value)) onCommit(write(value));
  };
  return (
    <Card title="Position and rotation">
      <div className="field-grid thirds">
        {axes.map((axis, index) => (
          <GdtfFieldEditor
            key={`${axis} mm`}
            name={`${axis} (mm)`}
            displayName={`${axis} (mm)`}
            fieldType="Float"
            value={String(places[index])}
            allowReset={places[index] !== 0}
            onCommit={(text) => commit(text, (value) => moveMatrix(position, index as 0 | 1 | 2, value))}
          />
        ))}
        {axes.map((axis, index) => (
          <GdtfFieldEditor
            key={`${axis} °`}
            name={`Rotation ${axis} (°)`}
            displayName={`Rotation ${axis} (°)`}
            fieldType="Float"
            value={String(rotation[index])}
            allowReset={rotation[index] !== 0}
            onCommit={(text) => commit(text, (value) => turnMatrix(position, index as 0 | 1 | 2, value))}
          />
        ))}
      </div>
    </Card>
  );
}
