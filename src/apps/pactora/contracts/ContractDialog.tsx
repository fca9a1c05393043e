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
  const [form, setForm] = useState(() => formOf(contract))
  const fields = {
    data: form,
    update: ((field, value) => setForm((held) => ({ ...held, [field]: value }))) as Parameters<
      typeof ContractDetailsStep
    >[0]['update'],
  }
  const save = async () => {
    const mistakes = mistakesIn(form)
    if (Object.values(mistakes).some(Boolean)) return mistakes
    await contracts.save(contract, { ...rowOf(form), workspace_id: contract.workspace_id })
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
