/*
 * Hands one approval to a colleague who then decides instead. The choice is narrowed to those who
 * may take it, and nothing is sent until one is picked.
 */
import { useState } from 'react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { ChoiceInput } from '#core/ui/ChoiceInput.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import type { Contract } from '../records/contracts.ts'
import { type ContractApproval, delegateApproval } from './approvals.ts'

interface DelegateDialogProps {
  approval: ContractApproval
  contract: Contract
  onClose: () => void
}

/** Somebody else decides in place of whoever was asked. */
export function DelegateDialog({ approval, contract, onClose }: DelegateDialogProps) {
  const [delegateTo, setDelegateTo] = useState<string>()
  // Leaves out guests, the approver who has it now, whoever asked for it, and everybody who wrote
  // in the contract. An admin handing on somebody else's request can therefore pick themselves,
  // unless one of these applies to them.
  const colleagues = useColleagues().filter(
    ({ role, userId }) =>
      role !== 'guest' &&
      userId !== approval.approver_id &&
      userId !== approval.requested_by &&
      !contract.writers.includes(userId),
  )
  // With no colleague left, the placeholder says so and the button stays disabled. The check
  // inside onSubmit also narrows the type, since the choice starts out undefined.
  return (
    <FormDialog
      title="Pass on"
      description="They decide instead, and hear of it now."
      size="sm"
      canSubmit={delegateTo !== undefined}
      onSubmit={async () => {
        if (delegateTo) await delegateApproval({ id: approval.id, delegateTo })
      }}
      onClose={onClose}
    >
      <Field label="To" help="Nobody decides about what they wrote or asked for.">
        <ChoiceInput
          choices={colleagues.map(({ userId, name }) => ({ value: userId, label: name }))}
          value={delegateTo ?? null}
          placeholder={colleagues.length > 0 ? 'Choose a colleague' : 'Nobody else can decide'}
          onChange={setDelegateTo}
        />
      </Field>
    </FormDialog>
  )
}
