import { PartyPopper } from 'lucide-react'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeDay } from '#core/ui/dayText.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { type Day, localToday } from '#lib/day.ts'
import { daysUntilText } from '#lib/grants/journey.ts'
import type { NextVest } from '#lib/grants/vesting.ts'

interface NextVestCardProps {
  /** With the number of grants that vest on the day. */
  next: (NextVest & { grants: number }) | undefined
  formatNumber?: (value: number) => string
  formatDate?: (day: Day) => string
}

export function NextVestCard({
  next,
  formatNumber = (value) => writeFigure(value),
  formatDate = writeDay,
}: NextVestCardProps) {
  const when = next && daysUntilText(localToday(), next.date)
  const isToday = when === 'today'
  return (
    <Card className="flex flex-col gap-1">
      <h3 className="text-muted-foreground text-xs">Next vesting event</h3>
      {next ? (
        <>
          <p>
            <span className="font-semibold text-xl tabular-nums tracking-tight">
              {formatNumber(next.shares)}
            </span>{' '}
            shares
          </p>
          <p
            className={cn(
              'flex items-center gap-1.5 text-xs',
              isToday ? 'font-medium text-primary' : 'text-muted-foreground',
            )}
          >
            {isToday && (
              <>
                <span aria-hidden className="size-1.5 animate-pulse rounded-full bg-primary" />
                <PartyPopper aria-hidden className="size-3.5" />
              </>
            )}
            {formatDate(next.date)} · {when}
          </p>
          {next.grants > 1 && (
            <p className="text-muted-foreground text-xs">across {next.grants} grants</p>
          )}
        </>
      ) : (
        <p className="text-muted-foreground">
          No upcoming vests — you're fully vested or not currently vesting.
        </p>
      )}
    </Card>
  )
}
