/*
 * Shows one ticket with its header, conversation, composer and details. useTicket gives the ticket
 * and one update function, which the subject, the composer and the details share for their
 * changes. The reply draft is held up here because two children need it: Composer edits it, and
 * Conversation puts a withdrawn reply back into it. The measured width of the section decides
 * whether the details stand beside the conversation or take its place.
 */
import { ArrowLeft, Eye, PanelRight } from 'lucide-react'
import { useState } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { useWidth } from '#core/ui/useWidth.ts'
import { useWorkspaceOf } from '#core/workspaces/useWorkspaceOf.ts'
import { readBoolean } from '#lib/read.ts'
import { useHelpdeskAgents } from '../records/agents.ts'
import { useAgentPresence } from '../records/aroundTicket.ts'
import { useHelpdesk } from '../records/desk.ts'
import type { Ticket, TicketChange } from '../records/tickets.ts'
import { Composer } from './Composer.tsx'
import { Conversation } from './Conversation.tsx'
import { TicketFacts } from './TicketFacts.tsx'
import { useReplyDraft } from './useReplyDraft.ts'
import { useTicket } from './useTicket.ts'

interface TicketViewProps {
  id: string
  /** Leads back to the list, where a narrow window shows one of the two. */
  onBack?: () => void
}

/** A ticket to read and answer, with all that is known of it at its side. */
export function TicketView({ id, onBack }: TicketViewProps) {
  const { ticket, description, query, update } = useTicket(id)
  // Kept as state and not as a ref, so that the view renders again once the section is there and
  // useWidth gets an element to measure. Until the ticket has loaded it is null.
  const [place, setPlace] = useState<HTMLElement | null>(null)
  // Measures the section itself, not the window, as the list may stand beside it. At 700 there is
  // room, at 699 there isn't.
  const hasRoom = useWidth(place) >= 700
  // The choice for a wide view. It is stored, so it holds for the next ticket as well.
  const [areFactsWanted, setFactsWanted] = useStoredValue('assistra-facts', (stored) =>
    readBoolean(stored, true),
  )
  // The choice for a narrow view, where the details cover the conversation. It isn't stored and
  // starts as false, so a ticket opens there with its conversation.
  const [areFactsOver, setFactsOver] = useState(false)
  const { canEdit } = useHelpdesk()
  const draft = useReplyDraft(id)
  // Undefined goes in until the query has an answer. This hook and those above must run before the
  // early return below, as React needs the same hooks in the same order on each render.
  const isHere = useWorkspaceOf(query.data?.workspace_id)

  // An error comes first, with a way to try again. Then null, which means that the query answered
  // and found no ticket; undefined means it hasn't answered, so the test must be for null alone,
  // or a loading ticket would be called missing. The skeleton covers what is left, also a ticket
  // that is loaded while isHere is still false.
  if (!ticket || !isHere) {
    return (
      <div className="min-w-0 flex-1 p-6">
        {query.error ? (
          <LoadFailure
            title="This ticket could not be loaded."
            error={query.error}
            onRetry={query.refetch}
          />
        ) : query.data === null ? (
          <div className="flex flex-col items-center gap-3 py-10 text-center">
            <p>This ticket isn’t in this workspace.</p>
            {onBack && <Button onClick={onBack}>Back to the tickets</Button>}
          </div>
        ) : (
          <ListSkeleton items={5} />
        )}
      </div>
    )
  }
  // With the details wanted, a view 900 wide shows them. Narrowed to 600 it follows areFactsOver,
  // which is false at first, so they go; widened again they are back, as the stored choice wasn't
  // touched.
  const areFactsShown = hasRoom ? areFactsWanted : areFactsOver
  // Changes only the choice that counts at the present width and leaves the other as it was.
  const toggleFacts = () =>
    hasRoom ? setFactsWanted(!areFactsWanted) : setFactsOver(!areFactsOver)
  // Where the details cover a narrow view, the conversation and composer are hidden by a class and
  // stay mounted, so their state outlasts a look at the details. Without canEdit there is no
  // composer, and the subject is read-only.
  return (
    <section
      ref={setPlace}
      aria-label={`Ticket #${ticket.ticket_number}`}
      className="flex min-h-0 min-w-0 flex-1 flex-col"
    >
      <header className="flex h-11 shrink-0 items-center gap-2 border-b px-3">
        {onBack && (
          <IconButton
            icon={ArrowLeft}
            label="Back to the tickets"
            variant="ghost"
            onClick={onBack}
          />
        )}
        <span className="text-muted-foreground tabular-nums">#{ticket.ticket_number}</span>
        <Subject ticket={ticket} update={update} isReadOnly={!canEdit} />
        <Viewers ticketId={id} />
        <IconButton
          icon={PanelRight}
          label={areFactsShown ? 'Hide the details' : 'Show the details'}
          variant="ghost"
          aria-pressed={areFactsShown}
          onClick={toggleFacts}
        />
      </header>
      <div className="relative flex min-h-0 flex-1">
        <div
          className={cn(
            'flex min-h-0 min-w-0 flex-1 flex-col',
            areFactsShown && !hasRoom && 'hidden',
          )}
        >
          <Conversation ticket={ticket} description={description} onWithdraw={draft.restore} />
          {canEdit && <Composer ticket={ticket} update={update} draft={draft} />}
        </div>
        {areFactsShown && (
          <TicketFacts
            ticket={ticket}
            update={update}
            className={hasRoom ? 'w-[17.5rem] shrink-0 border-l' : 'w-full'}
          />
        )}
      </div>
    </section>
  )
}

