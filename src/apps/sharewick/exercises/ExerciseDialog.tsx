import { useMemo, useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { fairValueToday } from '#lib/grants/fairValue.ts'
import { toNumber } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFigures } from '../parts/useFigures.ts'
import { useGrants } from '../records/grants.ts'
import { useValuations } from '../records/valuations.ts'
import { ExerciseTaxBreakdown } from './ExerciseTaxBreakdown.tsx'
import { exerciseChoices } from './exerciseChoices.ts'
import { useExerciseRequests } from './exerciseRequests.ts'
import { useIsMine } from './useIsMine.ts'
import { useTaxEstimate } from './useTaxEstimate.ts'

const paymentMethods = [
  { value: 'cash' as const, label: 'Cash' },
  { value: 'bank_transfer' as const, label: 'Bank transfer' },
  { value: 'check' as const, label: 'Check' },
]
type PaymentMethod = (typeof paymentMethods)[number]['value']

/** Asks for an exercise, one's own or on behalf of a holder, with what it will cost them. */
export function ExerciseDialog({
  grantId: proposed = null,
  onClose,
}: {
  grantId?: string | null
  onClose: () => void
}) {
  const { companyId, format, canEdit } = useEquity()
  const { formatPrice } = useFigures()
  const { grants } = useGrants(companyId)
  const { valuations } = useValuations(companyId)
  const { requests, createRequest, askForExercise } = useExerciseRequests(companyId)
  const estimateTax = useTaxEstimate()
  const [grantId, setGrantId] = useState(proposed)
  const [shares, setShares] = useState('')
  const [method, setMethod] = useState<PaymentMethod>('cash')
  const [email, setEmail] = useState<string>()
  const [day, setDay] = useState(localToday)

  const isMine = useIsMine()
  const choices = useMemo(
    () => exerciseChoices(grants, requests, day),
    [grants, requests, day],
  ).filter(({ grant }) => canEdit || isMine(grant))
  const choice = choices.find(({ grant }) => grant.id === grantId)
  const count = toNumber(shares)
  const priced = choice && {
    shares: count,
    strike_price_at_request: choice.grant.strike_price,
    fmv_at_request: fairValueToday(choice.grant, valuations, day),
  }

  const submit = async () => {
    if (!choice || !priced) return { grant: 'Whose options are exercised?' }
    if (!(count >= 1) || count > choice.most) {
      return { shares: `Choose from 1 to ${format.formatNumber(choice.most)} options.` }
    }
    if (!canEdit) {
      const wish = { grant_id: choice.grant.id, shares: count, payment_method: method }
      return void (await askForExercise(wish))
    }
    await createRequest({
      ...priced,
      company_id: companyId,
      grant_id: choice.grant.id,
      payment_method: method,
      exercise_date: day,
      requested_by_email: (email ?? choice.grant.recipient_email)?.trim() || null,
    })
  }

  return (
    <FormDialog
      title="Request an exercise"
      description="It changes nothing until it is approved."
      submitLabel="Submit request"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Grant" name="grant" className="col-span-2">
        <Combobox
          options={choices.map(({ grant, most }) => ({
            value: grant.id,
            text: grant.recipient_name,
            keywords: grant.recipient_email ?? '',
            detail: `${format.formatNumber(most)} at ${formatPrice(grant.strike_price)}`,
          }))}
          value={grantId}
          onValueChange={setGrantId}
          placeholder="Choose a holder"
          searchPlaceholder="Search grants"
          emptyText="No grant has options that can be exercised then."
        />
      </Field>
      <Field
        label="Options"
        name="shares"
        help={choice && `Up to ${format.formatNumber(choice.most)} on that day.`}
      >
        <NumericInput value={shares} onChange={setShares} />
      </Field>
      <Field label="Payment" name="payment_method">
        <Select options={paymentMethods} value={method} onValueChange={setMethod} />
      </Field>
      {canEdit && (
        <Field
          label="Asked on"
          name="exercise_date"
          help="This day counts, whenever it is approved."
        >
          <DatePicker
            required
            max={localToday()}
            value={day}
            onValueChange={(chosen) => chosen && setDay(chosen)}
          />
        </Field>
      )}
      {canEdit && (
        <Field label="Requested by" name="email" optional>
          <Input
            type="email"
            value={email ?? choice?.grant.recipient_email ?? ''}
            onValueChange={setEmail}
          />
        </Field>
      )}
      {priced && count > 0 && (
        <div className="col-span-2 rounded-md bg-muted p-3">
          <ExerciseTaxBreakdown estimate={estimateTax(priced, choice.grant)} />
        </div>
      )}
    </FormDialog>
  )
}
