/*
 * Offers two small pieces for text: a tinted box with a heading, and a list with a mark before
 * each item. The list uses the text of an item as its key, so items should differ from each other.
 */
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { Hue } from './looks.ts'
import { hues } from './styles.ts'

interface NoteBoxProps {
  title: ReactNode
  /**
   * One name picks both the tint of the box and the colour of its title; muted when left out.
   */
  hue?: Hue
  className?: string
  /**
   * Line breaks in plain text are kept, and long words are broken to fit.
   */
  children: ReactNode
}

/** A few words under what they are about. */
export const NoteBox = ({ title, hue = 'muted', className, children }: NoteBoxProps) => (
  <section className={cn('min-w-0 rounded-md px-3 py-2', hues[hue].tint, className)}>
    <p className={cn('font-medium text-2xs uppercase tracking-wide', hues[hue].color)}>{title}</p>
    <div className="mt-1 whitespace-pre-line break-words">{children}</div>
  </section>
)

/** One thought a line; nothing where there are none. */
export const Points = ({ items, mark = '•' }: { items?: readonly string[]; mark?: string }) =>
  items &&
  items.length > 0 && (
    <ul className="flex flex-col gap-0.5">
      {items.map((item) => (
        <li key={item} className="flex gap-1.5">
          <span aria-hidden>{mark}</span>
          <span className="min-w-0">{item}</span>
        </li>
      ))}
    </ul>
  )
