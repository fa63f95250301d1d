import { freeName } from '../core/text';
import { childElements, descendantElements, type XmlElement } from '../core/xml';
import { copyElement, setAttributes } from './xml-editing';
import { readText } from './xml-values';

// Descriptions link to channels and their functions by name: "Head_Gobo1.Gobo1.Gobo1 2". A channel that changes its
// name takes the links along. One that stood for all cells becomes a channel for each, and each has its own new name.

interface Target {
  name: string;
  /** Where it hangs: the names of the parts above it and its own, joined by full stops. */
  geometry: string;
}

/** The new names by the old one. */
export type LinkRenames = Map<string, Target[]>;

export function addRename(renames: LinkRenames, former: string, target: Target): void {
  const targets = renames.get(former);
  if (!targets) renames.set(former, [target]);
  else if (!targets.some(({ name }) => name === target.name)) targets.push(target);
}

function findTargets(renames: LinkRenames, link: string): Target[] {
  for (let end = link.length; end > 0; end = link.lastIndexOf('.', end - 1)) {
    const targets = renames.get(link.slice(0, end));
    if (targets) return targets.map(({ name, geometry }) => ({ name: name + link.slice(end), geometry }));
  }
  return [];
}

function sharedParts(a: string, b: string): number {
  const parts = b.split('.');
  const different = a.split('.').findIndex((part, index) => part !== parts[index]);
  return different < 0 ? parts.length : different;
}

/** What the link is called now. A cell means what belongs to it. */
export function followLink(renames: LinkRenames, link: string, geometry: string): string {
  let nearest: Target | undefined;
  let most = -1;
  for (const target of findTargets(renames, link)) {
    const shared = sharedParts(target.geometry, geometry);
    if (shared <= most) continue;
    nearest = target;
    most = shared;
  }
  return nearest?.name ?? link;
}

/** Gives the element its new link. Where there are several, copies of it get the others. */
function spreadLinks(element: XmlElement, attribute: string, renames: LinkRenames) {
  const next = element.nextSibling;
  const targets = findTargets(renames, readText(element, attribute));
  return targets.map(({ name, geometry }, index) => {
    const own = index === 0 ? element : copyElement(element);
    if (index > 0) element.parentNode?.insertBefore(own, next);
    own.setAttribute(attribute, name);
    return { element: own, geometry };
  });
}

/** Relations and macros of a channel that was one for all cells go on for each of them. */
export function renameModeLinks(mode: XmlElement, renames: LinkRenames): void {
  for (const relations of childElements(mode, 'Relations')) {
    const names = new Set<string>();
    for (const relation of childElements(relations, 'Relation')) {
      const master = readText(relation, 'Master');
      const spread = spreadLinks(relation, 'Follower', renames);
      for (const { element, geometry } of spread.length > 0 ? spread : [{ element: relation, geometry: '' }]) {
        const name = freeName(readText(element, 'Name'), names, ' ');
        names.add(name);
        setAttributes(element, { Name: name, Master: followLink(renames, master, geometry) });
      }
    }
  }
  for (const macro of descendantElements(mode, 'FTMacro')) {
    const link = macro.getAttribute('ChannelFunction');
    if (link) macro.setAttribute('ChannelFunction', followLink(renames, link, ''));
  }
  for (const value of [...descendantElements(mode, 'MacroDMXValue')]) spreadLinks(value, 'DMXChannel', renames);
}
