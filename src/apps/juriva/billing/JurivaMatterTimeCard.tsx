/*
 * Draws one matter's card from figures that are already summed, so nothing is added up here. The
 * head shows entry count, worked time and billable value; below it each entry gets a row with its
 * day, description, duration and a billable mark. Minutes go through writeDuration, while money
 * and dates go through the reader's notation.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { type MatterTime, writeDuration } from '#lib/legal/hours.ts'

interface JurivaMatterTimeCardProps {
  matter: MatterTime
  currency: string
  /**
   * Called by the title button, whose after: layer is stretched over the whole relative card, so a
   * click beside the title counts too. Without relative on the card that layer would spread beyond
   * it.
   */
  onOpen: () => void
}

/** What was worked on one matter: its sums, and the newest entries. */
export function JurivaMatterTimeCard({ matter, currency, onOpen }: JurivaMatterTimeCardProps) {
  // count is taken as given rather than from entries.length, because the list may hold fewer
  // entries than were counted.
  const { title, count, minutes, value, entries } = matter
  const { money, shortDay } = useNotation()
  return (
    <Card interactive className="relative flex flex-col gap-3">
      <div className="flex items-start gap-3">
        <div className="min-w-0 flex-1">
          <button
            type="button"
            onClick={onOpen}
            className="block max-w-full truncate text-left font-semibold after:absolute after:inset-0 after:rounded-lg"
          >
            {title}
          </button>
          <p className="text-muted-foreground text-xs">
            {count} entries · {writeDuration(minutes)}
          </p>
        </div>
        <div className="shrink-0 text-right">
          <p className="font-semibold text-primary tabular-nums">{money(value, currency)}</p>
          <p className="text-muted-foreground text-xs">billable value</p>
        </div>
      </div>
      <ul className="flex flex-col gap-1 text-xs">
        {entries.map(({ id, date, description, duration_minutes, billable }) => (
          <li key={id} className="flex items-center gap-2">
            <span className="w-14 shrink-0 text-muted-foreground tabular-nums">
              {shortDay(date)}
            </span>
            <span className="min-w-0 flex-1 truncate">{description || 'No description'}</span>
            <span className="shrink-0 tabular-nums">{writeDuration(duration_minutes)}</span>
            <Badge tone={billable ? 'success' : 'neutral'} className="w-9 justify-center">
              {billable ? '$' : 'NB'}
            </Badge>
          </li>
        ))}
      </ul>
    </Card>
  )
}
