import { RegisterView } from '#core/registers/RegisterView.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'
import { companies } from './companyRegister.tsx'

/** Every company that the fund looks at. */
export default function Companies() {
  const { workspaceId, canEdit, open } = useDealFlowState()
  return (
    <RegisterView
      register={companies}
      scopeId={workspaceId}
      canEdit={canEdit}
      onOpen={({ id }) => open({ kind: 'company', id })}
    />
  )
}
