import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { type EarnedLot, isStockAward } from '#lib/grants/grant.ts'
import {
  exercisedUnvested,
  lostEarlyVests,
  postTerminationDeadline,
  unvestedAtLeaving,
} from '#lib/grants/leaving.ts'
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
  const { companyId, format } = useEquity()
  const [lastDay, setLastDay] = useState(proposed)
  const [keepsEarly, setKeepsEarly] = useState(true)
  const hadLeft = grants.some((grant) => grant.termination_date)
  const lost = lastDay
    ? grants.flatMap((grant) => lostEarlyVests(grant, lastDay, localToday()))
    : []

  const save = async () => {
    if (!lastDay && !hadLeft) return { lastDay: 'Enter the last day.' }
    await endService({
      companyId,
      grantIds: grants.map(({ id }) => id),
      lastDay,
      eventId,
      keepsEarly: keepsEarly && lost.length > 0,
    })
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
      {lastDay && lost.length > 0 && (
        <Checkbox
          label="What vested early stays theirs"
          description={`${lost.map(({ shares, day }) => `${format.formatNumber(shares)} shares of ${format.formatDate(day)}`).join(', ')}, after this last day. Kept, they vest on the last day; otherwise they are lost.`}
          checked={keepsEarly}
          onCheckedChange={(checked) => setKeepsEarly(checked)}
        />
      )}
      {lastDay ? (
        <Consequences grants={grants} lastDay={lastDay} keepsEarly={keepsEarly} />
      ) : (
        hadLeft && <p className="text-muted-foreground">All of these grants go on vesting.</p>
      )}
    </FormDialog>
  )
}

/** What is left of each grant when vesting ends on a day. */
function Consequences({
  grants,
  lastDay,
  keepsEarly,
}: {
  grants: TermedGrant[]
  lastDay: Day
  keepsEarly: boolean
}) {
  const { format } = useEquity()
  const count = format.formatNumber
  const ended = grants.map((grant) => leavingOn(grant, lastDay, keepsEarly))
  const unearned = ended.filter((grant) => exercisedUnvested(grant) > 0)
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
          {ended.map((grant) => {
            const { vestedShares } = grantVesting(grant, lastDay)
            const deadline = isStockAward(grant) ? undefined : postTerminationDeadline(grant)
            return (
              <tr key={grant.id}>
                <td>
                  {grantTypes[grant.grant_type ?? 'nso']?.short} of{' '}
                  {format.formatDate(grant.grant_date)}
                </td>
                <td className="text-right">{count(vestedShares)}</td>
                <td className="text-right">{count(unvestedAtLeaving(grant))}</td>
                <td className="text-right">{deadline ? format.formatDate(deadline) : '—'}</td>
              </tr>
            )
          })}
        </tbody>
      </table>
      <p className="text-muted-foreground">What never vests is back in the pool the day after.</p>
      {unearned.map((grant) => (
        <Notice key={grant.id} tone="warning">
          {count(exercisedUnvested(grant))} shares that were exercised of the{' '}
          {grantTypes[grant.grant_type ?? 'nso']?.short} of {format.formatDate(grant.grant_date)}{' '}
          had never vested by then. The company can buy them back: record that as a transfer.
        </Notice>
      ))}
    </div>
  )
}

/** A grant as it will stand. */
function leavingOn(grant: TermedGrant, lastDay: Day, keepsEarly: boolean): TermedGrant {
  const lost = keepsEarly ? lostEarlyVests(grant, lastDay, localToday()) : []
  const lots = Array.isArray(grant.early_vests) ? (grant.early_vests as unknown as EarnedLot[]) : []
  const isLost = ({ day }: EarnedLot) => lost.some((lot) => lot.day === day)
  const early_vests = lots.map((lot) => (isLost(lot) ? { ...lot, day: lastDay } : { ...lot }))
  return { ...grant, termination_date: lastDay, early_vests }
}
