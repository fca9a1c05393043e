import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'
import { companies } from './companyRegister.tsx'

interface CompanyDialogProps {
  /** The one to change; a new one without it. */
  id?: string
  onClose: () => void
}

export function CompanyDialog({ id, onClose }: CompanyDialogProps) {
  const { workspaceId = '', companyRowOf } = useDealFlowState()
  return (
    <RegisterDialog
      register={{ ...companies, noun: 'Company' }}
      scopeId={workspaceId}
      entry={id ? companyRowOf(id) : undefined}
      onClose={onClose}
    />
  )
}
