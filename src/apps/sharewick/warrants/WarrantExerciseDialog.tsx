import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { netShares } from '#lib/equity/warrants.ts'
import { costOf } from '#lib/fraction.ts'
import { valuationOn } from '#lib/grants/fairValue.ts'
import { numberText, toNumber } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import { changeCapTable } from '../records/changeCapTable.ts'
import { useShareClasses } from '../records/shareClasses.ts'
import { askAboutNewShares } from '../records/shareholders.ts'
import { useValuations } from '../records/valuations.ts'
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
  const [entryId] = useState(() => crypto.randomUUID())
  const [shares, setShares] = useState(String(remaining(warrant)))
  const [date, setDate] = useState<Day | null>(localToday())
  const count = toNumber(shares)
  const isNet = warrant.exercise_type === 'net'
  const { valuations } = useValuations(companyId)
  const [typedValue, setTypedValue] = useState<string>()
  const latest = valuationOn(valuations, date ?? localToday())?.fmv_per_share
  const fairValue = typedValue ?? numberText(latest || null)
  const issued = isNet ? netShares(count, warrant.strike_price, toNumber(fairValue)) : count
  const shareClass = shareClasses.find(({ id }) => id === warrant.share_class_id)

  const recordExercise = async () => {
    if (count < 1 || count > remaining(warrant)) {
      return { shares: `Choose from 1 to ${format.formatNumber(remaining(warrant))} shares.` }
    }
    await askAboutNewShares(companyId, [{ classId: warrant.share_class_id, shares: issued }])
    await changeCapTable(
      companyId,
      {
        type: 'warrant_exercise',
        warrantId: warrant.id,
        shares: count,
        date: date === localToday() ? null : date,
        ...(isNet && { fairValue: toNumber(fairValue) }),
      },
      `Issued ${format.formatNumber(issued)} shares to ${warrant.holder_name}`,
      entryId,
    )
  }

  return (
    <FormDialog
      title="Record exercise"
      description={
        isNet
          ? `${warrant.holder_name} pays with a part of the shares and gets the others.`
          : `${warrant.holder_name} pays the strike price and gets ${shareClass?.name ?? 'shares'}.`
      }
      submitLabel="Issue shares"
      onSubmit={recordExercise}
      onClose={onClose}
    >
      <Field
        label="Shares"
        name="shares"
        help={
          isNet
            ? `Issued: ${format.formatNumber(issued)}. Nothing is paid.`
            : `Paid: ${format.formatCurrency(costOf(count, warrant.strike_price))}`
        }
      >
        <NumericInput required value={shares} onChange={setShares} />
      </Field>
      {isNet && (
        <Field label="Value of one share" name="fairValue" help="On the day of the exercise.">
          <MoneyInput perShare required value={fairValue} onChange={setTypedValue} />
        </Field>
      )}
      <Field label="Date" name="date">
        <DatePicker
          required
          min={warrant.issue_date}
          max={localToday()}
          value={date}
          onValueChange={setDate}
        />
      </Field>
    </FormDialog>
  )
}
