import { hasErrors } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { useFields } from '../parts/useFields.ts'
import { grantRecords, type OptionGrant } from '../records/grants.ts'
import { GrantFields } from './GrantFields.tsx'
import { changedGrantRow, draftOf, draftProblems } from './grantDraft.ts'

export function GrantEditDialog({ grant, onClose }: { grant: OptionGrant; onClose: () => void }) {
  const [draft, change] = useFields(() => draftOf(grant))

  const save = async () => {
    const problems = draftProblems(draft, grant)
    if (hasErrors(problems)) return problems
    await grantRecords.update({ id: grant.id, ...changedGrantRow(draft, grant) })
  }

  return (
    <FormDialog
      size="lg"
      title={`Edit the grant of ${grant.recipient_name}`}
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
      className="grid-cols-1"
    >
      <GrantFields draft={draft} onChange={change} />
    </FormDialog>
  )
}
