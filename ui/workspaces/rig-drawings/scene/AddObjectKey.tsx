import { Plus } from 'lucide-react';
import { useState } from 'react';
import { Key } from '../../../shared';
import type { KeyProps } from '../../../shared/Key';
import { ObjectLibrary } from './ObjectLibrary';

/** Opens the shelf. */
export function AddObjectKey({ look }: Pick<KeyProps, 'look'>) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Key icon={Plus} look={look} className="brief" title="Add Object" onClick={() => setOpen(true)}>
        Add Object
      </Key>
      {isOpen && <ObjectLibrary onClose={() => setOpen(false)} />}
    </>
  );
}
