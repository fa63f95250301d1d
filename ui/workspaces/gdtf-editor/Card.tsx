/*
 * Draws a titled section in which the title is both the heading and the accessible name, the note
 * appears only when it has text, and the children follow the header.
 */
import type { ReactNode } from 'react';
import { classes } from '../../shared';

interface CardProps {
  title: string;
  /** Beside the title. */
  note?: string;
  className?: string;
  children: ReactNode;
}

/** One subject of the inspector. */
export function Card({ title, note, className, children }: CardProps) {
  return (
    <section className={classes('card', className)} aria-label={title}>
      <header>
        <h3>{title}</h3>
        {note && <p>{note}</p>}
      </header>
      {children}
    </section>
  );
}
