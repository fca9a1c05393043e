/*
 * Shows one stored fact of the round as a field and holds what is typed apart until the field is
 * left.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { numberText, typedNumber } from '#lib/number.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { useRoundFacts } from './useRoundFacts.ts'

interface FactInputProps {
  label: string
  name: 'arr' | 'cash' | 'burn'
}

/** What the company earns, has or spends, kept with the round once the field is left. */
export function FactInput({ label, name }: FactInputProps) {
  const { canEdit, activeRound } = useFundraiseState()
  const { facts, keep } = useRoundFacts()
  const stored = numberText(facts[name])
  // Undefined means untouched, so the stored value shows; an empty text is an edit and shows as
  // empty.
  const [typed, setTyped] = useState<string>()
  const { currency } = activeRound
  return (
    <Field label={label} disabled={!canEdit}>
      <NumericInput
        currency={currency}
        suffix={currency}
        allowNegative={name === 'burn'}
        value={typed ?? stored}
        onChange={setTyped}
        onLeave={() => {
          // Leaving without a change writes nothing, and text that gives no number clears the
          // fact.
          if (typed !== undefined && typed !== stored)
            keep({ [name]: typedNumber(typed) ?? undefined })
          setTyped(undefined)
        }}
      />
    </Field>
  )
}
