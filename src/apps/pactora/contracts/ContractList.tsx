import { FileText } from 'lucide-react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { contractStatuses, contractTypes } from '#lib/contracts/contracts.ts'
import { type Contract, contracts } from '../records/contracts.ts'

const register = defineRegister<Contract>({
  id: 'contract',
  noun: 'contract',
  icon: FileText,
  hint: 'What the company has agreed on, and what it is about to.',
  records: contracts,
  isLong: true,
  fields: [
    { key: 'title', label: 'Title', required: true, isWide: true },
    { key: 'contract_number', label: 'Number', width: 110, form: 'change' },
    {
      key: 'contract_type',
      label: 'Type',
      kind: 'choice',
      choices: Object.entries(contractTypes).map(([value, { label }]) => ({ value, label })),
      initial: 'nda',
      width: 150,
    },
    { key: 'expiration_date', label: 'Expires', kind: 'day', width: 130 },
  ],
  statuses: { column: 'status', values: contractStatuses },
})

export default function ContractList() {
  const { currentWorkspace } = useWorkspace()
  return (
    <RegisterView
      register={register}
      scopeId={currentWorkspace?.id}
      canEdit={reaches(currentWorkspace?.role, 'editor')}
    />
  )
}
