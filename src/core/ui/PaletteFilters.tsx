import { Button } from './Button.tsx'
import { cn } from './cn.ts'
import { writeFigure } from './notation.ts'

export const ranges = [
  { days: undefined, label: 'Any time' },
  { days: 7, label: 'Within 7 days' },
  { days: 30, label: 'Within 30 days' },
  { days: 90, label: 'Within 90 days' },
] as const
export type Range = (typeof ranges)[number]['days']

/** Whether something is about a day near today, before or after it. */
export const isNear = (date: string | undefined, days: Range, now = Date.now()): boolean =>
  days === undefined ||
  (date !== undefined && Math.abs(Date.parse(date) - now) <= days * 86_400_000)

const chipClass =
  'rounded-full border px-2 py-0.5 text-xs hover:bg-accent aria-pressed:border-primary aria-pressed:bg-primary-tint'

interface PaletteFiltersProps {
  /** Kinds of what was found, each with its number. */
  kinds: readonly { name: string; count: number }[]
  /** Undefined for all. */
  kind: string | undefined
  onKind: (kind: string | undefined) => void
  /** Not there where nothing that was found has a date. */
  range?: { days: Range; onDays: (days: Range) => void }
}

/** Narrows what the palette found: by its kind, which Tab changes as well, and by its day. */
export function PaletteFilters({ kinds, kind, onKind, range }: PaletteFiltersProps) {
  const all = kinds.reduce((sum, { count }) => sum + count, 0)
  return (
    <div className="flex flex-wrap items-center gap-1 border-b px-4 py-2">
      {[{ name: undefined, count: all }, ...kinds].map(({ name, count }) => (
        <button
          key={name ?? ''}
          type="button"
          tabIndex={-1}
          aria-pressed={kind === name}
          onClick={() => onKind(name)}
          className={chipClass}
        >
          {name ?? 'All'} <span className="text-muted-foreground">{writeFigure(count)}</span>
        </button>
      ))}
      {range && (
        <select
          aria-label="Dates"
          tabIndex={-1}
          value={range.days ?? ''}
          onChange={({ target }) =>
            range.onDays(ranges.find(({ days }) => String(days ?? '') === target.value)?.days)
          }
          className={cn(chipClass, 'bg-transparent')}
        >
          {ranges.map(({ days, label }) => (
            <option key={label} value={days ?? ''}>
              {label}
            </option>
          ))}
        </select>
      )}
      <span className="ml-auto text-muted-foreground text-xs">Tab to switch</span>
    </div>
  )
}

interface RecentSearchesProps {
  searches: readonly string[]
  onChoose: (words: string) => void
  onClear: () => void
}

/** What somebody looked for before, while nothing is typed. */
export const RecentSearches = ({ searches, onChoose, onClear }: RecentSearchesProps) => (
  <section className="flex flex-wrap items-center gap-1 border-b px-4 py-2">
    <h2 className="mr-1 text-muted-foreground text-xs">Recent Searches</h2>
    {searches.map((words) => (
      <button key={words} type="button" onClick={() => onChoose(words)} className={chipClass}>
        {words}
      </button>
    ))}
    <Button variant="ghost" size="sm" className="ml-auto h-6" onClick={onClear}>
      Clear
    </Button>
  </section>
)
