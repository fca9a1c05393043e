import { Clock } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { isStockAward } from '#lib/grants/grant.ts'
import {
  exercisedUnvested,
  type PostTerminationWindow,
  postTerminationWindow,
} from '#lib/grants/leaving.ts'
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
  const unearned = exercisedUnvested(grant)

  // Vested options stay their holder's for as long as they can be exercised.
  const staysOpen = exercisable > 0

  const lapse = async () => {
    const agreed = await confirm({
      title: 'Lapse unvested options?',
      description: staysOpen
        ? `This returns ${count(unvested)} unvested options of ${grant.recipient_name} to the option reserve for reallocation. The ${count(exercisable)} vested ones can still be exercised until ${format.formatDate(deadline)}.`
        : `This closes ${grant.recipient_name}'s grant and returns ${count(unvested)} unvested options to the option reserve for reallocation. This cannot be undone.`,
      cancelLabel: 'Keep grant',
      confirmLabel: 'Lapse and return to pool',
      destructive: true,
    })
    if (!agreed) return
    await grantRecords.update({ id: grant.id, status: staysOpen ? 'terminated' : 'cancelled' })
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
        {unearned > 0 && (
          <p>
            {count(unearned)} exercised {unearned === 1 ? 'share' : 'shares'} had never vested by
            then: the company can buy them back
          </p>
        )}
        {exercisable > 0 && urgency !== 'expired' && (
          <p>
            {count(exercisable)} {exercisable === 1 ? 'share' : 'shares'} still exercisable
          </p>
        )}
      </div>
      {canEdit && unvested > 0 && !(staysOpen && grant.status === 'terminated') && (
        <Button variant="outline" size="sm" onClick={lapse}>
          Lapse {count(unvested)} unvested → pool
        </Button>
      )}
    </section>
  )
}
