import { useMemo } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Section } from '#core/ui/Page.tsx'
import { localToday } from '#lib/day.ts'
import { postTerminationWindow } from '#lib/grants/leaving.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { OptionGrant } from '../records/grants.ts'
import { exerciseChoices } from './exerciseChoices.ts'
import type { ExerciseRequest } from './exerciseRequests.ts'

interface LeaverWindowsProps {
  grants: readonly OptionGrant[]
  requests: readonly ExerciseRequest[]
  onAsk: (grantId: string) => void
}

/** Vested options of people who left, which lapse unless they are exercised in time. */
export function LeaverWindows({ grants, requests, onAsk }: LeaverWindowsProps) {
  const { format } = useEquity()
  const today = localToday()
  const open = useMemo(
    () =>
      exerciseChoices(grants, requests, today)
        .flatMap(({ grant, most }) => {
          const window = postTerminationWindow(grant, today)
          return window ? { grant, most, window } : []
        })
        .sort((a, b) => a.window.daysLeft - b.window.daysLeft),
    [grants, requests, today],
  )
  if (open.length === 0) return null
  return (
    <Section title="People who left" description="Their vested options lapse unless exercised.">
      <ul className="divide-y rounded-lg border bg-card">
        {open.map(({ grant, most, window }) => (
          <li key={grant.id} className="flex items-center gap-3 px-3 py-2">
            <span className="min-w-0 flex-1 truncate font-medium">{grant.recipient_name}</span>
            <span className="text-muted-foreground tabular-nums">
              {format.formatNumber(most)} options until {format.formatDate(window.deadline)} ·{' '}
              {window.title}
            </span>
            <Button size="sm" variant="outline" onClick={() => onAsk(grant.id)}>
              Exercise
            </Button>
          </li>
        ))}
      </ul>
    </Section>
  )
}
