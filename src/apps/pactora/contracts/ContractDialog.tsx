import { useState } from 'react'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { type Contract, contracts } from '../records/contracts.ts'
import { ContractDetailsStep } from '../wizard/ContractDetailsStep.tsx'
import { ContractTermsStep } from '../wizard/ContractTermsStep.tsx'
import { formOf, mistakesIn, rowOf } from '../wizard/contractForm.ts'

interface ContractDialogProps {
  contract: Contract
  onClose: () => void
}

/** Changes what is known of a contract. Only what differs is written. */
export function ContractDialog({ contract, onClose }: ContractDialogProps) {
  // As it was when the dialog opened: what a colleague changes meanwhile would be taken back.
  const [opened] = useState(contract)
  const [form, setForm] = useState(() => formOf(opened))
  const fields = {
    data: form,
    update: ((field, value) => setForm((held) => ({ ...held, [field]: value }))) as Parameters<
      typeof ContractDetailsStep
    >[0]['update'],
  }
  const save = async () => {
    const mistakes = mistakesIn(form)
    if (Object.values(mistakes).some(Boolean)) return mistakes
    await contracts.save(opened, { ...rowOf(form), workspace_id: opened.workspace_id })
  }
  return (
    <FormDialog
      size="lg"
      title="Edit contract"
      submitLabel="Save"
      className="flex flex-col items-stretch"
      onSubmit={save}
      onClose={onClose}
    >
      <ContractDetailsStep {...fields} />
      <ContractTermsStep {...fields} />
    </FormDialog>
  )
}
