import { Clock } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { isStockAward, wholeNumber } from '#lib/grants/grant.ts'
import { type PostTerminationWindow, postTerminationWindow } from '#lib/grants/leaving.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { grantRecords } from '../records/grants.ts'
import type { TermedGrant } from './useGrantBook.ts'

const colors: Record<PostTerminationWindow['urgency'], string> = {
  expired: 'var(--destructive)',
  soon: 'var(--warning)',
  open: 'color-mix(in oklab, var(--warning), var(--destructive) 35%)',
}

/** How long someone who left can still exercise, and the way to take the rest back. */
export function PostTerminationExerciseBanner({
  grant,
  today,
}: {
  grant: TermedGrant
  today: string
}) {
  const { format, canEdit } = useEquity()
  const window = postTerminationWindow(grant, today)
  if (!window || !grant.termination_date) return null
  const { urgency, title, deadline, exercisable, unvested } = window
  const color = colors[urgency]
  const count = format.formatNumber
  const isAward = isStockAward(grant)

  const lapse = async () => {
    // What was exercised is out of the pool for good.
    const returned = grant.shares_granted - wholeNumber(grant.shares_exercised)
    const agreed = await confirm({
      title: 'Lapse unvested options?',
      description: `This cancels ${grant.recipient_name}'s grant and returns its ${count(returned)} shares to the option reserve for reallocation. Any vested options must be exercised within the post-termination window first — cancelling forfeits them. This cannot be undone.`,
      cancelLabel: 'Keep grant',
      confirmLabel: 'Lapse and return to pool',
      destructive: true,
    })
    if (agreed) await grantRecords.update({ id: grant.id, status: 'cancelled' })
  }

  return (
    <section
      aria-label="Exercise after leaving"
      style={{ background: `color-mix(in oklab, ${color} 12%, transparent)` }}
      className="flex items-start gap-2 rounded-md px-3 py-2"
    >
      <Clock aria-hidden className="mt-0.5 size-4 shrink-0" style={{ color }} />
      <div className="min-w-0 flex-1">
        <p className="font-medium" style={{ color }}>
          {isAward ? 'No longer at the company' : title}
        </p>
        <p className="text-muted-foreground">
          Terminated {format.formatDate(grant.termination_date)}
          {!isAward && ` • Exercise by ${format.formatDate(deadline)}`}
        </p>
        {exercisable > 0 && urgency !== 'expired' && (
          <p>
            {count(exercisable)} {exercisable === 1 ? 'share' : 'shares'} still exercisable
          </p>
        )}
      </div>
      {canEdit && unvested > 0 && (
        <Button variant="outline" size="sm" onClick={lapse}>
          Lapse {count(unvested)} unvested → pool
        </Button>
      )}
    </section>
  )
}
