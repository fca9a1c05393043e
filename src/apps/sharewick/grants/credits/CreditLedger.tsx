import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import type { CreditMatrix } from '#lib/grants/creditMatrices.ts'
import { computeContributionCredits, creditsByCategory } from '#lib/grants/credits.ts'
import type { GrantLedger, LedgerEntry } from '#lib/notes/grantLedger.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { optionsOf } from '../../parts/optionsOf.ts'
import { CreditActivityButton } from './CreditActivityButton.tsx'

export const creditStatusLabels: Record<LedgerEntry['status'], { label: string; ink: string }> = {
  logged: { label: 'Logged', ink: 'text-muted-foreground' },
  verified: { label: 'Verified', ink: 'text-success' },
  awarded: { label: 'Awarded', ink: 'text-primary' },
  reversed: { label: 'Reversed', ink: 'text-destructive' },
}

const newLedgerEntryId = () => crypto.randomUUID()

interface CreditLedgerProps {
  ledger: GrantLedger
  matrix: CreditMatrix
  disabled?: boolean
  /** Shows the activities at once, where logging is what people came for. */
  startsLogging?: boolean
  onChange: (ledger: GrantLedger) => unknown
}

/** The contributions on record. A logged one counts once somebody has verified it. */
export function CreditLedger({
  ledger,
  matrix,
  disabled,
  startsLogging = false,
  onChange,
}: CreditLedgerProps) {
  const { format } = useEquity()
  const [isLogging, setLogging] = useState(startsLogging)
  const { entries } = ledger
  const counted = computeContributionCredits(creditsByCategory(entries), matrix, 0)
  const isFull = (categoryId: string) =>
    counted.categories.some((each) => each.categoryId === categoryId && each.capped >= each.cap)
  const set = (next: LedgerEntry[]) => onChange({ ...ledger, entries: next })

  return (
    <div className="flex min-w-0 flex-col gap-2">
      <ul className="flex flex-col gap-1">
        {entries.map((entry) => (
          <li key={entry.id} className="flex min-h-8 items-center gap-2">
            <span className="min-w-0 flex-1 truncate" title={entry.evidence ?? entry.note}>
              {entry.label}
              <span className="text-muted-foreground text-xs">
                {' '}
                +{entry.credits}
                {entry.date && ` · ${format.formatDate(entry.date)}`}
              </span>
            </span>
            <Select
              aria-label={`Status of ${entry.label}`}
              size="sm"
              disabled={disabled}
              className={cn('w-26', creditStatusLabels[entry.status].ink)}
              options={optionsOf(creditStatusLabels)}
              value={entry.status}
              onValueChange={(status) =>
                set(entries.map((each) => (each.id === entry.id ? { ...each, status } : each)))
              }
            />
            {!disabled && entry.status === 'logged' && (
              <IconButton
                icon={X}
                label={`Remove ${entry.label}`}
                size="icon-sm"
                onClick={() => set(entries.filter(({ id }) => id !== entry.id))}
              />
            )}
          </li>
        ))}
      </ul>
      {!disabled && !isLogging && (
        <Button variant="outline" size="sm" className="w-fit" onClick={() => setLogging(true)}>
          <Plus aria-hidden />
          Log a contribution
        </Button>
      )}
      {!disabled &&
        isLogging &&
        matrix.categories.map((category) => (
          <section key={category.id} className="flex flex-col gap-1.5 pt-1">
            <h4 className="flex items-center gap-1.5 text-muted-foreground text-xs">
              <span
                aria-hidden
                className="size-2 rounded-full"
                style={{ background: category.color }}
              />
              {category.label}
            </h4>
            {category.activities.map((activity) => (
              <CreditActivityButton
                key={activity.id}
                activity={activity}
                isFull={isFull(category.id)}
                onLog={() =>
                  set([
                    ...entries,
                    {
                      id: newLedgerEntryId(),
                      categoryId: category.id,
                      activityId: activity.id,
                      label: activity.label,
                      credits: activity.credits,
                      status: 'logged',
                      date: localToday(),
                    },
                  ])
                }
              />
            ))}
          </section>
        ))}
    </div>
  )
}
