import type { LucideIcon } from 'lucide-react';
import { Children, createContext, type ReactNode, useContext, useRef, useState } from 'react';
import { cssVariables, Icon } from '../../shared';
import './stack.css';

interface Place {
  at: number;
  of: number;
  region: HTMLElement | null;
}

const StackPlace = createContext<Place>({ at: 0, of: 1, region: null });

/** What scrolls around a section. */
export const useStackRegion = () => useContext(StackPlace).region;

/**
 * Sections that scroll as one, and whose headings never leave the area: those above wait at its top, those below at its
 * foot. Behind thousands of values one still sees that there are effects.
 */
export function Stack({ children }: { children: ReactNode }) {
  const [region, setRegion] = useState<HTMLElement | null>(null);
  const sections = Children.toArray(children);
  return (
    <div ref={setRegion} className="stack">
      {sections.map((section, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a section is its place
        <StackPlace key={at} value={{ at, of: sections.length, region }}>
          {section}
        </StackPlace>
      ))}
    </div>
  );
}

interface StackSectionProps {
  title: string;
  icon: LucideIcon;
  /** How much it holds. */
  count?: number;
  /** Keys at the end of the heading. */
  actions?: ReactNode;
  children: ReactNode;
}

export function StackSection({ title, icon, count, actions, children }: StackSectionProps) {
  const { at, of, region } = useContext(StackPlace);
  const bar = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const show = () => {
    const above = (bar.current?.offsetHeight ?? 0) * (at + 1);
    region?.scrollTo({ top: (content.current?.offsetTop ?? 0) - above });
  };
  return (
    <>
      <div ref={bar} className="stack-bar" style={cssVariables({ at, of })}>
        <button type="button" onClick={show}>
          <Icon of={icon} />
          <h3>{title}</h3>
          {count !== undefined && <b>{count}</b>}
        </button>
        {actions}
      </div>
      <div ref={content} className="stack-part">
        {children}
      </div>
    </>
  );
}
