/*
 * Lets the sequences of a workspace be managed through the general rules view, narrowed to the
 * kinds that are sequences. A sample round gets an explanation in place of the rules. Whoever may
 * edit also gets a button that asks the desk for the form to add investors.
 */
import { ListPlus, Mails } from 'lucide-react'
import { AppRules } from '#core/rules/AppRules.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { sequenceKinds } from '../automations/ruleKinds.ts'
import { useDesk } from '../frame/desk.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** Letters that follow each other by themselves, until somebody answers. */
export default function Sequences() {
  const { workspaceId, canEdit, isSample } = useFundraiseState()
  const { ask } = useDesk()
  // Returns before the rules view is mounted, so a sample never renders it. The label for setting
  // up a round is passed only when there is a workspace.
  if (isSample) {
    return (
      <EmptyState
        icon={Mails}
        title="Samples get no mail"
        description="In your own round, a sequence writes to somebody until they answer."
        actionLabel={workspaceId ? 'Set up your round' : undefined}
        onAction={() => ask({ kind: 'round' })}
        className="m-auto"
      />
    )
  }
  // The form is asked for with an empty list of investors, as none has been picked on this screen.
  return (
    <>
      {canEdit && (
        <div className="flex flex-wrap items-center gap-3">
          <p className="min-w-0 flex-1 text-muted-foreground">
            A sequence ends for whoever answers, says no, or asks for no more.
          </p>
          <Button
            variant="outline"
            size="sm"
            onClick={() => ask({ kind: 'sequence', investorIds: [] })}
          >
            <ListPlus aria-hidden /> Add investors to a sequence
          </Button>
        </div>
      )}
      <AppRules kinds={sequenceKinds} workspaceId={workspaceId} canEdit={canEdit} />
    </>
  )
}
