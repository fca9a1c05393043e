/*
 * Draws the status and priority of a ticket as small badges. They go through `Washed`, which takes
 * the colour from the tables in `looks.ts`; a word without a colour there keeps the badge's usual
 * background.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { statusWords } from '#lib/support/ticket.ts'
import { capitalize } from '#lib/text.ts'
import { priorityColors, statusColors, washOf } from './looks.ts'

interface WashedProps {
  shade: Parameters<typeof washOf>[0]
  isMuted?: boolean
  children: string
}

/**
 * The shade wins over `isMuted`: with one, the badge turns transparent so that the span's wash and
 * letter colour show through.
 */
const Washed = ({ shade, isMuted, children }: WashedProps) => (
  <span className="inline-flex rounded-sm" style={washOf(shade)}>
    <Badge
      className={
        shade ? 'bg-transparent text-inherit' : isMuted ? 'text-muted-foreground' : undefined
      }
    >
      {children}
    </Badge>
  </span>
)

export const TicketStatusBadge = ({ status }: { status: string }) => (
  <Washed shade={statusColors[status]} isMuted={status === 'closed'}>
    {statusWords(status)}
  </Washed>
)

export const TicketPriorityBadge = ({ priority }: { priority: string }) => (
  <Washed shade={priorityColors[priority]} isMuted={priority === 'low'}>
    {capitalize(priority)}
  </Washed>
)

const short: Partial<Record<string, string>> = {
  low: 'Low',
  medium: 'Med',
  high: 'High',
  urgent: 'Urgent',
  critical: 'Critical',
}

/** For narrow places; a word that isn't known counts as medium. */
export const CompactPriorityBadge = ({ priority }: { priority: string }) => {
  // For instance, 'someday' isn't in `short`, so it becomes 'medium' and shows as "Med" in blue.
  const known = priority in short ? priority : 'medium'
  return (
    <Washed shade={priorityColors[known]} isMuted={known === 'low'}>
      {short[known]!}
    </Washed>
  )
}
