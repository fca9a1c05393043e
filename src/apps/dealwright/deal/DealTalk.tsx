/*
 * Shows a deal's pinned note, if there is one, and the discussion below it. Sample data gets a
 * hint to sign in instead of the discussion. `LiveTalk` is a component of its own so that its
 * comments hook runs just when there is a real discussion to load.
 */
import { MessageSquare } from 'lucide-react'
import { Discussion } from '#core/talk/Discussion.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import type { Deal } from '#lib/deals/deal.ts'
import { useCrm } from '../records/crm.ts'
import { useDealComments } from './dealComments.ts'
import { MarkedText } from './MarkedText.tsx'

/** What colleagues say about a deal, below its pinned note. */
export function DealTalk({ deal }: { deal: Deal }) {
  const { isSample, userId, workspaceId } = useCrm()
  return (
    <div className="flex flex-col gap-3 pt-4">
      {deal.notes && (
        <div className="rounded-md bg-warning-tint px-3 py-2">
          <p className="font-medium text-xs">Pinned Note</p>
          <p className="whitespace-pre-wrap">{deal.notes}</p>
        </div>
      )}
      {isSample ? (
        <EmptyHint
          icon={MessageSquare}
          title="Comments need an account"
          hint="Sign in to talk about a deal with your colleagues."
        />
      ) : (
        <LiveTalk dealId={deal.id} userId={userId} workspaceId={workspaceId ?? ''} />
      )}
    </div>
  )
}

/**
 * Made once outside the components, so `Discussion` receives the same object and the same render
 * function at each render.
 */
const look = { hasMentions: true, renderText: (text: string) => <MarkedText text={text} /> }

interface LiveTalkProps {
  dealId: string
  userId: string
  workspaceId: string
}

/**
 * Deleting is offered for a comment whose author is the current user, and for no others.
 */
function LiveTalk({ dealId, userId }: LiveTalkProps) {
  return (
    <Discussion
      list={useDealComments(dealId)}
      hint="Start a discussion about this deal"
      placeholder="Add a comment... Type @ to mention teammates"
      isTitled={false}
      look={look}
      mayDelete={({ authorId }) => authorId === userId}
    />
  )
}
