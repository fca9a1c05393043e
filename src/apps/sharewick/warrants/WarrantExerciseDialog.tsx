import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import type { Day } from '#lib/day.ts'
import { costOf } from '#lib/fraction.ts'
import { toNumber } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { todayIsoDate } from '../frame/format/useRegionFormatters.ts'
import { changeCapTable } from '../records/changeCapTable.ts'
import { useShareClasses } from '../records/shareClasses.ts'
import { askAboutNewShares } from '../records/shareholders.ts'
import type { Warrant } from '../records/warrants.ts'
import { remaining } from './warrantStatuses.ts'

/** The holder pays the strike price and gets the shares. */
export function WarrantExerciseDialog({
  warrant,
  onClose,
}: {
  warrant: Warrant
  onClose: () => void
}) {
  const { companyId, format } = useEquity()
  const { shareClasses } = useShareClasses(companyId)
  const [shares, setShares] = useState(String(remaining(warrant)))
  const [date, setDate] = useState<Day | null>(todayIsoDate())
  const count = toNumber(shares)
  const shareClass = shareClasses.find(({ id }) => id === warrant.share_class_id)

  const recordExercise = async () => {
    if (count < 1 || count > remaining(warrant)) {
      return { shares: `Choose from 1 to ${format.formatNumber(remaining(warrant))} shares.` }
    }
    await askAboutNewShares(companyId, [{ classId: warrant.share_class_id, shares: count }])
    await changeCapTable(
      companyId,
      {
        type: 'warrant_exercise',
        warrantId: warrant.id,
        shares: count,
        date: date === todayIsoDate() ? null : date,
      },
      `Issued ${format.formatNumber(count)} shares to ${warrant.holder_name}`,
    )
  }

  return (
    <FormDialog
      title="Record exercise"
      description={`${warrant.holder_name} pays the strike price and gets ${shareClass?.name ?? 'shares'}.`}
      submitLabel="Issue shares"
      onSubmit={recordExercise}
      onClose={onClose}
    >
      <Field
        label="Shares"
        name="shares"
        help={`Paid: ${format.formatCurrency(costOf(count, warrant.strike_price))}`}
      >
        <NumericInput required value={shares} onChange={setShares} />
      </Field>
      <Field label="Date" name="date">
        <DatePicker required max={todayIsoDate()} value={date} onValueChange={setDate} />
      </Field>
    </FormDialog>
  )
}
