/*
 * Draws a card's heading, with a decorative icon that screen readers skip beside the title they
 * read.
 */
import type { LucideIcon } from 'lucide-react'

export const CardHead = ({ title, icon: Icon }: { title: string; icon: LucideIcon }) => (
  <header className="flex items-center gap-2.5">
    <span className="grid size-8 place-items-center rounded-md bg-primary-tint text-primary">
      <Icon aria-hidden className="size-4" />
    </span>
    <h2 className="font-semibold">{title}</h2>
  </header>
)
