/*
 * Shows the company register as a view and swaps in two parts of its own: `CompanyDialog` for the
 * form and the shared `open` for a clicked row.
 */
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'
import { CompanyDialog } from './CompanyDialog.tsx'
import { companies } from './companyRegister.tsx'

/** Every company that the fund looks at. */
export default function Companies() {
  // The dialog gets only an id, which is undefined for a new company.
  const { workspaceId, canEdit, open } = useDealFlowState()
  return (
    <RegisterView
      register={companies}
      scopeId={workspaceId}
      canEdit={canEdit}
      dialog={(company, close) => <CompanyDialog id={company?.id} onClose={close} />}
      onOpen={({ id }) => open({ kind: 'company', id })}
    />
  )
}
