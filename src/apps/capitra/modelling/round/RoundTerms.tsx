/*
 * Edits the terms of a simulated round without holding them: values come in through `terms` and
 * each edit goes out through `onChange`, for the owner to merge. The company's own figures take
 * another path, as `FactInput` gets only a name and a label and nothing of it passes through
 * `onChange`.
 */
import { useId } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { numberText } from '#lib/number.ts'
import { FactInput } from '../FactInput.tsx'
import type { TermSet } from './termSets.ts'

interface RoundTermsProps {
  currency: string
  /**
   * An amount or valuation of 0 is handed to its input as null, not as a zero, and a cleared input
   * comes back as 0, since `Number('')` is 0. The option pool keeps its 0 visible, because no new
   * pool is a real choice.
   */
  terms: Omit<TermSet, 'id'>
  /** False where the round's own figures are in another currency. */
  hasFacts: boolean
  className?: string
  /**
   * Carries only the field that was touched, so the receiver must spread it over the current terms
   * and not replace them.
   */
  onChange: (change: Partial<TermSet>) => void
}

/**
 * The keys double as the names given to `FactInput`. `Object.entries` widens them to plain
 * strings, hence the cast below.
 */
const own = { arr: 'Revenue of a year', cash: 'Cash now', burn: 'Spent a month, net' } as const

/** The terms that somebody tries, and what the company earns and spends. */
export function RoundTerms({ currency, terms, hasFacts, className, onChange }: RoundTermsProps) {
  const id = useId()
  // A pool entry is capped at 99 percent before it is passed on, so typing 120 stores 99 and some
  // part of the company is left for the other holders.
  return (
    <Panel title="Terms" className={className}>
      <div className="grid grid-cols-1 gap-4 @lg/view:grid-cols-2">
        <Field label="New money">
          <NumericInput
            currency={currency}
            suffix={currency}
            value={numberText(terms.raiseAmount || null)}
            onChange={(text) => onChange({ raiseAmount: Number(text) })}
          />
        </Field>
        <Field label="Pre-money valuation">
          <NumericInput
            currency={currency}
            suffix={currency}
            value={numberText(terms.preMoneyValuation || null)}
            onChange={(text) => onChange({ preMoneyValuation: Number(text) })}
          />
        </Field>
        <Field label="New option pool" help="Its part of all shares after the round.">
          <NumericInput
            suffix="%"
            value={numberText(terms.optionPoolExpansion)}
            onChange={(text) => onChange({ optionPoolExpansion: Math.min(99, Number(text)) })}
          />
        </Field>
        <div className="flex flex-col gap-1.5">
          <span id={id} className="font-medium text-sm">
            The pool is made
          </span>
          <SegmentedControl
            label="The pool is made"
            options={[
              { value: 'pre_money', label: 'Before the money' },
              { value: 'post_money', label: 'After it' },
            ]}
            value={terms.poolTiming}
            onValueChange={(poolTiming) => onChange({ poolTiming })}
          />
        </div>
      </div>
      {hasFacts && (
        <div className="grid grid-cols-1 gap-4 border-t pt-4 @lg/view:grid-cols-3">
          {Object.entries(own).map(([key, label]) => (
            <FactInput key={key} name={key as keyof typeof own} label={label} />
          ))}
        </div>
      )}
    </Panel>
  )
}
