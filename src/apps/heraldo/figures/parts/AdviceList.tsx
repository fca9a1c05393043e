/*
 * Draws advice as a list of icon, title and text, or nothing at all if there is none; the text is
 * also the key, so it must differ from one piece to the next.
 */
import { CircleCheck, Lightbulb, type LucideIcon, TriangleAlert } from 'lucide-react'
import type { Advice } from '#lib/advice.ts'

/**
 * Needs an entry for every kind of advice, since the colour is read from here even when the advice
 * brings its own icon.
 */
const looks = {
  success: { icon: CircleCheck, ink: 'text-success' },
  warning: { icon: TriangleAlert, ink: 'text-warning' },
  info: { icon: Lightbulb, ink: 'text-primary' },
}

/** What the figures say, and what to do next time. */
export function AdviceList({ advice }: { advice: readonly (Advice & { icon?: LucideIcon })[] }) {
  if (advice.length === 0) return null
  return (
    <ul
      aria-label="What this says"
      className="grid grid-cols-1 gap-2 rounded-lg border bg-card p-4 @2xl/view:grid-cols-2 @2xl/view:gap-x-6"
    >
      {advice.map(({ kind, title, text, icon: Icon = looks[kind].icon }) => {
        const { ink } = looks[kind]
        return (
          <li key={text} className="flex items-start gap-2">
            <Icon aria-hidden className={`mt-0.5 size-4 shrink-0 ${ink}`} />
            <p className="wrap-anywhere min-w-0">
              {title && <span className="font-medium">{title}. </span>}
              <span className={title && 'text-muted-foreground'}>{text}</span>
            </p>
          </li>
        )
      })}
    </ul>
  )
}
