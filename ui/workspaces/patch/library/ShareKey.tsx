import { CloudDownload } from 'lucide-react';
import { useApp } from '../../../app/context';
import { openShareBrowser } from '../../../commands/fixture-types/share-browser';
import { Key } from '../../../shared';

/** Opens the browser of the online library, which `ShareBrowser` draws. */
export function ShareKey({ onChoose }: { onChoose?(): void }) {
  const app = useApp();
  return (
    <Key
      icon={CloudDownload}
      onClick={() => {
        openShareBrowser(app);
        onChoose?.();
      }}
    >
      GDTF Share
    </Key>
  );
}
