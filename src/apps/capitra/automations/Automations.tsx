/*
 * Shows the rule list for the user's own round, with the kinds from `ruleKinds.ts`, or an
 * explanation in its place while sample data is shown.
 */
import { Workflow } from 'lucide-react'
import { AppRules } from '#core/rules/AppRules.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useDesk } from '../frame/desk.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { automationKinds } from './ruleKinds.ts'

/** What happens in a round by itself. */
export default function Automations() {
  const { workspaceId, canEdit, isSample } = useFundraiseState()
  const { ask } = useDesk()
  // Returns before `AppRules` is drawn, so a sample round never shows rules. The button has its
  // label only where a workspace exists.
  if (isSample) {
    return (
      <EmptyState
        icon={Workflow}
        title="Samples set off nothing"
        description="In your own round, letters, tasks and follow-ups can come by themselves."
        actionLabel={workspaceId ? 'Set up your round' : undefined}
        onAction={() => ask({ kind: 'round' })}
        className="m-auto"
      />
    )
  }
  return (
    <>
      <AppRules kinds={automationKinds} workspaceId={workspaceId} canEdit={canEdit} />
      <p className="text-muted-foreground text-xs">
        Slack messages and reports by rule are not in force.
      </p>
    </>
  )
}
