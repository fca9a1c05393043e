/*
 * Hands the contract rule kinds, the current workspace and the user's right to edit to the shared
 * AppRules.
 */
import { AppRules } from '#core/rules/AppRules.tsx'
import { usePactora } from '../parts/usePactora.ts'
import { contractRules } from './contractRuleKinds.ts'

/** What happens to contracts by itself. */
export default function ContractRules() {
  const { workspaceId, canEdit } = usePactora()
  return <AppRules kinds={contractRules} workspaceId={workspaceId} canEdit={canEdit} />
}
