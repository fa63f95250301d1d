import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';

/** The interfaces of this computer, to choose from. */
export function useHostInterfaces(): { id: string; label: string }[] {
  const app = useApp();
  const interfaces = useSlice(app.output, ({ networkInterfaces }) => networkInterfaces);
  return interfaces.map(({ id, displayName, name, ipAddress }) => ({
    id,
    label: `${displayName || name} ${ipAddress}`,
  }));
}
