import { type ReactNode, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { numberText, typedNumber } from '#lib/number.ts'
import { useCompanyRate } from '../../currencies/useCompanyRate.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { bankAccounts } from '../choices.ts'
import { PayFromSelect, usePayingBanks, usualBank } from '../PayFromSelect.tsx'

interface StoredTerms {
  payment_date: Day
  payment_method: string
  bank_account_id: string | null
  currency: string
  exchange_rate: number | null
}

/** When, how, from where and in which currency a run pays, out of those in which something is owed. */
export function useRunTerms(
  companyId: string | null,
  owed: readonly { currency: string }[] = [],
  stored?: StoredTerms,
) {
  const { currency: own } = useFinanceFormats()
  const banks = usePayingBanks(companyId)
  const read = bankAccounts.useList(companyId).query
  const [typed, setTyped] = useState({
    day: stored ? stored.payment_date : (localToday() as Day | null),
    method: stored?.payment_method ?? 'bank_transfer',
    bank: stored?.bank_account_id,
    currency: stored?.currency,
    rate: numberText(stored?.exchange_rate),
  })
  const currencies = [...new Set(owed.map(({ currency }) => currency))].sort()
  const currency = typed.currency ?? (currencies.includes(own) ? own : currencies[0]) ?? own
  return {
    header: {
      payment_date: typed.day,
      payment_method: typed.method,
      bank_account_id: typed.bank ?? usualBank(banks, currency)?.id ?? null,
      currency,
      exchange_rate: currency === own ? null : typedNumber(typed.rate),
    },
    /** Before that, a run that needs no choice would be refused for having no bank account. */
    isReady: Boolean(read.data || read.error),
    rate: typed.rate,
    banks,
    currencies,
    set: (change: Partial<typeof typed>) => setTyped((now) => ({ ...now, ...change })),
  }
}

interface RunTermsFieldsProps {
  terms: ReturnType<typeof useRunTerms>
  methods: { value: string; label: string }[]
  /** What was chosen is owed in another currency. */
  onCurrencyChange: () => void
  className: string
  /** What narrows down the list below. */
  children: ReactNode
}

export function RunTermsFields({
  terms: { header, rate, banks, currencies, set },
  methods,
  onCurrencyChange,
  className,
  children,
}: RunTermsFieldsProps) {
  const { currency: own } = useFinanceFormats()
  const companyRate = useCompanyRate(header.currency, header.payment_date)
  return (
    <div className={cn('grid shrink-0 gap-3', className)}>
      <Field label="Payment date">
        <DatePicker
          value={header.payment_date}
          onValueChange={(day) =>
            // Nobody chose the rate of the day before: the new day has its own.
            set({ day, ...(typedNumber(rate) === companyRate && { rate: '' }) })
          }
        />
      </Field>
      <Field label="Method">
        <Select
          value={header.payment_method}
          options={methods}
          onValueChange={(method) => set({ method })}
        />
      </Field>
      <Field label="Pay from">
        <PayFromSelect
          banks={banks}
          value={header.bank_account_id}
          onValueChange={(bank) => set({ bank })}
        />
      </Field>
      {children}
      {currencies.length > 1 && (
        <Field label="Currency">
          <Select
            value={header.currency}
            options={currencies.map((value) => ({ value, label: value }))}
            onValueChange={(currency) => {
              set({ currency, rate: '' })
              onCurrencyChange()
            }}
          />
        </Field>
      )}
      {header.currency !== own && (
        <Field label={`${header.currency} for one ${own}`} optional>
          <NumericInput
            value={rate}
            placeholder={numberText(companyRate)}
            step="0.0001"
            noFormat
            onChange={(text) => set({ rate: text })}
          />
        </Field>
      )}
    </div>
  )
}
