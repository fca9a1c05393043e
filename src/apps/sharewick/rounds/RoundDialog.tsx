import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useFilledIn } from '#core/ai/useFilledIn.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { localToday } from '#lib/day.ts'
import { weightedAverageBases } from '#lib/equity/antiDilution.ts'
import { isPool, poolSize, poolToGrow } from '#lib/equity/fullyDiluted.ts'
import { standingEntries } from '#lib/equity/reopenRound.ts'
import { toNumber, wholeShares } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { AntiDilutionTable } from '../classes/AntiDilutionTable.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { ExtractionResult } from '../intake/extraction/extractionResult.ts'
import { QuickFillFromDocument } from '../intake/extraction/QuickFillFromDocument.tsx'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import { TermField } from '../parts/TermField.tsx'
import { useCapTable } from '../parts/useCapTable.ts'
import { useFields } from '../parts/useFields.ts'
import { type FundingRound, roundRecords } from '../records/rounds.ts'
import { useShareClasses } from '../records/shareClasses.ts'
import { roundEntries } from '../records/transactions.ts'
import { ClosingEffect } from './ClosingEffect.tsx'
import { closingForm, outcomeOfClosing } from './closingProposal.ts'
import { PoolDilutionImpact } from './PoolDilutionImpact.tsx'
import {
  fillRoundForm,
  formOfRound,
  newPool,
  postMoneyOf,
  readRoundForm,
  roundStatusOptions,
} from './roundForm.ts'
import { roundStatuses } from './roundStatuses.ts'

interface RoundDialogProps {
  /** None plans a new round. */
  round?: FundingRound
  onClose: () => void
}

