/*
 * Gives the gallery its frame: a titled section, a figure with its caption below, and a line that
 * holds several of them.
 */
import type { ReactNode } from 'react';

export function Sheet({ title, text, children }: { title: string; text: string; children: ReactNode }) {
  return (
    <section className="sheet">
      <h2>{title}</h2>
      <p>{text}</p>
      {children}
    </section>
  );
}

/**
 * `as` is the caption's text, not an element name as in many React libraries.
 */
export function Shown({ as: caption, children }: { as: string; children: ReactNode }) {
  return (
    <figure>
      {children}
      <figcaption>{caption}</figcaption>
    </figure>
  );
}

export const Line = ({ children }: { children: ReactNode }) => <div className="line">{children}</div>;
