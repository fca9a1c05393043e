/*
 * Collects the fields of a new deal, looks for an open deal that is the same, and hands the
 * finished record to `onAdd`. The form holds plain input values until `newDeal` builds the deal on
 * submit. The round, the sector and the lead flag of the last deal added are kept outside the
 * component, so they outlast the dialog and fill the next one.
 */
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { CompanyChoice } from '../parts/CompanyChoice.tsx'
import { MillionsInput } from '../parts/money.tsx'
import { refuseTwin } from '../parts/refuseTwin.ts'
import { optionsOf, roundTypes, sectors } from '../records/choices.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { FundCompany, FundDeal, FundStage } from '../records/records.ts'
import { isSameDeal } from '../records/sameRecord.ts'
import { type DealForm, newDeal } from './newDeal.ts'

interface AddDealDialogProps {
  companies: readonly FundCompany[]
  stages: readonly FundStage[]
  /** Where the deal begins; in the first stage without it. */
  defaultStageId?: string
  /**
   * Chosen in advance when given, though the field can still be changed.
   */
  companyId?: string
  onAdd: (deal: FundDeal) => void
  onClose: () => void
}

/** The next deal is often of the same kind. */
let kept = { roundType: 'Seed', sector: 'SaaS', leadInvestor: false }

export function AddDealDialog({
  companies,
  stages,
  defaultStageId,
  companyId = '',
  onAdd,
  onClose,
}: AddDealDialogProps) {
  const { deals, handleDealClick } = useDealFlowState()
  // The kept values are read once, when the dialog mounts; a later change to `kept` does not touch
  // a form that is already open.
  const [form, setForm] = useState<DealForm>({
    title: '',
    companyId,
    checkSize: '',
    valuation: '',
    ...kept,
  })
  // Merges into the latest state, so two changes in a row do not undo each other.
  const set = (change: Partial<DealForm>) => setForm((before) => ({ ...before, ...change }))
  const add = async () => {
    const { roundType, sector, leadInvestor } = form
    const deal = newDeal(form, { companies, stages, defaultStageId })
    // Only active deals are compared, so a deal that was passed on can be entered again.
    const twin = deals.find((one) => one.outcome === 'active' && isSameDeal(one, deal))
    // Closes this dialog before the existing deal is opened, so that the form does not stay over
    // it.
    const show = () => {
      onClose()
      if (twin) handleDealClick(twin.id)
    }
    // Awaited before the next two lines: if it rejects, nothing is kept for next time and no deal
    // is added. A form without a company skips this step.
    if (form.companyId) await refuseTwin(twin?.title, show)
    kept = { roundType, sector, leadInvestor }
    onAdd(deal)
  }
  return (
    <FormDialog title="Add New Deal" submitLabel="Add Deal" onSubmit={add} onClose={onClose}>
      <Field label="Deal Title" className="col-span-2">
        <Input
          value={form.title}
          placeholder="Acme Seed"
          onValueChange={(title) => set({ title })}
        />
      </Field>
      <Field label="Company" className="col-span-2">
        <CompanyChoice
          value={form.companyId}
          placeholder="Select company"
          onChange={(companyId) => set({ companyId })}
        />
      </Field>
      <Field label="Round Type">
        <Select
          value={form.roundType}
          onValueChange={(roundType) => set({ roundType })}
          options={optionsOf(roundTypes)}
        />
      </Field>
      <Field label="Sector">
        <Select
          value={form.sector}
          onValueChange={(sector) => set({ sector })}
          options={optionsOf(sectors)}
        />
      </Field>
      <Field label="Check Size ($M)">
        <MillionsInput
          value={form.checkSize}
          placeholder="2.0"
          onChange={(checkSize) => set({ checkSize })}
        />
      </Field>
      <Field label="Valuation ($M)">
        <MillionsInput
          value={form.valuation}
          placeholder="20"
          onChange={(valuation) => set({ valuation })}
        />
      </Field>
      <Checkbox
        label="Lead investor"
        checked={form.leadInvestor}
        onCheckedChange={(leadInvestor) => set({ leadInvestor })}
        className="col-span-2"
      />
    </FormDialog>
  )
}
