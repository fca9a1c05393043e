import { type FormEvent, useState } from 'react'
import { callOutside } from '#core/outside/callOutside.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideInput } from '#core/outside/OutsideForm.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { bookedDigits } from '#lib/currency.ts'
import type { PersonGrant } from '#lib/equity/personEquity.ts'
import { costOf } from '#lib/fraction.ts'
import { readTypedNumber } from '#lib/numericText.ts'
import { countText, priceText } from '../portalFormats.ts'

const methods = [
  { value: 'bank_transfer', label: 'Bank transfer' },
  { value: 'check', label: 'Check' },
  { value: 'cash', label: 'Cash' },
]

interface ExerciseFormProps {
  grant: PersonGrant
  company: { name: string; currency: string }
  sessionToken: string
  onDone: () => void
  onCancel: () => void
}

/** The holder asks to buy shares with vested options. The company answers. */
export function ExerciseForm({
  grant,
  company,
  sessionToken,
  onDone,
  onCancel,
}: ExerciseFormProps) {
  const [shares, setShares] = useState(countText(grant.sharesExercisable))
  const [method, setMethod] = useState('bank_transfer')
  const [error, setError] = useState<string>()
  const [busy, setBusy] = useState(false)
  // These pages write counts in one way for everybody.
  const { number, problem } = readTypedNumber(shares, 'en-US')
  const count = Number(number)
  const cost = costOf(count, grant.strikePrice, bookedDigits(company.currency))
  const isPossible = count >= 1 && count <= grant.sharesExercisable

  const ask = async (event: FormEvent) => {
    event.preventDefault()
    if (!isPossible || busy) return
    setBusy(true)
    setError(undefined)
    try {
      await callOutside('sharewick-my-exercise', {
        body: { grant_id: grant.id, shares: count, payment_method: method },
        session: sessionToken,
        failure: 'Your request could not be sent. Please try again.',
      })
      onDone()
    } catch (failure) {
      setError((failure as Error).message)
    } finally {
      setBusy(false)
    }
  }

  return (
    <form onSubmit={ask} className="flex flex-col gap-4 rounded-2xl border bg-card p-4">
      <h2 className="font-semibold text-lg">Exercise options</h2>
      <div className="flex flex-col gap-1.5 text-base">
        <label htmlFor="options" className="font-medium">
          How many?
        </label>
        <OutsideInput
          autoFocus
          id="options"
          inputMode="numeric"
          value={shares}
          onChange={(event) => setShares(event.target.value)}
          aria-invalid={!isPossible}
          aria-describedby="options-help"
        />
        {problem && <span className="text-destructive text-sm">{problem}</span>}
        <span id="options-help" className="text-muted-foreground text-sm">
          Up to {countText(grant.sharesExercisable)}, at{' '}
          {priceText(grant.strikePrice, company.currency)} each.
        </span>
      </div>
      <fieldset className="flex flex-col gap-2">
        <legend className="mb-1.5 font-medium text-base">How will you pay?</legend>
        {methods.map(({ value, label }) => (
          <label key={value} className="flex min-h-11 items-center gap-3 text-base">
            <input
              type="radio"
              name="method"
              checked={method === value}
              onChange={() => setMethod(value)}
              className="size-5 accent-primary"
            />
            {label}
          </label>
        ))}
      </fieldset>
      {isPossible && (
        <p className="text-base">
          You pay <strong>{priceText(cost, company.currency)}</strong> once {company.name} has
          approved it. Tax may come on top.
        </p>
      )}
      {error && (
        <Notice tone="destructive" className="text-base">
          {error}
        </Notice>
      )}
      <OutsideButton type="submit" disabled={!isPossible} busy={busy}>
        Send the request
      </OutsideButton>
      <OutsideButton variant="plain" onClick={onCancel}>
        Cancel
      </OutsideButton>
    </form>
  )
}
