/*
 * Describes the editable fields of one deal as a register and lets RegisterDialog draw the form.
 * When it is saved, the changed fields go to changeDeal, together with two values derived from
 * them: the company's name and whether the probability departs from the stage's usual one.
 */
import { Handshake } from 'lucide-react'
import { formRecords } from '#core/registers/formRecords.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import type { Register } from '#core/registers/register.ts'
import { CompanyChoice } from '../parts/CompanyChoice.tsx'
import { MillionsInput } from '../parts/money.tsx'
import { optionsOf, roundTypes, sectors } from '../records/choices.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { DealRow } from '../records/rows.ts'

/**
 * Gives the message to show, or undefined if the value is fine. Both ends are allowed, so 0 and
 * 100 pass and 101 doesn't; an empty field passes too.
 */
const inPercent = (value: string) =>
  value && (Number(value) < 0 || Number(value) > 100) ? 'From 0 to 100.' : undefined

/** What is known of a deal, apart from what its panel changes at a press. */
export function EditDealDialog({ id, onClose }: { id: string; onClose: () => void }) {
  const { dealRowOf, companyOf, stageOf, changeDeal } = useDealFlowState()
  // If there is no row for this id, nothing is drawn.
  const deal = dealRowOf(id)
  if (!deal) return null
  const register: Register<DealRow> = {
    id: 'purselo-deal',
    noun: 'deal',
    icon: Handshake,
    hint: '',
    records: formRecords(
      () => undefined,
      (changedId, changed, seen) => {
        // The deal stores the company's name beside its id, so a change of company must write both
        // or the two would disagree. Without such a change the result goes unused.
        const company = companyOf(changed.company_id as string | undefined)
        // In a stage whose default is 20, entering 35 marks the probability as judged, and
        // entering 20 clears that mark.
        const usual = stageOf(deal.stage_id)?.defaultProbability
        changeDeal(
          changedId,
          {
            ...changed,
            ...('company_id' in changed && { company_name: company?.name ?? 'Unknown' }),
            ...('probability' in changed && {
              probability_judged: changed.probability !== usual,
            }),
          },
          seen,
        )
      },
    ),
    fields: [
      { key: 'title', label: 'Deal Title', required: true, isWide: true },
      { key: 'company_id', label: 'Company', input: CompanyChoice },
      { key: 'contact_name', label: 'Contact' },
      { key: 'round_type', label: 'Round Type', kind: 'choice', choices: optionsOf(roundTypes) },
      { key: 'sector', label: 'Sector', kind: 'choice', choices: optionsOf(sectors) },
      {
        key: 'check_size',
        label: 'Check Size ($M)',
        kind: 'decimal',
        blank: 0,
        input: MillionsInput,
      },
      { key: 'valuation', label: 'Valuation ($M)', kind: 'decimal', input: MillionsInput },
      {
        key: 'probability',
        label: 'Probability (%)',
        kind: 'decimal',
        blank: 0,
        check: inPercent,
      },
      { key: 'expected_close_date', label: 'Expected to close', kind: 'day' },
      { key: 'thesis_tags', label: 'Thesis tags', kind: 'tags', isWide: true },
      { key: 'lead_investor', label: 'Lead investor', kind: 'flag' },
    ],
  }
  return <RegisterDialog register={register} scopeId="fund" entry={deal} onClose={onClose} />
}
