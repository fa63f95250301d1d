import { Drum, Flashlight, Grid3x3, type LucideIcon, Tags, Tally5, Theater } from 'lucide-react';
import { Icon } from '../../../shared';

const icons: ReadonlyMap<string, LucideIcon> = new Map([
  ['venue', Theater],
  ['stage', Grid3x3],
  ['fixture', Flashlight],
  ['backline', Drum],
  ['rigging', Tally5],
  ['truss', Tally5],
]);

export const SceneClassIcon = ({ name = '' }: { name?: string }) => (
  <Icon of={icons.get(name.trim().toLowerCase()) ?? Tags} />
);
