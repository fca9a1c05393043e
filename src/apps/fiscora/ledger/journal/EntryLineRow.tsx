import { X } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { bookedDigits } from '#lib/currency.ts'
import type { LedgerAccount } from '#lib/ledger/accounts.ts'
import type { FormLine } from '#lib/ledger/journal.ts'
import { roundTo, toNumber } from '#lib/number.ts'
import { isResult } from '#lib/reports/balances.ts'
import type { DimensionTag } from '../../dimensions/useTags.ts'
import { AccountPicker } from '../accounts/AccountPicker.tsx'
import { JournalLineDetails } from './JournalLineDetails.tsx'
import type { LineChoices } from './lineChoices.ts'

export const lineGrid =
  'grid grid-cols-[1.5rem_minmax(9rem,3fr)_minmax(5rem,2fr)_minmax(7rem,9rem)_minmax(7rem,9rem)_4rem] items-center gap-2 px-2'

interface EntryLineRowProps {
  line: FormLine
  index: number
  accounts: readonly LedgerAccount[]
  /** Of the entry's currency, after the point. */
  currency: string
  choices: LineChoices
  tags: readonly DimensionTag[]
  onChange: (changes: Partial<FormLine>) => void
  /** After an amount was typed, when the other lines may follow it. */
  onAmount: (side: 'debit' | 'credit', amount: number) => void
  onRemove?: () => void
  /** Tab on the last field, where the entry goes on. */
  onNext?: () => void
}

export function EntryLineRow({
  line,
  index,
  accounts,
  currency,
  choices,
  tags,
  onChange,
  onAmount,
  onRemove,
  onNext,
}: EntryLineRowProps) {
  const number = index + 1
  const account = accounts.find(({ id }) => id === line.account_id)
  const amount = (side: 'debit' | 'credit') => (
    <AmountCell
      label={`${side === 'debit' ? 'Debit' : 'Credit'} of line ${number}`}
      value={line[side]}
      currency={currency}
      // While it is typed, other lines stay as they are.
      onType={(value) =>
        onChange(value > 0 ? { debit: 0, credit: 0, [side]: value } : { [side]: value })
      }
      onLeave={(value) => value > 0 && onAmount(side, value)}
      onNext={side === 'credit' ? onNext : undefined}
    />
  )
  return (
    <div data-line className={`${lineGrid} h-11 border-t first-of-type:border-t-0`}>
      <span className="text-center text-muted-foreground text-xs tabular-nums">{number}</span>
      <AccountPicker
        aria-label={`Account of line ${number}`}
        accounts={accounts}
        value={line.account_id}
        onValueChange={(account_id) => onChange({ account_id })}
      />
      <Input
        aria-label={`Memo of line ${number}`}
        value={line.description ?? ''}
        onValueChange={(description) => onChange({ description: description || null })}
      />
      {amount('debit')}
      {amount('credit')}
      <div className="flex">
        <JournalLineDetails
          line={line}
          number={number}
          choices={choices}
          tags={tags}
          isTagged={account !== undefined && isResult(account)}
          onChange={onChange}
        />
        {onRemove && (
          <IconButton
            icon={X}
            size="icon-sm"
            label={`Remove line ${number}`}
            tabIndex={-1}
            onClick={onRemove}
          />
        )}
      </div>
    </div>
  )
}

interface AmountCellProps {
  label: string
  value: number
  currency: string
  onType: (amount: number) => void
  onLeave: (amount: number) => void
  onNext?: () => void
}

/** An amount finer than its currency stays as it is, until the form says so. */
const amountText = (value: number, digits: number) =>
  value === 0 ? '' : roundTo(value, digits) === value ? value.toFixed(digits) : String(value)

function AmountCell({ label, value, currency, onType, onLeave, onNext }: AmountCellProps) {
  // "0." is on its way to an amount, which the number alone would lose.
  const [typed, setTyped] = useState('')
  const leave = () => {
    setTyped('')
    onLeave(value)
  }
  return (
    <NumericInput
      aria-label={label}
      value={toNumber(typed) === value ? typed : amountText(value, bookedDigits(currency))}
      currency={currency}
      className="[&_input]:text-right"
      onChange={(text) => {
        setTyped(text)
        onType(toNumber(text))
      }}
      onLeave={leave}
      onKeyDown={(event) => {
        if (event.key !== 'Tab' || event.shiftKey || !onNext) return
        event.preventDefault()
        leave()
        onNext()
      }}
    />
  )
}
