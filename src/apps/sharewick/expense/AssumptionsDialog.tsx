import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { type Day, localToday } from '#lib/day.ts'
import type { FairValueAssumptions } from '#lib/grants/fairValue.ts'
import { numberText, roundTo, toNumber } from '#lib/number.ts'
import { attributions, toPercent } from './assumptions.ts'

interface AssumptionsDialogProps {
  assumptions: FairValueAssumptions
  onSave: (next: FairValueAssumptions, from: Day) => Promise<unknown>
  onClose: () => void
}

const rates = [
  {
    key: 'volatility',
    label: 'Volatility',
    help: 'Of comparable listed companies, per year.',
    most: 500,
  },
  {
    key: 'riskFree',
    label: 'Risk-free rate',
    help: 'Of government bonds that run as long as the expected term.',
    most: 100,
  },
  {
    key: 'dividendYield',
    label: 'Dividend yield',
    help: 'Usually 0 for a young company.',
    most: 100,
  },
  {
    key: 'forfeitureRate',
    label: 'Forfeiture rate',
    help: 'The part of awards lost each year by people who leave.',
    most: 100,
  },
] as const

export function AssumptionsDialog({ assumptions, onSave, onClose }: AssumptionsDialogProps) {
  const [typed, setTyped] = useState<Record<string, string>>(() =>
    Object.fromEntries(rates.map(({ key }) => [key, String(toPercent(assumptions[key]))])),
  )
  const [term, setTerm] = useState(numberText(assumptions.expectedTermYearsOverride))
  const [attribution, setAttribution] = useState(assumptions.attribution)

  const [from, setFrom] = useState<Day | null>(localToday())

  const save = async () => {
    if (!from) return { from: 'From which day on?' }
    const tooHigh = rates.find(({ key, most }) => toNumber(typed[key]) > most)
    if (tooHigh) return { [tooHigh.key]: `At most ${tooHigh.most}%.` }
    const rate = (key: string) => roundTo(toNumber(typed[key]) / 100, 12)
    const next = {
      volatility: rate('volatility'),
      riskFree: rate('riskFree'),
      dividendYield: rate('dividendYield'),
      forfeitureRate: rate('forfeitureRate'),
      attribution,
      ...(toNumber(term) > 0 && { expectedTermYearsOverride: toNumber(term) }),
    }
    await onSave(next, from)
  }

  return (
    <FormDialog
      title="Assumptions"
      description="For everyone who looks at this company’s expense."
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
    >
      {rates.map(({ key, label, help }) => (
        <Field key={key} label={label} name={key} help={help}>
          <NumericInput
            step="0.1"
            suffix="%"
            value={typed[key] ?? ''}
            onChange={(text) => setTyped((now) => ({ ...now, [key]: text }))}
          />
        </Field>
      ))}
      <Field
        label="Expected term"
        name="term"
        optional
        help="Blank: worked out from each grant’s vesting and expiry."
      >
        <NumericInput step="0.1" suffix="years" value={term} onChange={setTerm} />
      </Field>
      <Field
        label="Attribution"
        help={
          attribution === 'graded'
            ? 'Each vest over its own time of service: more cost early on.'
            : 'Each grant evenly until its last vest.'
        }
      >
        <SegmentedControl
          label="Attribution"
          options={attributions}
          value={attribution}
          onValueChange={setAttribution}
        />
      </Field>
      <Field
        label="For grants made from"
        name="from"
        className="col-span-2"
        help="Earlier ones keep what they were measured with, so months that are booked stay as they are. The forfeiture rate is an estimate for all."
      >
        <DatePicker value={from} onValueChange={setFrom} />
      </Field>
    </FormDialog>
  )
}
