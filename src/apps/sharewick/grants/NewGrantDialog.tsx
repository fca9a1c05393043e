import { useState } from 'react'
import { useFilledIn } from '#core/ai/useFilledIn.ts'
import { hasErrors } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { toast } from '#core/ui/toast.tsx'
import { localToday } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { ExtractionResult } from '../intake/extraction/extractionResult.ts'
import { QuickFillFromDocument } from '../intake/extraction/QuickFillFromDocument.tsx'
import { useFields } from '../parts/useFields.ts'
import { grantRecords } from '../records/grants.ts'
import { BudgetEffect } from './BudgetEffect.tsx'
import { GrantFields } from './GrantFields.tsx'
import {
  draftProblems,
  fillGrantDraft,
  type GrantDraft,
  newDraft,
  newGrantRow,
} from './grantDraft.ts'
import { grantTypes } from './grantWords.ts'
import type { Recipient } from './RecipientFields.tsx'
import { useExpiredValuation } from './useExpiredValuation.ts'
import { useGrantPrice } from './useGrantPrice.ts'

interface NewGrantDialogProps {
  /** Whom the grant is for, where that is known. */
  recipient?: Recipient
  onAdded?: () => unknown
  onClose: () => void
}

/** Issues one grant. What was typed stays until it is saved. */
export function NewGrantDialog({ recipient, onAdded, onClose }: NewGrantDialogProps) {
  const { companyId, settings } = useEquity()
  const [id] = useState(() => crypto.randomUUID())
  const [fields, setTyped] = useFields<Partial<GrantDraft>>(recipient ?? {})
  // What one letter said and another doesn't is as if it had never been typed.
  const typed: typeof fields = Object.fromEntries(
    Object.entries(fields).filter(([, value]) => value !== undefined),
  )
  const usualType = settings.equity.defaultGrantType.toLowerCase()
  const blank = newDraft(usualType in grantTypes ? usualType : undefined)
  const filledIn = useFilledIn<Partial<GrantDraft>>(typed, setTyped, blank)
  const draft = { ...blank, ...useGrantPrice(typed.grantDate), ...typed }

  const expired = useExpiredValuation(typed.grantDate)

  const fill = (result: ExtractionResult) => {
    // A letter's price stands above the proposed one.
    const name = result.grant?.recipient_name || result.shareholder?.name
    let count = 0
    filledIn.fill(
      (open) => {
        const taken = fillGrantDraft({ ...blank, ...open }, result)
        count = Object.keys(taken).length
        return taken
      },
      { about: name },
    )
    if (count === 0) toast.warning('No grant fields detected — try a clearer document.')
    else toast.success(`Filled ${plural(count, 'field')} from the document.`)
  }

  const save = async () => {
    const problems = draftProblems(draft)
    if (problems.strikePrice && expired) {
      problems.strikePrice = `${expired} ${problems.strikePrice}`
    }
    if (hasErrors(problems)) return problems
    await grantRecords.add({ ...newGrantRow(draft, companyId, localToday()), id })
    onAdded?.()
  }

  return (
    <FormDialog
      size="lg"
      title="New grant"
      submitLabel="Add grant"
      aside={
        <BudgetEffect
          shares={toNumber(draft.sharesGranted)}
          subBudgetId={draft.notes.terms?.subBudgetId}
        />
      }
      onSubmit={save}
      onClose={onClose}
      className="grid-cols-1"
    >
      <QuickFillFromDocument onResult={fill} hint="A grant letter or a board resolution." />
      <GrantFields isNew draft={draft} onChange={setTyped} />
    </FormDialog>
  )
}
