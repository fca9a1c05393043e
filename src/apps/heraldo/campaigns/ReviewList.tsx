/*
 * Lists the approvals of the current workspace as cards, and opening a card leads to the campaign
 * it belongs to. The query goes through QueryView, which is given the texts for failure and for an
 * empty list, so the grid only has to deal with loaded rows.
 */
import { Stamp } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { approvals } from '../records/approvals.ts'
import { ApprovalCard } from './ApprovalCard.tsx'

/** Everything that waits for a second pair of eyes, and what they said. */
export default function ReviewList() {
  const { workspaceId } = useMarketing()
  const { open } = useFrame()
  // Asks for the whole workspace, not for one campaign or reviewer. The workspace may still be
  // undefined here, and the hook is called all the same.
  const { query } = approvals.useList(workspaceId)
  return (
    <QueryView
      query={query}
      failure="The reviews could not be loaded."
      empty={
        <EmptyState
          icon={Stamp}
          title="Nothing to review"
          description="Ask for a review beside a campaign: from then on only what was approved goes out."
        />
      }
    >
      {(list) => (
        <div className="grid grid-cols-1 gap-3 lg:grid-cols-2">
          {list.map((approval) => (
            <ApprovalCard
              key={approval.id}
              approval={approval}
              onOpen={() => open(`campaign/${approval.campaign_id}`)}
            />
          ))}
        </div>
      )}
    </QueryView>
  )
}
