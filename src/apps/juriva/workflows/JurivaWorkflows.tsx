/*
 * Hands the rule kinds of matters to the shared `AppRules`, along with the workspace and the right
 * to edit.
 */
import { AppRules } from '#core/rules/AppRules.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { matterRules } from './matterRuleKinds.ts'

/** What happens in matters by itself. */
export default function JurivaWorkflows() {
  const { workspaceId, canEdit } = useJuriva()
  return <AppRules kinds={matterRules} workspaceId={workspaceId} canEdit={canEdit} />
}
