import type { ReactNode } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import type { GrantForm } from '#lib/grants/editGrant.ts'
import { stockAwardTypes } from '#lib/grants/grant.ts'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import { optionsOf } from '../parts/optionsOf.ts'
import { TermField } from '../parts/TermField.tsx'
import { grantStatuses, typeOptions } from './grantWords.ts'
import { type Recipient, RecipientFields } from './RecipientFields.tsx'
import { useExpiredValuation } from './useExpiredValuation.ts'

export type GrantBasicsForm = Pick<
  GrantForm,
  | 'recipientName'
  | 'recipientEmail'
  | 'sharesGranted'
  | 'grantType'
  | 'grantDate'
  | 'grantDateFmv'
  | 'strikePrice'
  | 'status'
> &
  Pick<Recipient, 'employeeId'>

interface GrantBasicsProps {
  value: GrantBasicsForm
  isNew?: boolean
  onChange: (change: Partial<GrantBasicsForm>) => void
  /** Further fields of the same kind. */
  children?: ReactNode
}

/** Who gets how much, when and at which price. An empty date is today, and an empty status an offer. */
export function GrantBasics({ value, isNew, onChange, children }: GrantBasicsProps) {
  const expired = useExpiredValuation(value.grantDate || undefined)
  const changeValue = (grantDateFmv: string) =>
    onChange({
      grantDateFmv,
      // New options are priced at what a share is worth, until somebody types another price.
      ...(isNew && value.strikePrice === value.grantDateFmv && { strikePrice: grantDateFmv }),
    })

  return (
    <>
      {isNew ? (
        <RecipientFields value={value} onChange={onChange} />
      ) : (
        <div className="grid grid-cols-2 gap-4">
          <Field label="Recipient" name="recipientName">
            <Input
              autoFocus
              value={value.recipientName}
              onValueChange={(recipientName) => onChange({ recipientName })}
            />
          </Field>
          <Field label="E-mail" name="recipientEmail" optional>
            <Input
              type="email"
              value={value.recipientEmail}
              onValueChange={(recipientEmail) => onChange({ recipientEmail })}
            />
          </Field>
        </div>
      )}
      <div className="grid grid-cols-3 max-sm:grid-cols-2 gap-4">
        <Field label="Shares" name="sharesGranted">
          <NumericInput
            value={value.sharesGranted}
            onChange={(sharesGranted) => onChange({ sharesGranted })}
          />
        </Field>
        <Field label="Kind" name="grantType">
          <Select
            options={typeOptions}
            value={value.grantType}
            onValueChange={(grantType) => onChange({ grantType })}
          />
        </Field>
        <Field label="Grant date" name="grantDate">
          <DatePicker
            required
            value={value.grantDate || localToday()}
            onValueChange={(day) => onChange({ grantDate: day ?? '' })}
          />
        </Field>
        <TermField term="fair_market_value" label="Value per share on that day" name="grantDateFmv">
          <MoneyInput perShare value={value.grantDateFmv} onChange={changeValue} />
        </TermField>
        {!stockAwardTypes.includes(value.grantType) && (
          <TermField
            term="strike_price"
            label="Strike price"
            name="strikePrice"
            help={isNew && !value.strikePrice && expired}
          >
            <MoneyInput
              perShare
              value={value.strikePrice}
              onChange={(strikePrice) => onChange({ strikePrice })}
            />
          </TermField>
        )}
        <Field label="Status" name="status">
          <Select
            options={optionsOf(grantStatuses)}
            value={value.status || 'offered'}
            onValueChange={(status) => onChange({ status })}
          />
        </Field>
        {children}
      </div>
    </>
  )
}
