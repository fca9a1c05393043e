import { useRef } from 'react'
import { confirm } from '#core/ui/confirm.tsx'
import { hasErrors } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { grantVesting } from '#lib/grants/vesting.ts'
import { withTerms } from '#lib/notes/grantNotes.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFields } from '../parts/useFields.ts'
import { grantRecords, type OptionGrant } from '../records/grants.ts'
import { GrantFields } from './GrantFields.tsx'
import { changedGrantRow, draftOf, draftProblems } from './grantDraft.ts'

interface GrantEditDialogProps {
  grant: OptionGrant
  /** The same person's other live grants. */
  others: OptionGrant[]
  /** Asks about those once this grant's last day was changed. */
  onLeave: (lastDay: Day | null, before: string | null) => void
  onClose: () => void
}

export function GrantEditDialog({ grant, others, onLeave, onClose }: GrantEditDialogProps) {
  const { format } = useEquity()
  const [draft, change] = useFields(() => draftOf(grant))
  /** Their last day until now, where other grants still have it. */
  const othersEnd = useRef<string | null>(undefined)
  const lastDay = draft.terminationDate

  const save = async () => {
    const problems = draftProblems(draft, grant, format.formatNumber)
    if (hasErrors(problems)) return problems
    const changed = changedGrantRow(draft, grant)
    const vested = (row: OptionGrant) => grantVesting(withTerms(row), localToday()).vestedShares
    const [before, after] = [vested(grant), vested({ ...grant, ...changed } as OptionGrant)]
    const takesBack = after < before && changed.termination_date === grant.termination_date
    if (takesBack) {
      const agreed = await confirm({
        title: `Take back what ${grant.recipient_name} has earned?`,
        description: `${format.formatNumber(before)} shares had vested by today. With these terms it is ${format.formatNumber(after)}.`,
        confirmLabel: 'Save anyway',
        destructive: true,
      })
      if (!agreed) throw new Error('Nothing was saved.')
    }
    await grantRecords.update({ id: grant.id, ...changed })
    const concernsOthers =
      lastDay !== grant.termination_date &&
      others.some(({ termination_date }) => termination_date !== lastDay)
    othersEnd.current = concernsOthers ? grant.termination_date : undefined
  }

  return (
    <FormDialog
      size="lg"
      title={`Edit the grant of ${grant.recipient_name}`}
      submitLabel="Save"
      onSubmit={save}
      onClose={() =>
        othersEnd.current === undefined ? onClose() : onLeave(lastDay, othersEnd.current)
      }
      className="grid-cols-1"
    >
      <GrantFields draft={draft} onChange={change} />
    </FormDialog>
  )
}