interface SubjectProps {
  ticket: Ticket
  update: (change: TicketChange) => Promise<unknown>
  isReadOnly: boolean
}

function Subject({ ticket, update, isReadOnly }: SubjectProps) {
  // Starts from the saved subject and gets the edited text back to save.
  const draft = useDraft(ticket.subject, (text) => {
    // A blank subject is never sent. Otherwise the ends are trimmed, so " Printer jams " is saved
    // as "Printer jams". Nothing here waits for the update.
    if (text.trim()) void update({ subject: text.trim() })
  })
  return (
    <input
      {...draft}
      dir="auto"
      aria-label="Subject"
      readOnly={isReadOnly}
      title={ticket.subject}
      className="h-7 min-w-0 flex-1 truncate rounded-sm bg-transparent font-semibold outline-none focus-visible:ring-2 focus-visible:ring-ring"
    />
  )
}

/** Who else reads this at the moment, so that two don't answer at once. */
function Viewers({ ticketId }: { ticketId: string }) {
  const { otherViewers } = useAgentPresence(ticketId)
  const { agentOf } = useHelpdeskAgents()
  // Stands after both hooks, which have to run even when nobody else is reading.
  if (otherViewers.length === 0) return null
  // Names everyone, while the pictures stop at three: with five viewers there are three pictures
  // and "+2", and the tooltip and the label still hold five names. Whoever isn't found among the
  // agents is "Someone".
  const names = otherViewers.map(({ user_id }) => agentOf(user_id)?.display_name ?? 'Someone')
  const text = `${names.join(', ')} ${names.length > 1 ? 'are' : 'is'} reading this, too`
  return (
    <Tooltip content={text}>
      <span
        role="status"
        aria-label={text}
        className="flex shrink-0 items-center gap-1 rounded-full bg-warning-tint py-0.5 pr-1 pl-2"
      >
        <Eye aria-hidden className="size-3.5 text-warning" />
        {otherViewers.slice(0, 3).map(({ user_id }) => (
          <Avatar
            key={user_id}
            name={agentOf(user_id)?.display_name ?? '?'}
            src={agentOf(user_id)?.avatar_url}
            className="size-5 text-[9px]"
          />
        ))}
        {otherViewers.length > 3 && <span className="text-xs">+{otherViewers.length - 3}</span>}
      </span>
    </Tooltip>
  )
}
