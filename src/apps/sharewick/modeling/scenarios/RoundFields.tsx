import { ArrowLeftRight, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { OwnershipRow } from '#lib/equity/scenarios/computeRoundScenario.ts'
import type { PoolTiming, ScenarioRound } from '#lib/equity/scenarios/scenarioRound.ts'
import {
  type RoundField,
  type RoundResult,
  validateRoundField,
} from '#lib/equity/scenarios/simulateRounds.ts'
import { toNumber } from '#lib/number.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { MoneyInput } from '../../parts/MoneyInput.tsx'
import { useFigures } from '../../parts/useFigures.ts'

interface RoundFieldsProps {
  round: ScenarioRound
  result: RoundResult | undefined
  /** Who may sell. */
  holders: readonly OwnershipRow[]
  onChange: (change: Partial<ScenarioRound>) => void
  /** Missing for the only round. */
  onRemove?: () => void
}

const timings: { value: PoolTiming; label: string }[] = [
  { value: 'post_money', label: 'After the money' },
  { value: 'pre_money', label: 'Before the money' },
]

/** The terms of one round, and what they come to. */
export function RoundFields({ round, result, holders, onChange, onRemove }: RoundFieldsProps) {
  const { secondary } = round
  return (
    <fieldset aria-label={round.name} className="flex flex-col gap-3 px-4 py-3">
      <div className="grid @4xl:grid-cols-[minmax(7rem,1fr)_repeat(4,minmax(0,1fr))_auto] @xl:grid-cols-3 grid-cols-2 items-start gap-3">
        <Field label="Round">
          <Input maxLength={60} value={round.name} onValueChange={(name) => onChange({ name })} />
        </Field>
        <RoundNumber round={round} field="raiseAmount" label="Raise Amount" onChange={onChange} />
        <RoundNumber
          round={round}
          field="preMoneyValuation"
          label="Pre-Money Valuation"
          onChange={onChange}
        />
        <RoundNumber
          round={round}
          field="optionPoolExpansion"
          label="Pool Expansion (% post)"
          onChange={onChange}
        />
        <Field label="Pool is made">
          <Select
            options={timings}
            value={round.poolTiming ?? 'post_money'}
            onValueChange={(poolTiming) => onChange({ poolTiming })}
          />
        </Field>
        <div className="flex gap-0.5 @xl:pt-6.5">
          <IconButton
            icon={ArrowLeftRight}
            label={secondary ? 'Remove the secondary sale' : 'Add a secondary sale'}
            className={secondary && 'text-primary'}
            onClick={() =>
              onChange({ secondary: secondary ? undefined : { amount: 0, sellerId: '' } })
            }
          />
          <IconButton
            icon={Trash2}
            label="Remove round"
            disabled={!onRemove}
            onClick={() => onRemove?.()}
          />
        </div>
      </div>
      {secondary && (
        <SecondaryFields round={round} result={result} holders={holders} onChange={onChange} />
      )}
      {result && <RoundSummary result={result} />}
    </fieldset>
  )
}

interface RoundNumberProps {
  round: ScenarioRound
  field: RoundField
  label: string
  onChange: (change: Partial<ScenarioRound>) => void
}

function RoundNumber({ round, field, label, onChange }: RoundNumberProps) {
  const [typed, setTyped] = useState<string>()
  // What was typed explains the figure only as long as nobody has set another one.
  const entered = validateRoundField(field, typed)
  const isOwn = typed !== undefined && entered.value === round[field]
  const { error } = isOwn ? entered : validateRoundField(field, round[field])
  const input = {
    value: isOwn && !typed ? '' : String(round[field]),
    onChange: (text: string) => {
      setTyped(text)
      onChange({ [field]: validateRoundField(field, text).value })
    },
  }
  return (
    <Field label={label} error={error}>
      {field === 'optionPoolExpansion' ? (
        <NumericInput {...input} step="any" suffix="%" />
      ) : (
        <MoneyInput {...input} />
      )}
    </Field>
  )
}

/** Shares that the round's investors buy from a holder: nothing new is issued for them. */
function SecondaryFields({
  round: { secondary = { amount: 0, sellerId: '' } },
  result,
  holders,
  onChange,
}: Omit<RoundFieldsProps, 'onRemove'>) {
  const { format } = useEquity()
  const sellers = holders
    .filter(({ type, currentShares }) => type !== 'pool' && currentShares > 0)
    .map(({ id, name, currentShares }) => ({
      value: id,
      text: name,
      detail: format.formatNumber(currentShares),
    }))
  const sold = result?.secondaryShares ?? 0
  return (
    <div className="grid @4xl:grid-cols-5 @xl:grid-cols-3 grid-cols-2 items-start gap-3">
      <Field label="Secondary sale" help={sold > 0 && `${format.formatNumber(sold)} shares`}>
        <MoneyInput
          value={String(secondary.amount || '')}
          onChange={(amount) => onChange({ secondary: { ...secondary, amount: toNumber(amount) } })}
        />
      </Field>
      <Field label="Sold by" className="col-span-2">
        <Combobox
          options={sellers}
          value={secondary.sellerId || null}
          placeholder="Choose a holder…"
          onValueChange={(sellerId) => onChange({ secondary: { ...secondary, sellerId } })}
        />
      </Field>
    </div>
  )
}

function RoundSummary({ result }: { result: RoundResult }) {
  const { format } = useEquity()
  const { formatPrice } = useFigures()
  if (!(result.pricePerShare > 0)) {
    return (
      <p role="status" className="text-warning text-xs">
        {result.round.preMoneyValuation > 0
          ? 'A pool this large leaves nothing of the company for those who own it now.'
          : 'Without a pre-money valuation the round has no price and issues no shares.'}
      </p>
    )
  }
  const figures = [
    `${formatPrice(result.pricePerShare)} a share`,
    `${format.formatNumber(result.newShares)} new shares`,
    ...(result.poolShares > 0 ? [`${format.formatNumber(result.poolShares)} for the pool`] : []),
    `${format.formatCurrency(result.postMoneyValuation)} post-money`,
  ]
  return <p className="text-muted-foreground text-xs tabular-nums">{figures.join(' · ')}</p>
}
