/*
 * Invites the user to start the first round; without `onCreateRound` the button's props are left
 * out and the text stands alone.
 */
import { MessagesSquare } from 'lucide-react'
import { EmptyState } from '#core/ui/EmptyState.tsx'

export const NegotiationEmptyState = ({ onCreateRound }: { onCreateRound?: () => unknown }) => (
  <EmptyState
    icon={MessagesSquare}
    title="No negotiation rounds"
    description="Start a negotiation round to track redlines, comments, and changes between parties."
    {...(onCreateRound && { actionLabel: 'Start Round 1', onAction: onCreateRound })}
  />
)
