import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import type { Day } from '#lib/day.ts'
import { isStockAward } from '#lib/grants/grant.ts'
import { postTerminationDeadline } from '#lib/grants/leaving.ts'
import { grantVesting } from '#lib/grants/vesting.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { endService } from '../records/grants.ts'
import { grantTypes } from './grantWords.ts'
import type { TermedGrant } from './useGrantBook.ts'

interface LeaveDialogProps {
  name: string
  /** All live grants of this person. */
  grants: TermedGrant[]
  lastDay: Day | null
  /** The notice of the staff records that this settles. */
  eventId?: string
  onSaved?: () => unknown
  onClose: () => void
}

/** Ends the vesting of all that someone was granted, and says beforehand what that means. */
export function LeaveDialog({
  name,
  grants,
  lastDay: proposed,
  eventId,
  onSaved,
  onClose,
}: LeaveDialogProps) {
  const { companyId } = useEquity()
  const [lastDay, setLastDay] = useState(proposed)
  const hadLeft = grants.some((grant) => grant.termination_date)

  const save = async () => {
    if (!lastDay && !hadLeft) return { lastDay: 'Enter the last day.' }
    await endService({ companyId, grantIds: grants.map(({ id }) => id), lastDay, eventId })
    onSaved?.()
  }

  return (
    <FormDialog
      title={`${name} leaves`}
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
      className="grid-cols-1"
    >
      <Field
        label="Last day at the company"
        name="lastDay"
        help={hadLeft ? 'Empty the field if they stay after all.' : undefined}
        className="w-56"
      >
        <DatePicker value={lastDay} onValueChange={setLastDay} />
      </Field>
      {lastDay ? (
        <Consequences grants={grants} lastDay={lastDay} />
      ) : (
        hadLeft && <p className="text-muted-foreground">All of these grants go on vesting.</p>
      )}
    </FormDialog>
  )
}

/** What is left of each grant when vesting ends on a day. */
function Consequences({ grants, lastDay }: { grants: TermedGrant[]; lastDay: Day }) {
  const { format } = useEquity()
  const count = format.formatNumber
  return (
    <div className="flex flex-col gap-2">
      <table aria-label="What follows" className="w-full tabular-nums">
        <thead className="text-left text-muted-foreground text-xs [&_th]:pb-1.5 [&_th]:font-medium">
          <tr>
            <th>Grant</th>
            <th className="text-right">Vested by then</th>
            <th className="text-right">Never vests</th>
            <th className="text-right">Exercise until</th>
          </tr>
        </thead>
        <tbody className="[&_td]:border-t [&_td]:py-1.5">
          {grants.map((grant) => {
            const leaving = { ...grant, termination_date: lastDay }
            const { vestedShares, unvestedShares } = grantVesting(leaving, lastDay)
            const deadline = isStockAward(grant) ? undefined : postTerminationDeadline(leaving)
            return (
              <tr key={grant.id}>
                <td>
                  {grantTypes[grant.grant_type ?? 'nso']?.short} of{' '}
                  {format.formatDate(grant.grant_date)}
                </td>
                <td className="text-right">{count(vestedShares)}</td>
                <td className="text-right">{count(unvestedShares)}</td>
                <td className="text-right">{deadline ? format.formatDate(deadline) : '—'}</td>
              </tr>
            )
          })}
        </tbody>
      </table>
      <p className="text-muted-foreground">What never vests is back in the pool the day after.</p>
    </div>
  )
}