/** The terms of a round, typed or taken from its term sheet. */
export function RoundDialog({ round, onClose }: RoundDialogProps) {
  const { company, companyId } = useEquity()
  const { shareClasses } = useShareClasses(companyId)
  const [form, set] = useFields(() => formOfRound(round))
  const filledIn = useFilledIn(form, set)
  const isClosed = round?.status === 'closed'
  const { data: ledger } = useQuery(roundEntries(companyId))
  const isDated = round && isClosed && !(ledger && standingEntries(round.id, ledger).length === 0)
  const statuses = isClosed ? ['closed'] : roundStatusOptions(!round)
  const { data: capital } = useCapTable()
  const price = toNumber(form.price_per_share)
  const shares = toNumber(form.shares_issued)
  const postMoney = postMoneyOf({ ...form, post_money_valuation: '' })
  const pools = shareClasses.filter(isPool).map(({ id, name }) => ({ value: id, label: name }))
  const firstPool = company.option_pool_authorized > 0 ? 'The option pool' : 'A new pool'
  const pool = poolToGrow(shareClasses, form.pool_target)?.id ?? newPool
  const founders = capital?.table.groups.find(({ key }) => key === 'founders')
  const baseline = capital?.table.fullyDilutedShares ?? 0
  const increase = toNumber(form.pool_increase_shares)
  const poolNow = poolSize(shareClasses, company.option_pool_authorized)
  const after = useMemo(() => {
    if (!capital || isClosed) return undefined
    const terms = readRoundForm({ ...form, pool_target: pool }, round)
    const planned = { id: 'planned', updated_at: '', ...round, ...terms } as FundingRound
    const { option_pool_authorized: optionPoolAuthorized } = company
    const given = { optionPoolAuthorized, today: localToday() }
    return outcomeOfClosing(closingForm(planned, capital), planned, capital, given)
  }, [form, pool, round, capital, isClosed, company])
  const foundersAfter = after?.table.groups.find(({ key }) => key === 'founders')
  const newShares = isClosed
    ? form.type === 'priced'
      ? shares || wholeShares(toNumber(form.raised_amount), price)
      : 0
    : (after?.table.fullyDilutedShares ?? baseline + increase) - baseline - increase
  // What a closed round brought is among today's shares.
  const sharesBefore = isClosed ? baseline - increase - newShares : baseline
  const poolBefore = isClosed ? Math.max(0, poolNow - increase) : poolNow

  const fill = ({ round: extracted }: ExtractionResult) => {
    if (!extracted) {
      toast.warning('No round / term-sheet data detected.')
      return
    }
    let count = 0
    filledIn.fill(
      (open) => {
        const filled = fillRoundForm(open, extracted, round)
        count = filled.count
        return filled.form
      },
      { about: extracted.name },
    )
    if (count === 0) {
      toast.warning(
        round ? 'No new fields detected.' : "Couldn't read any new fields from this document.",
      )
    } else toast.success(`Filled ${plural(count, 'field')} from the document.`)
  }

  const save = async () => {
    const values = readRoundForm({ ...form, pool_target: pool }, round)
    if (!values.name) return { name: 'Every round has a name.' }
    await roundRecords.save(round, { company_id: companyId, ...values })
  }

  return (
    <FormDialog
      title={round ? `Terms of ${round.name}` : 'Plan a round'}
      size="lg"
      submitLabel={round ? 'Save' : 'Add round'}
      onSubmit={save}
      onClose={onClose}
    >
      {isClosed ? (
        <Notice className="col-span-2">
          {isDated
            ? 'This round is closed. Its shares are in the ledger; changing the terms here moves none.'
            : 'This round was recorded as closed and issued no shares. Its investors’ shares are added under Stakeholders.'}
        </Notice>
      ) : (
        <QuickFillFromDocument
          className="col-span-2"
          hint="A term sheet fills what is still empty."
          onResult={fill}
        />
      )}
      <Field label="Name" name="name">
        <Input
          autoFocus
          required
          placeholder="Series A"
          value={form.name}
          onValueChange={(name) => set({ name })}
        />
      </Field>
      <Field label="Status" name="status">
        <Select
          disabled={isClosed}
          options={statuses.map((value) => ({ value, label: roundStatuses[value]?.label }))}
          value={form.status}
          onValueChange={(status) => set({ status })}
        />
      </Field>
      {!round && form.status === 'closed' && (
        <Notice className="col-span-2" title="Recorded for your history">
          It issues no shares: those of its investors are added under Stakeholders. To have the
          round issue them and convert SAFEs, choose “Open” and close it then.
        </Notice>
      )}
      <SegmentedControl
        label="Type of round"
        className="col-span-2"
        options={[
          { value: 'priced', label: 'Priced: sells shares' },
          { value: 'convertible', label: 'Convertible: SAFEs or notes' },
        ]}
        value={form.type}
        onValueChange={(type) => set({ type })}
      />
      <Field label="Amount raised" name="raised_amount">
        <MoneyInput
          value={form.raised_amount}
          onChange={(raised_amount) => set({ raised_amount })}
        />
      </Field>
      <Field
        label="Date"
        name="round_date"
        help={
          isDated &&
          'Its shares stand in the ledger on this day. Take back the closing to change it.'
        }
      >
        <DatePicker
          disabled={isDated}
          value={form.round_date}
          onValueChange={(round_date) => set({ round_date, dateIsChosen: true })}
        />
      </Field>
      {form.type === 'priced' ? (
        <>
          <TermField
            term="pre_money_valuation"
            label="Pre-money valuation"
            name="pre_money_valuation"
          >
            <MoneyInput
              value={form.pre_money_valuation}
              onChange={(pre_money_valuation) => set({ pre_money_valuation })}
            />
          </TermField>
          <TermField
            term="post_money_valuation"
            label="Post-money valuation"
            name="post_money_valuation"
          >
            <MoneyInput
              placeholder={postMoney > 0 ? String(postMoney) : undefined}
              value={form.post_money_valuation}
              onChange={(post_money_valuation) => set({ post_money_valuation })}
            />
          </TermField>
          <TermField
            term="price_per_share"
            label="Price per share"
            name="price_per_share"
            help={
              form.status !== 'closed' && 'Worked out when the round closes, unless it is agreed.'
            }
          >
            <MoneyInput
              perShare
              value={form.price_per_share}
              onChange={(price_per_share) => set({ price_per_share })}
            />
          </TermField>
          <Field label="Shares issued" name="shares_issued">
            <NumericInput
              value={form.shares_issued}
              onChange={(shares_issued) => set({ shares_issued })}
            />
          </Field>
          {capital && !isClosed && price > 0 && shares > 0 && (
            <AntiDilutionTable
              className="col-span-2"
              shareClasses={shareClasses}
              newRoundPrice={price}
              newRoundShares={shares}
              {...weightedAverageBases(capital.table)}
            />
          )}
        </>
      ) : (
        <>
          <TermField term="valuation_cap" label="Valuation cap" name="valuation_cap">
            <MoneyInput
              value={form.valuation_cap}
              onChange={(valuation_cap) => set({ valuation_cap })}
            />
          </TermField>
          <TermField term="discount" label="Discount" name="discount_percent">
            <NumericInput
              step="any"
              suffix="%"
              value={form.discount_percent}
              onChange={(discount_percent) => set({ discount_percent })}
            />
          </TermField>
        </>
      )}
      <TermField term="lead_investor" label="Lead investor" name="lead_investor">
        <Input
          value={form.lead_investor}
          onValueChange={(lead_investor) => set({ lead_investor })}
        />
      </TermField>
      <TermField term="pool_increase" label="Option pool increase" name="pool_increase_shares">
        <NumericInput
          suffix="shares"
          value={form.pool_increase_shares}
          onChange={(pool_increase_shares) => set({ pool_increase_shares })}
        />
      </TermField>
      {increase > 0 && (
        <>
          <Field label="The pool grows" name="pool_timing">
            <Select
              options={[
                { value: 'pre_money', label: 'Before the new money' },
                { value: 'post_money', label: 'After the new money' },
              ]}
              value={form.pool_timing}
              onValueChange={(pool_timing) => set({ pool_timing })}
            />
          </Field>
          {/* A choice that changes once the pools are read would count as typed. */}
          {capital && (
            <>
              <Field label="Pool" name="pool_target">
                <Select
                  options={pools.length > 0 ? pools : [{ value: newPool, label: firstPool }]}
                  value={pool}
                  onValueChange={(pool_target) => set({ pool_target })}
                />
              </Field>
              <PoolDilutionImpact
                className="col-span-2"
                baselineFdShares={sharesBefore}
                newRoundShares={newShares}
                poolIncreaseShares={increase}
                currentPoolShares={poolBefore}
                poolTiming={form.pool_timing === 'post_money' ? 'post_money' : 'pre_money'}
                founderShares={founders?.subtotal.totalSecurities ?? 0}
                founderSharesAfter={foundersAfter?.subtotal.totalSecurities}
                applied={isClosed}
              />
            </>
          )}
        </>
      )}
      {capital && after && increase === 0 && (
        <ClosingEffect capital={capital} after={after} className="col-span-2" />
      )}
      <Field label="Notes" name="notes" optional className="col-span-2">
        <Textarea value={form.notes} onChange={(event) => set({ notes: event.target.value })} />
      </Field>
    </FormDialog>
  )
}
